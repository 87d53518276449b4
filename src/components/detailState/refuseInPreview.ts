import * as dialogs from '@/platform/dialogs'

/** Blocks actions in a preview with a toast. Returns `isPreview`. */
export function refuseInPreview(isPreview: boolean): boolean {
  if (isPreview) dialogs.toast('预览页面不可操作')
  return isPreview
}

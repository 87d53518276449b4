import * as dialogs from '@/platform/dialogs'

/** In a preview, shows a toast that actions are disabled. Returns `isPreview`, so that the caller can stop. */
export function refuseInPreview(isPreview: boolean): boolean {
  if (isPreview) dialogs.toast('预览页面不可操作')
  return isPreview
}

import * as dialogs from '@/platform/dialogs'

/** Tells that a preview takes no actions; true when the page is one. */
export function refuseInPreview(isPreview: boolean): boolean {
  if (isPreview) dialogs.toast('预览页面不可操作')
  return isPreview
}

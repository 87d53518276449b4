import * as device from '@/platform/device'
import * as dialogs from '@/platform/dialogs'

/** Explains which permission is missing, and offers to open the settings if the app can do that. */
export async function showMissingPermission(content: string, title = '提示'): Promise<void> {
  if (!device.canOpenAppSettings()) {
    await dialogs.modal({ title, content, confirmText: '知道了', showCancel: false })
    return
  }
  const { confirmed } = await dialogs.modal({ title, content, confirmText: '去设置' })
  if (confirmed) await device.openAppSettings().catch(() => {})
}

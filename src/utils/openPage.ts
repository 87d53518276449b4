import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'

/** Opens a page above this one, or says that it could not. */
export async function openPage(url: string): Promise<void> {
  try {
    await navigation.push(url)
  } catch {
    dialogs.toast('打开失败，请稍后重试')
  }
}

/*
 * Calls the buyer; if that fails, a toast replaces the error.
 */
import * as dialogs from '@/platform/dialogs'
import { call } from '@/platform/otherApps'

export async function callBuyer(phone: unknown): Promise<void> {
  try {
    await call(String(phone ?? ''))
  } catch {
    dialogs.toast('暂无联系方式')
  }
}

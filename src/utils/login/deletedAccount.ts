import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { auth } from '@/utils/auth'
import { http } from '@/utils/request'
import { ACCOUNT_DELETED } from '#shared/deletedAccount'
import { clearPersistentData } from './logoutOutbox'
import { lastUserId } from './session'

let runningCheck: Promise<void> | undefined

/**
 * Call this when a session has ended by itself. Its user's drafts, photos and tickets wait for the next login. If they
 * have deleted the account on another phone, that login can't come, so this one deletes everything, too.
 */
export function clearDataOfDeletedAccount(): Promise<void> {
  return (runningCheck ??= check().finally(() => (runningCheck = undefined)))
}

async function check(): Promise<void> {
  const userId = lastUserId()
  if (!userId || !(await isDeleted(userId)) || lastUserId() !== userId) return

  auth.logout()
  clearPersistentData()
  dialogs.toast('账号已注销')
  const showsPersonalData = navigation.pages().some(({ route }) => auth.isAuthRequired(`/${route}`))
  if (showsPersonalData) await navigation.relaunch('/pages/index/index')
}

/** False if there is no reply: the next start or refused request checks again. */
const isDeleted = (userId: string): Promise<boolean> =>
  http.get('/open/user/info', { userId }, { silent: true, background: true }).then(
    () => false,
    (error: Error) => error.message === ACCOUNT_DELETED,
  )

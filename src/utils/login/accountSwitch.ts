import * as runtime from '@/platform/runtime'
import * as storage from '@/platform/storage'
import { privacy } from '@/utils/privacy'
import { currentUserId, localDataOwner, lastUserId, USER_KEY } from './session'

// Open pages and their requests belong to one user. When another one signs in, here or in another tab, the
// app restarts.

/** The user of the open pages, even after their session has expired: their drafts are still restored. */
let owner = lastUserId()

/** Whether another user has signed in since the app started. The first login of a guest is no change. */
export function hasAccountChanged(): boolean {
  const user = currentUserId()
  owner ||= user
  return user !== '' && user !== owner
}

/** Whether the user of the open pages has logged out: late replies must not be stored. */
export const hasOwnerLoggedOut = (): boolean => owner !== '' && localDataOwner() !== owner

/**
 * Guards against race conditions: the returned function tells whether the user has logged out or withdrawn
 * consent since this call. Then a late reply or position must not be stored.
 */
export function watchForLogout(): () => boolean {
  const user = lastUserId()
  const hadConsent = privacy.isAgreed()
  return () => (user !== '' && lastUserId() !== user) || (hadConsent && !privacy.isAgreed())
}

/**
 * Restarts the app for the next user, and blocks the storage until then. On a slow network, the old page runs on for
 * seconds: a late reply must not store data of the last user, or overwrite the next one's.
 */
export function restartForNextUser(page = ''): void {
  storage.freeze()
  runtime.restart(page)
}

/** Called before each request: a tab in the background may not have received the `storage` event yet. */
export function restartIfAccountChanged(): void {
  if (!hasAccountChanged()) return
  restartForNextUser()
  throw new Error('您还没有登录')
}

/** Restarts the app when another tab logs its user out, or signs in another one. */
export function followOtherTabs(): void {
  storage.onChange(USER_KEY, () => {
    if (hasAccountChanged() || hasOwnerLoggedOut()) restartForNextUser()
  })
}

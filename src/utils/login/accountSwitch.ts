import * as runtime from '@/platform/runtime'
import * as storage from '@/platform/storage'
import { privacy } from '@/utils/privacy'
import { currentUserId, localDataOwner, lastUser, USER_KEY } from './session'

// A run of the app belongs to one user: what its pages show and have begun is his. When somebody else signs in, here
// or in another window, it ends, and a new one begins.

/** Also one whose session had ended before: what he was writing is offered again. */
let owner = lastUser()

/** Whether somebody else is signed in by now. The first user takes over what was begun without a login. */
export function hasAccountChanged(): boolean {
  const user = currentUserId()
  owner ||= user
  return user !== '' && user !== owner
}

/** Whether the user of this run has left the device: what is still on its way for them must not be stored. */
export const hasOwnerLoggedOut = (): boolean => owner !== '' && localDataOwner() !== owner

/**
 * Guards a store against late replies. The returned function tells whether the present user has logged out or withdrawn
 * consent since this call: then the result of a request or a position must not be stored.
 */
export function watchForLogout(): () => boolean {
  const user = lastUser()
  const hadConsent = privacy.isAgreed()
  return () => (user !== '' && lastUser() !== user) || (hadConsent && !privacy.isAgreed())
}

/**
 * Restarts the app for the next user. On a slow network the old page lives on for seconds: a late reply must not store
 * anything of the last user, or overwrite the next one's data.
 */
export function restartForNextUser(page = ''): void {
  storage.freeze()
  runtime.restart(page)
}

/** Comes before everything that is sent, since a window in the background may not have heard of the change yet. */
export function restartIfAccountChanged(): void {
  if (!hasAccountChanged()) return
  restartForNextUser()
  throw new Error('您还没有登录')
}

/** Ends this run as soon as another window has signed its user out, or somebody else in. */
export function followOtherTabs(): void {
  storage.onChange(USER_KEY, () => {
    if (hasAccountChanged() || hasOwnerLoggedOut()) restartForNextUser()
  })
}

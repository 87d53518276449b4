import * as dialogs from '@/platform/dialogs'
import { auth } from '@/utils/auth'
import { logger } from '@/utils/logger'
import { privacy } from '@/utils/privacy'
import { onUnauthorized } from '@/utils/request'

/** A page's own login prompt, as `GlobalLoginModal` gives it. */
export interface LoginModal {
  show(target: string): void
  isCurrentPage(): boolean
  reset(): void
}

/** Every login overlay that exists, in the order of creation. Each adds and removes itself. */
export const liveLoginModals: LoginModal[] = []

/** What the overlays share, so that at most one shows at a time. */
export const promptState = {
  loginPromptOpen: false,
  /** When one was last closed by the user, in ms. */
  loginPromptClosedAt: 0,
}

onUnauthorized({ askForLogin: () => requireLogin() })

/** The plain dialog that offers the login page, for pages without an overlay of their own. */
export async function showLoginConfirm(target = ''): Promise<void> {
  if (privacy.isBrowsing())
    return privacy.promptAgree('登录、发布、私信等功能需要同意《服务协议》与《隐私政策》后才能使用。')

  const { confirmed } = await dialogs.modal({
    title: '提示',
    content: '您还没有登录，请先登录',
    confirmText: '去登录',
  })
  if (confirmed) await auth.redirectToLogin(target)
}

/** Asks for a login, or first for consent. After it, the user comes to `target`, or back to this page. */
export function requireLogin(target = ''): void {
  if (privacy.isBrowsing()) return privacy.promptForUse()

  const modal = currentModal()
  if (modal) modal.show(target)
  else void showLoginConfirm(target)
}

/** True when somebody is logged in; else it asks for a login. */
export function ensureLogin(target = ''): boolean {
  if (auth.isLoggedIn()) return true

  requireLogin(target)
  return false
}

/** Answers "globalLoginGuard". While overlays live, only the one the user can see reacts. */
export function answerLoginGuard(target = ''): void {
  if (liveLoginModals.length) currentModal()?.show(target)
  else void showLoginConfirm(target)
}

/** Closes every login overlay, for the page that now comes to the front. */
export function resetLoginModals(): void {
  for (const modal of liveLoginModals) {
    try {
      modal.reset()
    } catch (error) {
      logger.warn('[loginGuard]', error)
    }
  }
}

function currentModal(): LoginModal | undefined {
  return liveLoginModals.findLast((modal) => {
    try {
      return modal.isCurrentPage()
    } catch {
      return true
    }
  })
}

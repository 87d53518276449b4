import * as dialogs from '@/platform/dialogs'
import { auth } from '@/utils/auth'
import { logger } from '@/utils/logger'
import { privacy } from '@/utils/privacy'
import { setLoginHandlers } from '@/utils/request'

/** Login prompt of a page, implemented by `GlobalLoginModal`. */
export interface LoginModal {
  show(target: string): void
  isCurrentPage(): boolean
  reset(): void
}

/** All mounted login prompts, oldest first. Each adds and removes itself. */
export const liveLoginModals: LoginModal[] = []

/** Shared by all login prompts, so that only one is open at a time. */
export const promptState = {
  loginPromptOpen: false,
  /** When the user last closed a prompt, in epoch ms. */
  loginPromptClosedAt: 0,
}

setLoginHandlers({ askForLogin: () => requireLogin() })

/** Plain login dialog, for pages without a `LoginModal`. */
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

/**
 * Prompts for a login, after which `target` or the current page opens. In browse-only mode, prompts for consent
 * instead.
 */
export function requireLogin(target = ''): void {
  if (privacy.isBrowsing()) return privacy.promptForUse()

  const modal = currentModal()
  if (modal) modal.show(target)
  else void showLoginConfirm(target)
}

/** Returns whether the user is logged in, and otherwise prompts for a login. */
export function ensureLogin(target = ''): boolean {
  if (auth.isLoggedIn()) return true

  requireLogin(target)
  return false
}

/** Handles the event "globalLoginGuard". The plain dialog only opens if no open page has a `LoginModal`. */
export function answerLoginGuard(target = ''): void {
  if (liveLoginModals.length) currentModal()?.show(target)
  else void showLoginConfirm(target)
}

/** Closes all login prompts. Called when a page is shown. */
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

import { afterEach } from 'vitest'
import { nextTick } from 'vue'
import { toast } from '@/platform/dialogs'

// Otherwise, the next test would see the toast of this one.
afterEach(() => toast(''))

/** Text of the toast; empty if there is none. */
export async function shownToast(): Promise<string> {
  await nextTick()
  return document.querySelector('.toast-text')?.textContent?.trim() ?? ''
}

/** Text of the top dialog; empty if there is none. */
export async function shownQuestion(): Promise<string> {
  await nextTick()
  return openDialogs().at(-1)?.textContent ?? ''
}

/**
 * Open dialogs, the top one last. A closed dialog stays in the document until its leave transition ends, which takes
 * long on a busy machine. Its buttons do nothing any more.
 */
export const openDialogs = (): HTMLElement[] =>
  [...document.querySelectorAll<HTMLElement>('[role="alertdialog"], [role="dialog"]')].filter(
    (dialog) => !dialog.closest('[class*="-leave-active"]'),
  )

/** A button of an open dialog, by its text. */
export const dialogButton = (text: string): HTMLElement | undefined =>
  openDialogs()
    .flatMap((dialog) => [...dialog.querySelectorAll('button')])
    .find((button) => button.textContent?.trim() === text)

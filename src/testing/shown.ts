import { nextTick } from 'vue'

/** The toast on screen; empty when there is none. */
export async function shownToast(): Promise<string> {
  await nextTick()
  return document.querySelector('.toast-text')?.textContent?.trim() ?? ''
}

/** The text of the question on top; empty when nothing is asked. */
export async function shownQuestion(): Promise<string> {
  await nextTick()
  return [...document.querySelectorAll('[role="alertdialog"], [role="dialog"]')].at(-1)?.textContent ?? ''
}

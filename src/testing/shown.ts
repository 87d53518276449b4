import { nextTick } from 'vue'

/** Text of the toast; empty if there is none. */
export async function shownToast(): Promise<string> {
  await nextTick()
  return document.querySelector('.toast-text')?.textContent?.trim() ?? ''
}

/** Text of the top dialog; empty if there is none. */
export async function shownQuestion(): Promise<string> {
  await nextTick()
  return [...document.querySelectorAll('[role="alertdialog"], [role="dialog"]')].at(-1)?.textContent ?? ''
}

import type { Page } from '@playwright/test'

/** Waits for a toast. Checks every frame, since toasts disappear by themselves. */
export async function expectToast(page: Page, text: string): Promise<void> {
  await page.waitForFunction(
    (expected) =>
      [...document.querySelectorAll('[role=alert]')].some((alert) => alert.textContent!.includes(expected)),
    text,
  )
}

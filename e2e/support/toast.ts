import type { Page } from '@playwright/test'

/** Waits for a message of the app that goes by itself: it is looked for in every frame, so none is too short. */
export async function expectToast(page: Page, text: string): Promise<void> {
  await page.waitForFunction(
    (expected) =>
      [...document.querySelectorAll('[role=alert]')].some((alert) => alert.textContent!.includes(expected)),
    text,
  )
}

/*
 * Makes the document report hidden, then visible, with a `visibilitychange` event for each.
 */
import type { Page } from '@playwright/test'

/** Simulates a short switch to another app. */
export const hideAndShowPage = (page: Page): Promise<void> =>
  page.evaluate(() => {
    for (const state of ['hidden', 'visible']) {
      // Without `configurable`, the second pass could not redefine the property.
      Object.defineProperty(document, 'visibilityState', { value: state, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }
  })

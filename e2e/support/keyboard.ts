import { expect, type Locator, type Page } from '@playwright/test'

/** Simulates an on-screen keyboard, which the test browser lacks. It opens and closes with the focus. */
export async function addKeyboard(page: Page, px: number): Promise<void> {
  await page.evaluate((height) => {
    const view = window.visualViewport!
    let covered = 0
    Object.defineProperty(view, 'height', { get: () => window.innerHeight - covered })
    const cover = (px: number) => () => {
      covered = px
      view.dispatchEvent(new Event('resize'))
    }
    document.addEventListener('focusin', () => requestAnimationFrame(cover(height)))
    document.addEventListener('focusout', () => requestAnimationFrame(cover(0)))
  }, px)
}

/** Records all positions of an element's upper edge. The returned function returns them. */
export async function recordTops(element: Locator): Promise<() => Promise<number[]>> {
  const tops = await element.evaluateHandle((target) => {
    const recorded = new Set<number>()
    const record = () => {
      recorded.add(Math.round(target.getBoundingClientRect().top))
      requestAnimationFrame(record)
    }
    record()
    return recorded
  })
  return () => tops.evaluate((recorded) => [...recorded])
}

/**
 * The focused field leaves room for a keyboard, and moves down if none opens. Waits for that, since a tap could miss
 * the button beside the field.
 */
export const waitForFieldToSettle = (page: Page): Promise<void> =>
  expect(page.locator(':is(.cmt-panel, .chat-composer) .below')).toHaveCSS('height', '0px')

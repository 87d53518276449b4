import { expect, type Locator, type Page } from '@playwright/test'

/** Lets the page see a keyboard that comes and goes with the focus; the test browser has none. */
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

/** Notes where the upper edge of an element is drawn from now on; the returned function tells all its places. */
export async function watchTop(element: Locator): Promise<() => Promise<number[]>> {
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

/** Where no keyboard comes, a field that awaits one sinks soon after it has got the focus: a tap meanwhile may miss. */
export const fieldHasSunk = (page: Page): Promise<void> =>
  expect(page.locator(':is(.cmt-panel, .chat-composer) .below')).toHaveCSS('height', '0px')

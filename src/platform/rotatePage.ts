import { enableRotatedScroll } from './rotatedScroll'
import { type Owner, pageOf, toPage } from './view'

const scrollCleanups = new WeakMap<HTMLElement, () => void>()

/**
 * Rotates a page by 90° clockwise, for a phone that is held sideways while the browser stays upright. The
 * functions of `view.ts` then measure from the page's own corner.
 */
export function rotatePage(owner: Owner, isRotated: boolean): void {
  const page = pageOf(owner)
  page.toggleAttribute('data-turned', isRotated)
  scrollCleanups.get(page)?.()
  scrollCleanups.set(page, isRotated ? enableRotatedScroll(page, (x, y) => toPage(owner, x, y)) : () => {})
  document.documentElement.toggleAttribute('data-page-turned', isRotated) // rotates toasts as well
}

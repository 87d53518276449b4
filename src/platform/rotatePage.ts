import { enableRotatedScroll } from './rotatedScroll'
import { type Owner, pageOf, toPagePoint } from './view'

const scrollCleanups = new WeakMap<HTMLElement, () => void>()

/**
 * Rotates a page by 90° clockwise, or back, for a phone that is held sideways while the browser stays upright.
 * Positions measured by `view.ts` rotate with the page.
 */
export function rotatePage(owner: Owner, isRotated: boolean): void {
  const page = pageOf(owner)
  page.toggleAttribute('data-turned', isRotated)
  scrollCleanups.get(page)?.()
  scrollCleanups.set(
    page,
    isRotated ? enableRotatedScroll(page, (x, y) => toPagePoint(owner, x, y)) : () => {},
  )
  document.documentElement.toggleAttribute('data-page-turned', isRotated) // rotates toasts as well
}

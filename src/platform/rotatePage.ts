import { enableRotatedScroll } from './rotatedScroll'
import { type Owner, pageOf, toPage } from './view'

const scrollCleanups = new WeakMap<HTMLElement, () => void>()

/**
 * Lays a page on its side, its top to the right, for a phone that is held so while its browser stays upright.
 * Whatever is measured on the page goes on to count from its own corner.
 */
export function rotatePage(owner: Owner, isRotated: boolean): void {
  const page = pageOf(owner)
  page.toggleAttribute('data-turned', isRotated)
  scrollCleanups.get(page)?.()
  scrollCleanups.set(page, isRotated ? enableRotatedScroll(page, (x, y) => toPage(owner, x, y)) : () => {})
  document.documentElement.toggleAttribute('data-page-turned', isRotated) // messages lie down with it
}

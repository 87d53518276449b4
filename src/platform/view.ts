import { type ComponentPublicInstance, nextTick } from 'vue'
import { PlatformError } from './errors'
import { listen } from './listen'
import { scrollContainerOf } from './scrollContainer'

/** The page or component whose elements are searched. */
export type Owner = Pick<ComponentPublicInstance, '$el'> & Partial<Pick<ComponentPublicInstance, '$page'>>

/** In px, from the top left corner of the page. */
export interface Rect {
  left: number
  top: number
  right: number
  bottom: number
  width: number
  height: number
}

/** Positions of elements after pending changes are rendered; null for missing or hidden ones. */
export async function measure(owner: Owner, selectors: string[]): Promise<(Rect | null)[]> {
  await nextTick()
  return selectors.map((selector) => {
    const element = find(owner, selector)
    if (!element?.getClientRects().length) return null

    return boxOf(owner, element)
  })
}

function boxOf(owner: Owner, element: HTMLElement): Rect {
  const box = element.getBoundingClientRect()
  const isRotated = isPageRotated(owner)
  const { x, y } = toPagePoint(owner, isRotated ? box.right : box.left, box.top)
  const [width, height] = isRotated ? [box.height, box.width] : [box.width, box.height]
  return { left: x, top: y, right: x + width, bottom: y + height, width, height }
}

/** Reports the height in px of a visible element, now and at each change, until the returned function is called. */
export function watchHeight(owner: Owner, selector: string, listener: (px: number) => void): () => void {
  const element = find(owner, selector)
  const observer = new ResizeObserver(() => element?.offsetHeight && listener(element.offsetHeight))
  if (element) observer.observe(element)
  return () => observer.disconnect()
}

/** Reports when one of the added elements changes its size or appears. Adding one twice has no effect. */
export function watchSizes(onResize: () => void): {
  add: (elements: Iterable<Element>) => void
  end: () => void
} {
  const observer = new ResizeObserver(onResize)
  const known = new WeakSet<Element>()
  const add = (elements: Iterable<Element>): void => {
    for (const element of elements) {
      if (!known.has(element)) observer.observe(element)
      known.add(element)
    }
  }
  return { add, end: () => observer.disconnect() }
}

/**
 * Reports when the content of a scroll area changes its size, until the user interacts with it or the
 * returned function is called.
 */
export function watchSizeUntilTouched(owner: Owner, selector: string, onResize: () => void): () => void {
  const area = find(owner, selector)
  let frame = 0
  // Waits a frame, so that the `scroll` event of the browser's own scroll anchoring comes first.
  const observer = new ResizeObserver(() => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(onResize)
  })
  for (const content of area?.children ?? []) observer.observe(content)

  const end = () => {
    stopListening()
    observer.disconnect()
    cancelAnimationFrame(frame)
  }
  const stopListening = listen(area, ['pointerdown', 'wheel', 'keydown'], end)
  return end
}

/** Position of a finger from the top left corner of the page; null if the event has none. */
export function touchPoint(owner: Owner, event: TouchEvent): { x: number; y: number } | null {
  const touch = event.touches[0] ?? event.changedTouches[0]
  return touch ? toPagePoint(owner, touch.clientX, touch.clientY) : null
}

/** Position of a finger from the top left corner of the owner's element. */
export function touchPointWithin(owner: Owner, event: TouchEvent): { x: number; y: number } | null {
  const point = touchPoint(owner, event)
  const corner = boxOf(owner, owner.$el as HTMLElement)
  return point && { x: point.x - corner.left, y: point.y - corner.top }
}

const isPageRotated = (owner: Owner): boolean => pageOf(owner).hasAttribute('data-turned')

/** Converts a point of the window to one of the page. */
export function toPagePoint(owner: Owner, x: number, y: number): { x: number; y: number } {
  const { left, top, right } = pageOf(owner).getBoundingClientRect()
  return isPageRotated(owner) ? { x: y - top, y: right - x } : { x: x - left, y: y - top }
}

export const pageOf = (owner: Owner): HTMLElement => owner.$page?.el ?? document.body

export async function scrollPageTo(owner: Owner, selector: string, ms: number): Promise<void> {
  const element = find(owner, selector)
  const area = scrollContainerOf(element?.parentElement ?? null)
  if (!element || !area) throw new PlatformError('scrollPageTo', 'element not found')

  const step = element.getBoundingClientRect().top - area.getBoundingClientRect().top
  area.scrollBy({ top: step, behavior: ms ? 'smooth' : 'instant' })
  await new Promise((resolve) => setTimeout(resolve, ms)) // no `scrollend` event comes if there is nothing to scroll
}

/**
 * Infinite scroll: calls `onNearEnd` when the selected element comes within `marginPx` of the visible area, and
 * again if it is still that near after content before it has grown. Select one right after the rows: below a
 * status line, a failed load would repeat itself in a loop. Returns a function that ends it.
 */
export function watchNearEnd(
  owner: Owner,
  selector: string,
  marginPx: number,
  onNearEnd: () => void,
): () => void {
  const root = rootOf(owner)
  let observed: HTMLElement | null = null
  let offset = 0
  let frame = 0
  let observer: IntersectionObserver | undefined

  const offsetOf = (element: HTMLElement, area: HTMLElement | null): number =>
    element.getBoundingClientRect().top + (area?.scrollTop ?? 0) - (area?.getBoundingClientRect().top ?? 0)

  const update = () => {
    frame = 0
    const element = find(owner, selector)
    const isHidden = element && !element.getClientRects().length // the observer reports it when it appears
    if (isHidden && element === observed) return

    const area = scrollContainerOf(element?.parentElement ?? null)
    const newOffset = element ? offsetOf(element, area) : 0
    if (element === observed && newOffset === offset) return

    observer?.disconnect()
    observed = element
    offset = newOffset
    if (!element) return

    // An observer only reports changes, so a longer list needs a new one. `rootMargin` only works in a scroll
    // area that is the `root`. A busy device may report several changes at once: the last one is current.
    observer = new IntersectionObserver((changes) => changes.at(-1)!.isIntersecting && onNearEnd(), {
      root: area,
      rootMargin: `0px 0px ${marginPx}px`,
    })
    observer.observe(element)
  }

  const mutations = new MutationObserver(() => (frame ||= requestAnimationFrame(update)))
  mutations.observe(root, { subtree: true, childList: true, attributeFilter: ['class'] })
  frame = requestAnimationFrame(update) // later, since the page may still be rendering

  return () => {
    mutations.disconnect()
    observer?.disconnect()
    cancelAnimationFrame(frame)
  }
}

/** Searches the owner only, since all open pages are in the document. */
export function find(owner: Owner, selector: string): HTMLElement | null {
  const root = rootOf(owner)
  return root.matches(selector) ? root : root.querySelector(selector)
}

/** The root element of a page, or that of a component, which may be outside all pages. */
function rootOf(owner: Owner): HTMLElement {
  const page = owner.$page
  return page?.vm === owner ? page.el : (owner.$el as HTMLElement)
}

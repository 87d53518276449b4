/** The nearest vertical scroll container, starting with `inner` itself; null if there is none. */
export function scrollContainerOf(inner: EventTarget | null): HTMLElement | null {
  let element = inner instanceof HTMLElement ? inner : ((inner as Node | null)?.parentElement ?? null)
  while (element && element !== document.body) {
    if (/auto|scroll/.test(getComputedStyle(element).overflowY) && !isExcluded(element)) return element
    element = element.parentElement
  }
  return null
}

/**
 * Faster than `scrollContainerOf`, for elements in a `ScrollArea` or a scrolling page: it reads no styles, which would
 * force a layout.
 */
export function scrollAreaOf(inner: Element): HTMLElement | null {
  return inner.closest<HTMLElement>('.scroll-area:not(.scroll-area--horizontal), .page:not(.page--still)')
}

/** Height in px of the padding below the content, which keeps the content clear of a tab bar. */
export function bottomPadding(area: HTMLElement | null): number {
  return area ? parseFloat(getComputedStyle(area).paddingBottom) || 0 : 0
}

/** Excludes horizontal strips, and text fields whose text fits: their `overflow-y` is "auto" too. */
function isExcluded(element: HTMLElement): boolean {
  const isStrip = element.scrollWidth > element.clientWidth
  return element.scrollHeight <= element.clientHeight && (isStrip || element.matches('textarea'))
}

/**
 * Distance of `element` from the top of the content of its scroll area. Computed from offsets, because
 * rectangles move during a pull-to-refresh.
 */
export function topWithin(area: HTMLElement, element: HTMLElement): number {
  let top = 0
  let node: HTMLElement | null = element
  while (node && node !== area && area.contains(node)) {
    top += node.offsetTop
    node = node.offsetParent as HTMLElement | null
  }
  return node === area ? top : top - area.offsetTop
}

/** The element around (or at) `inner` that scrolls up and down; null when only the window could. */
export function scrollContainerOf(inner: EventTarget | null): HTMLElement | null {
  let element = inner instanceof HTMLElement ? inner : ((inner as Node | null)?.parentElement ?? null)
  while (element && element !== document.body) {
    if (/auto|scroll/.test(getComputedStyle(element).overflowY) && !isExcluded(element)) return element
    element = element.parentElement
  }
  return null
}

/**
 * The same for an element inside a `ScrollArea`, or else on a page that scrolls. It asks no styles, so that the
 * browser need not lay out a page that is still being drawn.
 */
export function scrollAreaOf(inner: Element): HTMLElement | null {
  return inner.closest<HTMLElement>('.scroll-area:not(.scroll-area--horizontal), .page:not(.page--still)')
}

/** What the area keeps free below its content, in px: a tab bar lies there. */
export function roomBelow(area: HTMLElement | null): number {
  return area ? parseFloat(getComputedStyle(area).paddingBottom) || 0 : 0
}

/** A strip that only scrolls sideways, or a text field with room left: browsers call both "auto" as well. */
function isExcluded(element: HTMLElement): boolean {
  const isStrip = element.scrollWidth > element.clientWidth
  return element.scrollHeight <= element.clientHeight && (isStrip || element.matches('textarea'))
}

/**
 * How far `element` stands below the beginning of the scroll area around it. Taken from offsets and not from
 * rectangles, which move with a finger that pulls the content down.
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

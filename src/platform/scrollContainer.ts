/** The element around (or at) `inner` that scrolls up and down; null when only the window could. */
export function scrollContainerOf(inner: EventTarget | null): HTMLElement | null {
  let element = inner instanceof HTMLElement ? inner : ((inner as Node | null)?.parentElement ?? null)
  while (element && element !== document.body) {
    if (/auto|scroll/.test(getComputedStyle(element).overflowY) && !isStill(element)) return element
    element = element.parentElement
  }
  return null
}

/** A strip that only scrolls sideways, or a text field with room left: browsers call both "auto" as well. */
function isStill(element: HTMLElement): boolean {
  const isStrip = element.scrollWidth > element.clientWidth
  return element.scrollHeight <= element.clientHeight && (isStrip || element.matches('textarea'))
}

/**
 * Tells where `element` begins in the scroll area around it, at once and whenever the content above it has
 * grown or shrunk. Returns the end of the watch.
 */
export function watchPlaceInArea(
  element: HTMLElement,
  changed: (place: { area: HTMLElement; topPx: number }) => void,
): () => void {
  const area = scrollContainerOf(element.parentElement)
  if (!area) return () => {}

  let known = -1
  const look = () => {
    if (!element.getClientRects().length) return // the page is covered

    const topPx = topWithin(area, element)
    if (topPx !== known) changed({ area, topPx })
    known = topPx
  }
  const sizes = new ResizeObserver(look)
  for (let around = element.parentElement; around && around !== area; around = around.parentElement)
    sizes.observe(around)
  look()
  return () => sizes.disconnect()
}

/** By offsets and not by rectangles, which move with a finger that pulls the content down. */
function topWithin(area: HTMLElement, element: HTMLElement): number {
  let top = 0
  let node: HTMLElement | null = element
  while (node && node !== area && area.contains(node)) {
    top += node.offsetTop
    node = node.offsetParent as HTMLElement | null
  }
  return node === area ? top : top - area.offsetTop
}

/** The element around (or at) `inner` that scrolls up and down; null when only the window could. */
export function scrollContainerOf(inner: EventTarget | null): HTMLElement | null {
  let element = inner instanceof HTMLElement ? inner : ((inner as Node | null)?.parentElement ?? null)
  while (element && element !== document.body) {
    if (/auto|scroll/.test(getComputedStyle(element).overflowY) && !isStrip(element)) return element
    element = element.parentElement
  }
  return null
}

/** What scrolls sideways only: browsers call its vertical overflow "auto" as well. */
function isStrip({ scrollWidth, clientWidth, scrollHeight, clientHeight }: HTMLElement): boolean {
  return scrollWidth > clientWidth && scrollHeight <= clientHeight
}

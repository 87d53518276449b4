/** The nearest element around `inner`, and within `page`, whose content can be scrolled along `axis`. */
export function scrollableParent(inner: Element, axis: 'x' | 'y', page?: Element): Element | null {
  for (let element: Element | null = inner; element && element !== page; element = element.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(element)
    const [overflow, overflowPx] =
      axis === 'x'
        ? [overflowX, element.scrollWidth - element.clientWidth]
        : [overflowY, element.scrollHeight - element.clientHeight]
    if (/auto|scroll/.test(overflow) && overflowPx > 0) return element
  }
  return null
}

/** Text fields are left out: they would open the keyboard. */
const SUCCESSORS = 'a[href], button, [tabindex="0"]'

/**
 * Focus recovery: when the focused control disappears with the effect of a press, such as a deleted row, a removed
 * filter or "发送", what takes its place gets the focus. Otherwise keyboards and screen readers would start again at the
 * top of the page.
 */
export function recoverLostFocus(): void {
  let focused: Node | null = null
  addEventListener('focusin', ({ target }) => (focused = target as Node))
  new MutationObserver((changes) => {
    if (!focused || focused.isConnected) return

    const removal = changes.find(({ removedNodes }) =>
      [...removedNodes].some((node) => node.contains(focused)),
    )
    focused = null
    if (removal && document.activeElement === document.body) focusSuccessor(removal)
  }).observe(document.body, { childList: true, subtree: true })
}

function focusSuccessor({ target, previousSibling }: MutationRecord): void {
  const parent = target as HTMLElement
  const before = previousSibling?.isConnected
    ? (previousSibling as ChildNode & { nextElementSibling: Element | null })
    : null
  const next = before ? before.nextElementSibling : parent.firstElementChild
  const place = next ?? parent.lastElementChild ?? parent
  const page = parent.closest('.page')
  if (!page || !isInView(place)) return // closed with its page, or scrolled out of a virtual list

  for (const control of page.querySelectorAll<HTMLElement>(SUCCESSORS)) {
    if (place.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_PRECEDING) continue
    control.focus({ preventScroll: true })
    if (document.activeElement === control) return // hidden controls don't take the focus
  }
}

function isInView(element: Element): boolean {
  const { top, bottom } = element.getBoundingClientRect()
  return bottom > 0 && top < innerHeight
}

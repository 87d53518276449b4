import { TEXT_FIELD } from './elements/focus'

/** Controls that may get the focus. Text fields are left out, since they would open the keyboard. */
const SUCCESSORS = 'a[href], button, [tabindex="0"]'

/**
 * Focus recovery: when the focused control disappears with the effect of a press, such as a deleted row, a removed
 * filter or "发送", what takes its place gets the focus. Otherwise keyboards and screen readers would start again at the
 * top of the page.
 */
export function recoverLostFocus(): void {
  let focused: Element | null = null
  addEventListener('focusin', ({ target }) => {
    const isControl = target instanceof Element && !target.matches(TEXT_FIELD)
    focused = isControl ? target : null
  })
  new MutationObserver((changes) => {
    if (!focused || focused.isConnected) return

    const removal = changes.find(({ removedNodes }) =>
      [...removedNodes].some((node) => node.contains(focused)),
    )
    focused = null
    if (removal && document.activeElement === document.body) focusSuccessor(removal)
  }).observe(document.body, { childList: true, subtree: true })
}

function focusSuccessor(removal: MutationRecord): void {
  const parent = removal.target as Element
  const before = removal.previousSibling as Element | null
  const next = before?.isConnected ? before.nextElementSibling : parent.firstElementChild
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

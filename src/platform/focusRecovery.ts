import { TEXT_FIELD } from './elements/focus'
import { openerOf } from './elements/focusTrap'

/** Controls that may get the focus. Text fields are left out, since they would open the keyboard. */
const SUCCESSORS = 'a[href], button, [tabindex="0"]'

/**
 * Focus recovery: when the focused control disappears with the effect of a press, such as a deleted row, a removed
 * filter or "发送", what takes its place gets the focus. Otherwise keyboards and screen readers would start again at the
 * top of the page. After a press by mouse or finger nobody would see the focus, and a space would press a control. When a
 * layer closes, its focus trap returns the focus.
 */
export function recoverLostFocus(): void {
  let focused: Element | null = null
  let isByHand = false
  addEventListener('pointerdown', ({ pressure }) => (isByHand = pressure > 0), true) // 0 from screen readers
  addEventListener('keydown', () => (isByHand = false), true)
  addEventListener('focusin', ({ target }) => {
    const isControl = target instanceof Element && !target.matches(TEXT_FIELD)
    focused = isControl ? target : null
  })
  new MutationObserver((changes) => {
    if (!focused || focused.isConnected) return

    const removal = openerOf(focused) ? undefined : removalOf(focused, changes)
    focused = null
    if (removal && !isByHand && document.activeElement === document.body) focusSuccessor(removal)
  }).observe(document.body, { childList: true, subtree: true })
}

/** The removal that took `element` from the page: with the last row of a list, the list may have gone, too. */
function removalOf(element: Element, changes: MutationRecord[]): MutationRecord | undefined {
  let removal: MutationRecord | undefined
  for (const change of changes)
    if ([...change.removedNodes].some((node) => node.contains(removal?.target ?? element))) removal = change
  return removal
}

/** Focuses the next control on the page, or the one before if there is none. */
function focusSuccessor(removal: MutationRecord): void {
  const parent = removal.target as Element
  const before = removal.previousSibling as Element | null
  const next = before?.isConnected ? before.nextElementSibling : parent.firstElementChild
  const place = next ?? parent.lastElementChild ?? parent
  const page = parent.closest('.page')
  if (!page || !isInView(place)) return // closed with its page, or scrolled out of a virtual list

  const isBefore = (control: Element): boolean =>
    Boolean(place.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_PRECEDING)
  const controls = [...page.querySelectorAll<HTMLElement>(SUCCESSORS)]
  const following = controls.filter((control) => !isBefore(control))
  for (const control of [...following, ...controls.filter(isBefore).reverse()]) {
    control.focus({ preventScroll: true })
    if (document.activeElement === control) return // hidden controls don't take the focus
  }
}

/** For an element without a box, such as one with `display: contents`, the box around it counts. */
function isInView(element: Element): boolean {
  if (!element.getClientRects().length && element.parentElement) return isInView(element.parentElement)

  const { top, bottom } = element.getBoundingClientRect()
  return bottom >= 0 && top <= innerHeight // a closed panel at the end of the page has no height
}

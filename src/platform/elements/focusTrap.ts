import type { Directive } from 'vue'
import { blockTapsAround } from '../doubleTapGuard'

const TABBABLE =
  'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), [tabindex="0"]'

/** Time after which a layer's leave transition is over. */
const LEAVE_MS = 500

const focusedBefore = new WeakMap<HTMLElement, HTMLElement | null>()

/**
 * Focus trap: `v-focus-trap` keeps the focus in a layer, and restores it when the layer closes. With `false`, the
 * layer doesn't take the focus.
 */
export const focusTrapDirective: Directive<HTMLElement, boolean | undefined> = {
  mounted(element, { value: takesFocus = true }) {
    if (!takesFocus) return

    focusedBefore.set(element, document.activeElement as HTMLElement | null)
    element.focus({ preventScroll: true })
    element.addEventListener('keydown', cycleFocus)
  },

  /** Double-tap guard, also for layers without a transition: the back button may lie below their close button. */
  beforeUnmount: blockTapsAround,

  unmounted(element) {
    restoreFocus(element)
    setTimeout(() => restoreFocus(element), LEAVE_MS) // a page may hide its controls until the layer is gone
  },
}

function restoreFocus(element: HTMLElement): void {
  const { activeElement: focused, body } = element.ownerDocument
  const isFree = !focused || focused === body || element.contains(focused)
  if (isFree) focusedBefore.get(element)?.focus({ preventScroll: true })
}

/** Tab on the last control leads to the first one, Shift+Tab back. */
function cycleFocus(event: KeyboardEvent): void {
  if (event.key !== 'Tab') return

  const layer = event.currentTarget as HTMLElement
  const controls = [...layer.querySelectorAll<HTMLElement>(TABBABLE)]
  const [from, to] = event.shiftKey ? [controls[0], controls.at(-1)] : [controls.at(-1), controls[0]]
  if (document.activeElement !== from && document.activeElement !== layer) return

  event.preventDefault()
  to?.focus()
}

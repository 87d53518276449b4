import type { Directive } from 'vue'
import { blockTapsAround } from '../doubleTapGuard'

const TABBABLE =
  'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), [tabindex="0"]'

/** By then a layer has moved out. */
const LEAVE_MS = 500

const focusedBefore = new WeakMap<HTMLElement, HTMLElement | null>()

/**
 * `v-focus-trap` keeps the focus in a layer as long as it is there, and gives it back afterwards. With `false` the
 * layer opens without it.
 */
export const focusTrapDirective: Directive<HTMLElement, boolean | undefined> = {
  mounted(element, { value: takesFocus = true }) {
    if (!takesFocus) return

    focusedBefore.set(element, document.activeElement as HTMLElement | null)
    element.focus({ preventScroll: true })
    element.addEventListener('keydown', cycleFocus)
  },

  /** Also where the layer goes at once: below its cross may lie the way back. */
  beforeUnmount: blockTapsAround,

  unmounted(element) {
    restoreFocus(element)
    setTimeout(() => restoreFocus(element), LEAVE_MS) // a page may hide its controls until the layer has left
  },
}

function restoreFocus(element: HTMLElement): void {
  const { activeElement: focused, body } = element.ownerDocument
  const isFree = !focused || focused === body || element.contains(focused)
  if (isFree) focusedBefore.get(element)?.focus({ preventScroll: true })
}

/** From the last control Tab leads to the first one, and back. */
function cycleFocus(event: KeyboardEvent): void {
  if (event.key !== 'Tab') return

  const layer = event.currentTarget as HTMLElement
  const controls = [...layer.querySelectorAll<HTMLElement>(TABBABLE)]
  const [from, to] = event.shiftKey ? [controls[0], controls.at(-1)] : [controls.at(-1), controls[0]]
  if (document.activeElement !== from && document.activeElement !== layer) return

  event.preventDefault()
  to?.focus()
}

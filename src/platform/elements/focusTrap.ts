import type { Directive } from 'vue'
import { blockTapsAround } from '../doubleTapGuard'

const TABBABLE =
  'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), [tabindex="0"]'

/** Time after which a layer's leave transition is over. */
const LEAVE_MS = 500

const focusedBefore = new WeakMap<HTMLElement, HTMLElement | null>()

/** The open layers, oldest first. */
let layers: HTMLElement[] = []

/**
 * Focus trap: `v-focus-trap` keeps the focus in a layer, and restores it when the layer closes. Meanwhile, the page
 * behind it is out of reach for keyboards and screen readers, except for a dialog without `aria-modal`. With `false`, the
 * layer doesn't take the focus.
 */
export const focusTrapDirective: Directive<HTMLElement, boolean | undefined> = {
  mounted(element, { value: takesFocus = true }) {
    if (!takesFocus) return

    trapFocus(element)
    layers.push(element)
    coverPageOf(element)
  },

  beforeUnmount(element) {
    blockTapsAround(element) // also without a transition: the back button may lie below the layer's close button
    layers = layers.filter((layer) => layer !== element)
    coverPageOf(element)
  },

  unmounted: releaseFocus,
}

export function trapFocus(element: HTMLElement): void {
  const focused = document.activeElement as HTMLElement | null
  focusedBefore.set(element, element.contains(focused) ? null : focused) // a field may have taken it already
  element.focus({ preventScroll: true })
  element.addEventListener('keydown', cycleFocus)
}

export function releaseFocus(element: HTMLElement): void {
  restoreFocus(element)
  setTimeout(() => restoreFocus(element), LEAVE_MS) // a page may hide its controls until the layer is gone
}

const isModal = (layer: HTMLElement): boolean => !layer.matches('[role="dialog"]:not([aria-modal])')

/** Makes everything beside the newest modal layer of a page and those above it inert, and the rest usable again. */
function coverPageOf(element: HTMLElement): void {
  const page = element.closest<HTMLElement>('.page')
  if (!page) return

  for (const covered of page.querySelectorAll<HTMLElement>('[data-covered]')) {
    covered.inert = false
    delete covered.dataset.covered
  }
  const open = layers.filter((layer) => page.contains(layer))
  const newestModal = open.findLastIndex(isModal)
  const above = open.slice(newestModal + 1)
  let inner = open[newestModal]
  // Safari hides everything outside an `aria-modal` element from screen readers, also the layers above it.
  if (inner?.ariaModal) inner.ariaModal = String(!above.length)
  for (; inner && inner !== page; inner = inner.parentElement!)
    for (const beside of inner.parentElement!.children as HTMLCollectionOf<HTMLElement>) {
      const isBackdrop = !beside.hasChildNodes() // a tap on it closes the layer
      const isAbove = above.some((layer) => beside.contains(layer))
      if (beside === inner || isBackdrop || isAbove || beside.inert) continue
      beside.inert = true
      beside.dataset.covered = ''
    }
}

function restoreFocus(element: HTMLElement): void {
  const { activeElement: focused, body } = element.ownerDocument
  const isFree = !focused || focused === body || element.contains(focused)
  if (isFree) openerOf(element)?.focus({ preventScroll: true })
}

/**
 * The control that gets the focus back when the layer around `element` closes: the one that had it before. If that was in a
 * layer which has closed, too, it is the control that opened that layer. Null if it can't take the focus.
 */
export function openerOf(element: Element | null): HTMLElement | null {
  if (!element) return null
  const opener = focusedBefore.get(element as HTMLElement)
  if (!opener?.isConnected) return openerOf(opener ?? element.parentElement)
  return opener.matches('body, :disabled') ? null : opener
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

import type { Directive } from 'vue'
import { blockTaps } from '../doubleTapGuard'

/**
 * `v-block-taps="pictures.length"`, on the element that holds the pictures: after a change it ignores the second of two
 * taps, because another control may lie under the finger. When the count has sunk, the controls behind the removed one
 * have moved up, and it ignores every tap for that moment.
 */
export const blockTapsDirective: Directive<HTMLElement, unknown> = {
  updated(element, { value, oldValue }) {
    const hasSunk = typeof value === 'number' && value < Number(oldValue)
    if (value !== oldValue) blockTaps(element, !hasSunk)
  },
}

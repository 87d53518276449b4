import type { Directive } from 'vue'
import { blockTaps } from '../doubleTapGuard'

/**
 * Double-tap guard for a list: `v-block-taps="pictures.length"`. After a change it ignores the second of two taps,
 * which may hit another control. If the count has dropped, all controls have moved up, and it ignores every tap for a
 * moment.
 */
export const blockTapsDirective: Directive<HTMLElement, unknown> = {
  updated(element, { value, oldValue }) {
    const hasSunk = typeof value === 'number' && value < Number(oldValue)
    if (value !== oldValue) blockTaps(element, !hasSunk)
  },
}

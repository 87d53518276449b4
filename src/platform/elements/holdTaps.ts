import type { Directive } from 'vue'
import { holdTaps } from '../taps'

/**
 * `v-hold-taps="tags.length"`, on what holds the tags: when the value changes, something else may lie under the finger.
 * It doesn't answer the second of two taps.
 */
export const holdTapsDirective: Directive<HTMLElement, unknown> = {
  updated(element, { value, oldValue }) {
    if (value !== oldValue) holdTaps(element, true)
  },
}

import type { Directive } from 'vue'

export const TEXT_FIELD = 'input, textarea, [contenteditable]'

/**
 * `v-focus="isWriting"` focuses a field when the value turns true, and blurs it on false. Doesn't scroll, because the
 * page adapts to the keyboard itself.
 */
export const focusDirective: Directive<HTMLElement, boolean> = {
  mounted(element, { value }) {
    if (value) fieldOf(element)?.focus({ preventScroll: true })
  },

  updated(element, { value, oldValue }) {
    if (value === oldValue) return
    if (value) fieldOf(element)?.focus({ preventScroll: true })
    else fieldOf(element)?.blur()
  },
}

function fieldOf(element: HTMLElement): HTMLElement | null {
  return element.matches(TEXT_FIELD) ? element : element.querySelector<HTMLElement>(TEXT_FIELD)
}

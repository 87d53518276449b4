import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { graphemesOf } from '#shared/characters'
import { enforceMaxLength } from './enforceMaxLength'

const MIN_TIP_INTERVAL_MS = 2000

let lastTipAt = 0

/**
 * Caps the length of text fields: what is new and too much is refused. Use it on `input` of a field with `v-model`:
 * Vue sends one more `input` when an input method has finished, and only then is the text counted, not the letters
 * typed for it.
 */
export const inputLimitMixin = defineComponent({
  methods: {
    /** `field` is the page's own field behind the input, `handler` a method of the page to call after it. */
    limitTextInput(event: Event, field: string, max: number, tip?: string, handler?: string): void {
      this.limitChildTextInput(event, this, field, max, tip, handler)
    },

    /** The same for a field of `record`, such as a row of a list. */
    limitChildTextInput(
      event: Event,
      record: object | null | undefined,
      field: string,
      max: number,
      tip?: string,
      handler?: string,
    ): void {
      if ((event as InputEvent).isComposing) return

      this._applyLengthLimit(event, max, tip, (text) => {
        if (record) (record as Record<string, unknown>)[field] = text
      })
      this._callOriginInput(handler, event)
    },

    _applyLengthLimit(
      event: Event,
      max: number,
      tip: string | undefined,
      write: (text: string) => void,
    ): void {
      const input = event.target as HTMLInputElement
      const typed = input.value
      const isFull = enforceMaxLength(input, max)
      if (input.value !== typed) write(input.value)
      if (isFull) this._tipLengthLimit(tip, max)
    },

    _callOriginInput(handler: string | undefined, event: Event): void {
      const methods = this as unknown as Record<string, ((event: Event) => void) | undefined>
      if (handler) methods[handler]?.(event)
    },

    _tipLengthLimit(tip: string | undefined, max: number): void {
      if (Date.now() - lastTipAt < MIN_TIP_INTERVAL_MS) return

      lastTipAt = Date.now()
      dialogs.toast(tip || `最多输入${max}个字`)
    },

    /** The text without its last character as the user sees it: a family of four goes as one. */
    backspaceText(text: string | null | undefined): string {
      return graphemesOf(text ?? '')
        .slice(0, -1)
        .join('')
    },
  },
})

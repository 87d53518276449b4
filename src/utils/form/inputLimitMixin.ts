import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { graphemesOf } from '#shared/characters'
import { enforceMaxLength } from './enforceMaxLength'
import { msSince } from '@/utils/msSince'

const MIN_TIP_INTERVAL_MS = 2000

let lastTipAt = 0

/**
 * Limits the length of text fields. Use it on `input` of a field with `v-model`: during an IME composition the text
 * isn't counted yet, but Vue sends another `input` afterwards.
 */
export const inputLimitMixin = defineComponent({
  methods: {
    /** `field` is the page's data field, `handler` the name of a method to call afterwards. */
    limitTextInput(event: Event, field: string, max: number, tip?: string, handler?: string): void {
      this.limitChildTextInput(event, this, field, max, tip, handler)
    },

    /** Limits a field of `record`, such as a row of a list. */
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
      if (msSince(lastTipAt) < MIN_TIP_INTERVAL_MS) return

      lastTipAt = Date.now()
      dialogs.toast(tip || `最多输入${max}个字`)
    },

    /** Removes the last character as users see it: a family emoji is one. */
    backspaceText(text: string | null | undefined): string {
      return graphemesOf(text ?? '')
        .slice(0, -1)
        .join('')
    },
  },
})

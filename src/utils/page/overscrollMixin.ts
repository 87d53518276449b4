import { defineComponent } from 'vue'
import { scrollContainerOf } from '@/platform/scrollContainer'

/**
 * Prevents overscroll: a drag past the end of a list doesn't move the whole page. Bind the handlers to
 * `touchstart` and `touchmove` of the list or an element around it. A mouse may drag anywhere, because it selects text.
 */
export const overscrollMixin = defineComponent({
  data() {
    return {
      _osLastX: 0,
      _osLastY: null as number | null,
      _osScroller: null as HTMLElement | null,
    }
  },

  methods: {
    overscrollTouchStart(event: TouchEvent): void {
      this._osLastX = event.touches[0]?.clientX ?? 0
      this._osLastY = event.touches[0]?.clientY ?? 0
      this._osScroller = scrollContainerOf(event.target)
    },

    overscrollTouchMove(event: TouchEvent): void {
      const touch = event.touches[0]
      if (!touch || event.isMouse) return

      const step = touch.clientY - (this._osLastY ?? touch.clientY)
      const isSideways = Math.abs(touch.clientX - this._osLastX) > Math.abs(step)
      this._osLastX = touch.clientX
      this._osLastY = touch.clientY
      if (!step || isSideways || !this._osScroller || !event.cancelable) return

      const { scrollTop, scrollHeight, clientHeight } = this._osScroller
      const end = scrollHeight - clientHeight
      const isAtTop = scrollTop <= 0
      const isAtEnd = scrollTop >= end - 1 // offsets may be fractions
      if (end <= 0 || (step > 0 && isAtTop) || (step < 0 && isAtEnd)) event.preventDefault()
    },
  },
})

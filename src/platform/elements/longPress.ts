import type { Directive } from 'vue'
import './longPress.css'

const PRESS_MS = 350
const STILL_PX = 10

type Press = (event: TouchEvent) => void

/**
 * `v-long-press="openMenu"`, or `v-long-press:2000="openMenu"` for a longer one: runs when a finger rests.
 * The click that follows still comes; whoever opens a menu ignores it for a moment.
 */
export const longPressDirective: Directive<HTMLElement & { onPress?: Press }, Press> = {
  mounted(element, { value, arg }) {
    element.onPress = value
    element.dataset.longPress = ''
    element.addEventListener('contextmenu', prevent)
    element.addEventListener('dragstart', prevent)

    let timer: ReturnType<typeof setTimeout> | undefined
    let start = { x: 0, y: 0 }
    const stop = () => clearTimeout(timer)

    element.addEventListener(
      'touchstart',
      (event) => {
        stop()
        if (event.touches.length > 1) return
        start = { x: event.touches[0].clientX, y: event.touches[0].clientY }
        timer = setTimeout(() => element.isConnected && element.onPress?.(event), Number(arg) || PRESS_MS)
      },
      { passive: true },
    )
    element.addEventListener(
      'touchmove',
      ({ touches: [{ clientX, clientY }] }) => {
        if (Math.hypot(clientX - start.x, clientY - start.y) > STILL_PX) stop()
      },
      { passive: true },
    )
    element.addEventListener('touchend', stop)
    element.addEventListener('touchcancel', stop)
  },

  updated(element, { value }) {
    element.onPress = value
  },
}

function prevent(event: Event): void {
  event.preventDefault()
}

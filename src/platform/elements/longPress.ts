import type { Directive } from 'vue'
import './longPress.css'

const PRESS_MS = 350
const MAX_MOVE_PX = 10

type Press = (event: TouchEvent) => void

/**
 * `v-long-press="openMenu"`, or `v-long-press:2000="openMenu"` with its own duration in ms. Releasing the finger
 * causes no click.
 */
export const longPressDirective: Directive<HTMLElement & { onPress?: Press }, Press> = {
  mounted(element, { value, arg }) {
    element.onPress = value
    element.dataset.longPress = ''
    element.addEventListener('contextmenu', prevent)
    element.addEventListener('dragstart', prevent)

    let timer: ReturnType<typeof setTimeout> | undefined
    let start = { x: 0, y: 0 }
    let hasPressed = false
    const cancel = () => clearTimeout(timer)
    const press = (event: TouchEvent) => {
      if (!element.isConnected) return
      hasPressed = true
      element.onPress?.(event)
    }

    element.addEventListener(
      'touchstart',
      (event) => {
        cancel()
        hasPressed = false
        if (event.touches.length > 1) return
        start = { x: event.touches[0].clientX, y: event.touches[0].clientY }
        timer = setTimeout(press, Number(arg) || PRESS_MS, event)
      },
      { passive: true },
    )
    element.addEventListener(
      'touchmove',
      ({ touches: [{ clientX, clientY }] }) => {
        if (Math.hypot(clientX - start.x, clientY - start.y) > MAX_MOVE_PX) cancel()
      },
      { passive: true },
    )
    element.addEventListener('touchend', (event) => {
      cancel()
      if (hasPressed && event.cancelable) event.preventDefault() // the click would hit what has opened there
    })
    element.addEventListener('touchcancel', cancel)
    element.addEventListener(
      'click',
      (event) => {
        if (hasPressed && event.detail) event.stopPropagation() // clicks by keyboard have no `detail`
        hasPressed = false
      },
      { capture: true },
    )
  },

  updated(element, { value }) {
    element.onPress = value
  },
}

function prevent(event: Event): void {
  event.preventDefault()
}

import type { Directive } from 'vue'
import './longPress.css'

const PRESS_MS = 500
const MAX_MOVE_PX = 10

/** Handler of a long press. A right click, the menu key and screen readers call it without a touch. */
type Press = (touch?: TouchEvent) => void

/**
 * `v-long-press="openMenu"`, or `v-long-press:2000="openMenu"` with its own duration in ms. Releasing the finger
 * causes no click. What opens a context menu elsewhere (a right click, the menu key, a screen reader) has the same
 * effect at once.
 */
export const longPressDirective: Directive<HTMLElement & { onPress?: Press }, Press> = {
  mounted(element, { value, arg }) {
    element.onPress = value
    element.dataset.longPress = ''
    element.addEventListener('dragstart', (event) => event.preventDefault())

    let timer: ReturnType<typeof setTimeout> | undefined
    let start = { x: 0, y: 0 }
    let isHeld = false
    let hasPressed = false
    const cancel = () => clearTimeout(timer)
    const press = (touch: TouchEvent) => {
      if (!element.isConnected) return
      hasPressed = true
      element.onPress?.(touch)
    }
    const release = () => {
      cancel()
      isHeld = false
    }

    element.addEventListener(
      'touchstart',
      (event) => {
        cancel()
        isHeld = true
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
      release()
      if (hasPressed && event.cancelable) event.preventDefault() // the click would hit what has opened there
    })
    element.addEventListener('touchcancel', release)
    element.addEventListener('contextmenu', (event) => {
      event.preventDefault()
      // A held finger causes this event, too. Ctrl+click on a Mac holds the mouse, whose touches are emulated.
      if (isHeld && event.pointerType !== 'mouse') return

      cancel()
      element.onPress?.()
    })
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

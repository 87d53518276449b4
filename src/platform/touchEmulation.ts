import { scrollableParent } from './scrollableParent'
import { touchAxis } from './touchAxis'

declare global {
  interface TouchEvent {
    /** Set by the touch emulation. */
    isMouse?: boolean
  }
}

const TAP_TOLERANCE_PX = 10

/**
 * Touch emulation: sends touch events for the mouse, so that it can pull lists, swipe rows and long-press. A horizontal
 * drag that no listener uses scrolls the row under the mouse. Any other drag selects text.
 */
export function emulateTouch(): void {
  let target: Element | null = null
  let start = { x: 0, y: 0 }
  let hasMoved = false
  let axis: ReturnType<typeof touchAxis> = ''
  let row: Element | null = null
  let rowStart = 0

  addEventListener('pointerdown', (event) => {
    hasMoved = false
    const isField = (event.target as Element).closest('input, textarea, [contenteditable]')
    if (event.pointerType !== 'mouse' || event.button || isField) return

    target = event.target as Element
    start = { x: event.clientX, y: event.clientY }
    axis = ''
    row = null
    dispatchTouch('touchstart', target, event)
  })

  addEventListener('pointermove', (event) => {
    if (!target) return

    const [x, y] = [event.clientX - start.x, event.clientY - start.y]
    hasMoved ||= Math.hypot(x, y) > TAP_TOLERANCE_PX
    const isUsed = !dispatchTouch('touchmove', target, event)
    if (!isUsed && !axis) {
      axis = touchAxis(x, y)
      row = axis === 'x' ? scrollableParent(target, 'x') : null
      rowStart = row?.scrollLeft ?? 0
    }
    if (!isUsed) row?.scrollTo({ left: rowStart - x, behavior: 'instant' })
    if (isUsed || row) getSelection()?.removeAllRanges()
  })

  for (const name of ['pointerup', 'pointercancel'] as const)
    addEventListener(name, (event) => {
      if (!target) return
      dispatchTouch(name === 'pointerup' ? 'touchend' : 'touchcancel', target, event)
      target = null
    })

  // Firefox would start to drag the image under the mouse, and end the touch.
  addEventListener('dragstart', (event) => target && event.preventDefault())

  // Drops the click after a drag.
  addEventListener(
    'click',
    (event) => {
      if (hasMoved && event.detail) event.stopPropagation()
      hasMoved = false
    },
    { capture: true },
  )
}

/** Returns false if a listener has prevented the default. */
function dispatchTouch(name: string, target: Element, { clientX, clientY }: PointerEvent): boolean {
  const touch = { identifier: 0, target, clientX, clientY, pageX: clientX, pageY: clientY }
  const touches = name === 'touchstart' || name === 'touchmove' ? [touch] : []
  const event = new Event(name, { bubbles: true, cancelable: true }) // some desktop browsers lack `TouchEvent`
  return target.dispatchEvent(
    Object.assign(event, { isMouse: true, touches, targetTouches: touches, changedTouches: [touch] }),
  )
}

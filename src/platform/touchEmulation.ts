const TAP_TOLERANCE_PX = 10

/** Touch emulation: sends touch events for the mouse, so that it can pull lists, swipe rows and long-press. */
export function emulateTouch(): void {
  let target: Element | null = null
  let start = { x: 0, y: 0 }
  let hasMoved = false

  addEventListener('pointerdown', (event) => {
    hasMoved = false
    const isField = (event.target as Element).matches('input, textarea, [contenteditable]')
    if (event.pointerType !== 'mouse' || event.button || isField) return

    target = event.target as Element
    start = { x: event.clientX, y: event.clientY }
    dispatchTouch('touchstart', target, event)
  })

  addEventListener('pointermove', (event) => {
    if (!target) return

    hasMoved ||= Math.hypot(event.clientX - start.x, event.clientY - start.y) > TAP_TOLERANCE_PX
    if (!dispatchTouch('touchmove', target, event)) getSelection()?.removeAllRanges() // a drag selects no text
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
    Object.assign(event, { touches, targetTouches: touches, changedTouches: [touch] }),
  )
}

const TAP_TOLERANCE_PX = 10

/** Lets a mouse do what a finger does: pull a list, wipe rows and pictures, press long. */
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
    if (!dispatchTouch('touchmove', target, event)) getSelection()?.removeAllRanges() // drags content, marks no text
  })

  for (const name of ['pointerup', 'pointercancel'] as const)
    addEventListener(name, (event) => {
      if (!target) return
      dispatchTouch(name === 'pointerup' ? 'touchend' : 'touchcancel', target, event)
      target = null
    })

  // Firefox would drag the picture under the mouse, and end the touch.
  addEventListener('dragstart', (event) => target && event.preventDefault())

  // A finger that has moved taps nothing.
  addEventListener(
    'click',
    (event) => {
      if (hasMoved && event.detail) event.stopPropagation()
      hasMoved = false
    },
    { capture: true },
  )
}

/** False when a listener has taken the move for itself. Desktop browsers make no `TouchEvent` of their own. */
function dispatchTouch(name: string, target: Element, { clientX, clientY }: PointerEvent): boolean {
  const touch = { identifier: 0, target, clientX, clientY, pageX: clientX, pageY: clientY }
  const touches = name === 'touchstart' || name === 'touchmove' ? [touch] : []
  const event = new Event(name, { bubbles: true, cancelable: true })
  return target.dispatchEvent(
    Object.assign(event, { touches, targetTouches: touches, changedTouches: [touch] }),
  )
}

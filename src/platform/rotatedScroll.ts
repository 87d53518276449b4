/*
 * Turns touches on a rotated page into scrolling and slider moves. A touchstart records the first
 * point, the touchmoves settle on an axis and a scroll area and then scroll by the finger's steps,
 * and a touchend may hand the last velocity to an animation. All points are converted to page
 * coordinates first, so the rest of the code needs no knowledge of the rotation.
 */
import { scrollableParent } from './scrollableParent'
import { touchAxis } from './touchAxis'

/** Share of the velocity that is left after each ms of momentum scrolling. */
const VELOCITY_KEPT_PER_MS = 0.996
const MIN_VELOCITY_PX_PER_MS = 0.02
/** A finger that rests longer before it is lifted starts no momentum. */
const MAX_REST_MS = 60

interface Point {
  x: number
  y: number
}

/**
 * Scrolls lists and moves sliders on a rotated page, where browsers handle touches as on an upright one.
 * `toPagePoint` converts a point of the window to one of the page. Returns a function that ends this.
 */
export function enableRotatedScroll(
  page: HTMLElement,
  toPagePoint: (x: number, y: number) => Point,
): () => void {
  let start: Point | null = null
  let last: Point = { x: 0, y: 0 }
  let lastAt = 0
  let velocity = 0
  let frame = 0
  let axis: 'x' | 'y' | '' = ''
  let area: Element | null = null

  // Needs a finger on the screen: `touches` is empty when the last one is lifted, so `onEnd`
  // doesn't call this.
  const pointOf = ({ touches: [touch] }: TouchEvent): Point => toPagePoint(touch!.clientX, touch!.clientY)

  const onStart = (event: TouchEvent): void => {
    // A new touch stops the momentum of the last one, even if it has several fingers and scrolls
    // nothing.
    cancelAnimationFrame(frame)
    start = event.touches.length === 1 ? pointOf(event) : null
    if (!start) return

    last = start
    axis = ''
    velocity = 0
    if (isSlider(event.target)) moveSlider(event.target, start)
  }

  const onMove = (event: TouchEvent): void => {
    if (!start || event.touches.length > 1) return

    // Keeps the browser from scrolling by itself as well, along the axis of the upright page.
    if (event.cancelable) event.preventDefault()
    const point = pointOf(event)
    if (isSlider(event.target)) return moveSlider(event.target, point)

    // The axis and the area are chosen once and stay until the next touchstart, even if the finger
    // changes direction.
    if (!axis) {
      axis = touchAxis(point.x - start.x, point.y - start.y)
      if (!axis) return
      area = scrollableParent(event.target as Element, axis, page)
    }
    // Content follows the finger: from 200 to 190 the step is 10, which scrolls forward.
    const step = last[axis] - point[axis]
    // At least 1 ms, so that two events with the same time don't divide by zero.
    velocity = step / Math.max(1, event.timeStamp - lastAt)
    last = point
    lastAt = event.timeStamp
    scroll(area, axis, step)
  }

  const onEnd = (event: TouchEvent): void => {
    if (start && axis && area && event.timeStamp - lastAt < MAX_REST_MS) startMomentum(area, axis, velocity)
    start = null
  }

  const startMomentum = (element: Element, along: 'x' | 'y', initialVelocity: number): void => {
    let before = performance.now()
    let speed = initialVelocity
    const step = (now: number): void => {
      // A frame's time can lie before the `performance.now()` taken at the start; without the
      // limit the first step could go backwards.
      const ms = Math.max(0, now - before)
      before = now
      scroll(element, along, speed * ms)
      // Depends on time, not on the frame rate. From 1 px/ms, a 16 ms frame leaves about 0.94, and
      // the scrolling ends after about one second.
      speed *= VELOCITY_KEPT_PER_MS ** ms
      if (Math.abs(speed) > MIN_VELOCITY_PX_PER_MS) frame = requestAnimationFrame(step)
    }
    frame = requestAnimationFrame(step)
  }

  page.addEventListener('touchstart', onStart, { passive: true })
  page.addEventListener('touchmove', onMove, { passive: false })
  page.addEventListener('touchend', onEnd)
  page.addEventListener('touchcancel', onEnd)
  return () => {
    cancelAnimationFrame(frame)
    page.removeEventListener('touchstart', onStart)
    page.removeEventListener('touchmove', onMove)
    page.removeEventListener('touchend', onEnd)
    page.removeEventListener('touchcancel', onEnd)
  }

  function moveSlider(slider: HTMLInputElement, { x }: Point): void {
    const { left, top, bottom } = slider.getBoundingClientRect()
    // On the turned page the slider runs down the window, so its top and bottom edges give the two
    // ends in page coordinates.
    const [from, to] = [toPagePoint(left, top).x, toPagePoint(left, bottom).x]
    const [min, max] = [Number(slider.min || 0), Number(slider.max || 100)]
    const before = slider.value
    // With ends at 100 and 300, a finger at 150 gives 25 on a scale from 0 to 100. A finger past
    // an end gives the minimum or maximum, as range inputs limit their value.
    slider.value = String(min + ((x - from) / (to - from)) * (max - min)) // the browser rounds to the nearest step
    // Setting `value` in a script fires no event, so listeners are told here, and only of real
    // changes.
    if (slider.value !== before) slider.dispatchEvent(new Event('input', { bubbles: true }))
  }
}

const isSlider = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === 'range'

function scroll(area: Element | null, axis: 'x' | 'y', px: number): void {
  area?.scrollBy({ [axis === 'x' ? 'left' : 'top']: px, behavior: 'instant' })
}

import { touchAxis } from './touchAxis'

/** So much of its pace a list that was let go keeps for the next ms. */
const SLOWING = 0.996
const SLOWEST_PX_PER_MS = 0.02
/** A finger that has rested before it left throws nothing. */
const REST_MS = 60

interface Point {
  x: number
  y: number
}

/**
 * Moves lists, strips and sliders on a page that lies on its side, until the returned function is called. Browsers
 * take fingers there for those on an upright page. `toPage` turns a point of the window into one of the page.
 */
export function enableRotatedScroll(page: HTMLElement, toPage: (x: number, y: number) => Point): () => void {
  let start: Point | null = null
  let last: Point = { x: 0, y: 0 }
  let lastAt = 0
  let pace = 0
  let frame = 0
  let axis: 'x' | 'y' | '' = ''
  let area: HTMLElement | null = null

  const pointOf = ({ touches: [touch] }: TouchEvent): Point => toPage(touch!.clientX, touch!.clientY)

  const onStart = (event: TouchEvent): void => {
    cancelAnimationFrame(frame)
    start = event.touches.length === 1 ? pointOf(event) : null
    if (!start) return

    last = start
    axis = ''
    pace = 0
    if (isSlider(event.target)) slide(event.target, start)
  }

  const onMove = (event: TouchEvent): void => {
    if (!start || event.touches.length > 1) return

    if (event.cancelable) event.preventDefault()
    const point = pointOf(event)
    if (isSlider(event.target)) return slide(event.target, point)

    if (!axis) {
      axis = touchAxis(point.x - start.x, point.y - start.y)
      if (!axis) return
      area = scrollerOf(event.target as Element, axis, page)
    }
    const step = last[axis] - point[axis]
    pace = step / Math.max(1, event.timeStamp - lastAt)
    last = point
    lastAt = event.timeStamp
    move(area, axis, step)
  }

  const onEnd = (event: TouchEvent): void => {
    if (start && axis && area && event.timeStamp - lastAt < REST_MS) glide(area, axis, pace)
    start = null
  }

  const glide = (scrolled: HTMLElement, along: 'x' | 'y', from: number): void => {
    let before = performance.now()
    let speed = from
    const step = (now: number): void => {
      const ms = Math.max(0, now - before)
      before = now
      move(scrolled, along, speed * ms)
      speed *= SLOWING ** ms
      if (Math.abs(speed) > SLOWEST_PX_PER_MS) frame = requestAnimationFrame(step)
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

  /** The nearest thumb position to the finger. */
  function slide(slider: HTMLInputElement, { x }: Point): void {
    const { left, top, bottom } = slider.getBoundingClientRect()
    const [from, to] = [toPage(left, top).x, toPage(left, bottom).x]
    const [min, max] = [Number(slider.min || 0), Number(slider.max || 100)]
    const before = slider.value
    slider.value = String(min + ((x - from) / (to - from)) * (max - min)) // the browser takes the nearest step
    if (slider.value !== before) slider.dispatchEvent(new Event('input', { bubbles: true }))
  }
}

const isSlider = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === 'range'

function move(area: HTMLElement | null, axis: 'x' | 'y', px: number): void {
  area?.scrollBy({ [axis === 'x' ? 'left' : 'top']: px, behavior: 'instant' })
}

/** The nearest element around the finger with room on this axis. */
function scrollerOf(inner: Element, axis: 'x' | 'y', page: HTMLElement): HTMLElement | null {
  for (let element: Element | null = inner; element && element !== page; element = element.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(element)
    const [overflow, room] =
      axis === 'x'
        ? [overflowX, element.scrollWidth - element.clientWidth]
        : [overflowY, element.scrollHeight - element.clientHeight]
    if (/auto|scroll/.test(overflow) && room > 0) return element as HTMLElement
  }
  return null
}

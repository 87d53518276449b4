import { listen } from '../listen'

/** Minimum distance of a pull. A horizontal move of this length is a swipe. */
const MIN_PULL_PX = 10
const CLOSE_AFTER_PX = 100

/**
 * Pull down to close: moves the open viewer with the finger, and closes it if released after `CLOSE_AFTER_PX`. An
 * enlarged or very tall image is panned instead. Returns a function that removes the gesture.
 */
export function closeByPullDown(close: () => void): () => void {
  let start: Touch | null = null
  let pulledPx = 0

  const onTouchStart = (event: Event) => {
    const { touches, target } = event as TouchEvent
    const picture = (target as Element).closest('.van-swipe-item')?.querySelector<HTMLElement>('.van-image')
    start = touches.length === 1 && picture && !picture.style.transform ? touches[0] : null
    pulledPx = 0
  }

  const onTouchMove = (event: Event) => {
    if (!start) return

    const { touches } = event as TouchEvent
    const [x, y] = [touches[0].clientX - start.clientX, touches[0].clientY - start.clientY]
    const isOtherGesture = touches.length > 1 || (!pulledPx && Math.abs(x) > MIN_PULL_PX)
    if (isOtherGesture) start = null
    else if (pulledPx || y > MIN_PULL_PX) moveViewer((pulledPx = Math.max(1, y)))
  }

  const onTouchEnd = () => {
    if (pulledPx >= CLOSE_AFTER_PX) close()
    else if (pulledPx) moveViewer(0)
    start = null
    pulledPx = 0
  }

  moveViewer(0) // the library reuses its element
  const stops = [
    listen(document, ['touchstart'], onTouchStart),
    listen(document, ['touchmove'], onTouchMove),
    listen(document, ['touchend', 'touchcancel'], onTouchEnd),
  ]
  return () => stops.forEach((stop) => stop())
}

/** Moves the viewer down, and fades its background accordingly. */
function moveViewer(px: number): void {
  const viewer = document.querySelector<HTMLElement>('.image-preview')
  const overlay = document.querySelector<HTMLElement>('.image-preview-overlay')
  if (!viewer || !overlay) return

  viewer.style.transition = px ? 'none' : ''
  viewer.style.transform = px ? `translateY(${px}px)` : ''
  overlay.style.background = px ? `rgb(0 0 0 / ${Math.max(20, 100 - px / 4)}%)` : ''
}

import { listen } from '../listen'

/** Begins a pull, and ends a swipe or a tremble. */
const MIN_PULL_PX = 10
const CLOSE_AFTER_PX = 100

/**
 * Lets a finger pull the open viewer down, and closes it when that goes far enough. Returns the end of it. A
 * picture that is enlarged, or taller than the screen, is moved by the finger itself.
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

  moveViewer(0) // the viewer is the same every time
  const stops = [
    listen(document, ['touchstart'], onTouchStart),
    listen(document, ['touchmove'], onTouchMove),
    listen(document, ['touchend', 'touchcancel'], onTouchEnd),
  ]
  return () => stops.forEach((stop) => stop())
}

/** Shows the viewer so far down, and as much of the page behind it. */
function moveViewer(px: number): void {
  const viewer = document.querySelector<HTMLElement>('.image-preview')
  const overlay = document.querySelector<HTMLElement>('.image-preview-overlay')
  if (!viewer || !overlay) return

  viewer.style.transition = px ? 'none' : ''
  viewer.style.transform = px ? `translateY(${px}px)` : ''
  overlay.style.background = px ? `rgb(0 0 0 / ${Math.max(20, 100 - px / 4)}%)` : ''
}

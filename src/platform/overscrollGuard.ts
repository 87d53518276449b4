import { scrollContainerOf } from './scrollContainer'

const CLICK_BLOCK_MS = 400

let isInstalled = false

/**
 * Overscroll guard: stops a finger from dragging the whole page where nothing scrolls, or past the end of a
 * scroll area. The click after such a drag is dropped. A mouse may drag anywhere, because it selects text.
 */
export function installOverscrollGuard(): void {
  if (isInstalled) return

  isInstalled = true
  let last = { x: 0, y: 0 }
  let blockedAt = 0

  document.addEventListener(
    'touchstart',
    ({ touches }) => {
      last = positionOf(touches[0])
      blockedAt = 0 // the next tap counts
    },
    { passive: true },
  )

  document.addEventListener(
    'touchmove',
    (event) => {
      const handlesTouches = (event.target as Element).closest('[data-takes-touches]')
      if (event.touches.length > 1 || handlesTouches || event.isMouse) return

      const position = positionOf(event.touches[0])
      const step = position.y - last.y
      const isSideways = Math.abs(position.x - last.x) > Math.abs(step)
      last = position
      if (!step || isSideways || !event.cancelable || canScroll(event.target, step)) return

      event.preventDefault()
      blockedAt = Date.now()
    },
    { passive: false },
  )

  document.addEventListener(
    'click',
    (event) => {
      if (Date.now() - blockedAt >= CLICK_BLOCK_MS) return

      blockedAt = 0
      event.stopPropagation()
      event.preventDefault()
    },
    { capture: true },
  )
}

function positionOf({ clientX, clientY }: Touch): { x: number; y: number } {
  return { x: clientX, y: clientY }
}

/** Whether the nearest scroll area with hidden content can follow the finger by `step`. */
function canScroll(target: EventTarget | null, step: number): boolean {
  const container = scrollContainerOf(target)
  if (!container) return false

  const end = container.scrollHeight - container.clientHeight
  if (end <= 0) return canScroll(container.parentElement, step) // a short list in a long page
  return step > 0 ? container.scrollTop > 0 : container.scrollTop < end - 1 // offsets may be fractions
}

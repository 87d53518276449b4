import type { PageAnimation } from './types'

const MOVES: Record<PageAnimation, Keyframe[]> = {
  'slide-in-bottom': [{ transform: 'translateY(100%)' }, { transform: 'none' }],
  'fade-in': [{ opacity: 0 }, { opacity: 1 }],
}

/** The second of two quick taps was meant for the page before. */
const SECOND_TAP_MS = 250

/** Lets a page that has just come to the front ignore the rest of a double tap. */
export function holdTaps(frame: HTMLElement): void {
  frame.animate({ pointerEvents: ['none', 'none'] }, SECOND_TAP_MS)
}

/** Plays a page's way in, or in reverse its way out. Nothing of it stays on the element. */
export async function move(
  frame: Element,
  animation: PageAnimation,
  direction: 'normal' | 'reverse',
): Promise<void> {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return

  const motion = frame.animate(MOVES[animation], {
    duration: 240,
    easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)',
    direction,
  })
  await motion.finished.catch(() => {}) // cancelled when the page goes at once
}

import { prefersReducedMotion } from '../device'
import type { PageAnimation } from './types'

const KEYFRAMES: Record<PageAnimation, Keyframe[]> = {
  'slide-in-bottom': [{ transform: 'translateY(100%)' }, { transform: 'none' }],
  'fade-in': [{ opacity: 0 }, { opacity: 1 }],
}

/** Plays a page's enter animation, or in reverse its leave animation. */
export async function playAnimation(
  frame: Element,
  animation: PageAnimation,
  direction: 'normal' | 'reverse',
): Promise<void> {
  if (prefersReducedMotion()) return

  const motion = frame.animate(KEYFRAMES[animation], {
    duration: 240,
    easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)',
    direction,
  })
  await motion.finished.catch(() => {}) // rejects when the page is removed early
}

import { PlatformError } from './errors'
import { listen } from './listen'

/** Locks the screen orientation. Android browsers allow it in fullscreen only, others never. */
export async function lockOrientation(to: 'portrait' | 'landscape'): Promise<void> {
  const orientation = screen.orientation as ScreenOrientation & { lock?: (to: string) => Promise<void> }
  try {
    await orientation.lock!(`${to}-primary`)
  } catch {
    throw new PlatformError('lockOrientation', 'not supported')
  }
}

export async function setFullscreen(on: boolean): Promise<void> {
  if (on === Boolean(document.fullscreenElement)) return
  try {
    await (on ? document.getElementById('app')!.requestFullscreen() : document.exitFullscreen())
  } catch {
    throw new PlatformError('setFullscreen', 'not supported')
  }
}

/** Reports the end of fullscreen, also by a key, a swipe or the browser's back button. */
export function onFullscreenEnd(listener: () => void): () => void {
  return listen(document, ['fullscreenchange'], () => {
    if (!document.fullscreenElement) listener()
  })
}

import { PlatformError } from './errors'
import { listen } from './listen'

/** Turns the screen. Android browsers allow it in full screen only, others never. */
export async function lockOrientation(to: 'portrait' | 'landscape'): Promise<void> {
  const orientation = screen.orientation as ScreenOrientation & { lock?: (to: string) => Promise<void> }
  try {
    await orientation.lock!(`${to}-primary`)
  } catch {
    throw new PlatformError('lockOrientation', 'not supported')
  }
}

/** Spreads the app's column over the whole screen, or puts it back. */
export async function setFullscreen(on: boolean): Promise<void> {
  if (on === Boolean(document.fullscreenElement)) return
  try {
    await (on ? document.getElementById('app')!.requestFullscreen() : document.exitFullscreen())
  } catch {
    throw new PlatformError('setFullscreen', 'not supported')
  }
}

/** Tells when full screen has ended, also by a key, a swipe or the browser's back button. */
export function onFullscreenEnd(listener: () => void): () => void {
  return listen(document, ['fullscreenchange'], () => {
    if (!document.fullscreenElement) listener()
  })
}

import { listen } from '../listen'
import { showChunkLoadError } from '../chunkLoadError'
import { onSystemBack } from '../systemBack'
import { blockTaps } from '../doubleTapGuard'
import { closeByPullDown } from './pullDown'

let cleanups: (() => void)[] = []

/**
 * Full-screen image viewer with swipe and zoom. A tap, a pull down or system back closes it. With `onSwipe`
 * the page behind can show the same image.
 */
export async function previewImages(
  urls: string[],
  start = 0,
  onSwipe?: (index: number) => void,
): Promise<void> {
  if (!urls.length) return

  const { hash } = location
  const module = await import('./imagePreview').catch(() => null)
  if (location.hash !== hash) return // the user has opened another page meanwhile
  if (!module) return showChunkLoadError()

  cleanUp()
  const app = document.querySelector<HTMLElement>('#app')!
  /**
   * Whether the current touch must not close the viewer: it belongs to the double tap that opened it, or the
   * system has cancelled it.
   */
  let ignoresTap = false
  blockTaps(app)
  const preview = module.showImagePreview({
    images: urls,
    startPosition: start,
    showIndex: urls.length > 1,
    loop: false,
    teleport: '#app',
    className: 'image-preview',
    overlayClass: 'image-preview-overlay',
    closeOnPopstate: false,
    onChange: onSwipe,
    beforeClose: () => !ignoresTap,
    onClose: cleanUp,
  })
  const close = () => preview?.close()
  cleanups = [
    listen(document, ['touchstart'], () => (ignoresTap = 'holdsTaps' in app.dataset)),
    listen(document, ['touchcancel'], () => (ignoresTap = true)),
    closeByPullDown(close),
    onSystemBack(() => {
      close()
      return true
    }),
  ]
}

function cleanUp(): void {
  cleanups.forEach((cleanup) => cleanup())
  cleanups = []
}

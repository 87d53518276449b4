import { tellNotLoaded } from '../newBuild'
import { onSystemBack } from '../systemBack'
import { closeByPullDown } from './pullDown'

let stops: (() => void)[] = []

/**
 * Shows pictures in full, to swipe and to zoom; a tap, a pull downwards or system back closes them. `onSwipe`
 * hears which one is shown, so that the page behind can show the same.
 */
export async function previewImages(
  urls: string[],
  start = 0,
  onSwipe?: (index: number) => void,
): Promise<void> {
  if (!urls.length) return

  const module = await import('./imagePreview').catch(() => null)
  if (!module) return tellNotLoaded()

  end()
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
    onClose: end,
  })
  const close = () => preview?.close()
  stops = [
    closeByPullDown(close),
    onSystemBack(() => {
      close()
      return true
    }),
  ]
}

function end(): void {
  stops.forEach((stop) => stop())
  stops = []
}

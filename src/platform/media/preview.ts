import { onSystemBack } from '../systemBack'

let stopListening = () => {}

/** Shows pictures in full, to swipe and to zoom; a tap or system back closes them. */
export async function previewImages(urls: string[], start = 0): Promise<void> {
  const { showImagePreview } = await import('./imagePreview')
  stopListening()
  const preview = showImagePreview({
    images: urls,
    startPosition: start,
    showIndex: urls.length > 1,
    loop: false,
    teleport: '#app',
    className: 'image-preview',
    overlayClass: 'image-preview-overlay',
    closeOnPopstate: false,
    onClose: () => stopListening(),
  })
  stopListening = onSystemBack(() => {
    stopListening()
    preview?.close()
    return true
  })
}

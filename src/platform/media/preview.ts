import { nextTick } from 'vue'
import { listen } from '../listen'
import { showChunkLoadError } from '../chunkLoadError'
import { onSystemBack } from '../systemBack'
import { blockTaps } from '../doubleTapGuard'
import { TEXT_FIELD } from '../elements/focus'
import { releaseFocus, trapFocus } from '../elements/focusTrap'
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
  await nextTick() // renders the viewer
  cleanups.push(openToScreenReaders(app, close))
}

/** Names the viewer, and gives it the focus and a button to close it. Returns a function that ends that. */
function openToScreenReaders(app: HTMLElement, close: () => void): () => void {
  const viewer = app.querySelector<HTMLElement>('.image-preview')!
  viewer.ariaModal = 'true'
  viewer.ariaLabel = '查看图片'
  const button = document.createElement('button')
  button.className = 'image-preview-close'
  button.textContent = '关闭'
  button.onclick = close
  viewer.append(button)

  const isTyping = document.activeElement!.matches(TEXT_FIELD) // keeps the keyboard open
  const pages = isTyping ? [] : [...app.querySelectorAll<HTMLElement>('.page')]
  if (!isTyping) trapFocus(viewer)
  for (const page of pages) page.inert = true
  return () => {
    for (const page of pages) page.inert = false
    if (!isTyping) releaseFocus(viewer)
    button.remove()
  }
}

function cleanUp(): void {
  cleanups.forEach((cleanup) => cleanup())
  cleanups = []
}

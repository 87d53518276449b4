/** On a weak network single pictures get lost, and nothing tells when it is better. */
const RETRY_DELAY_MS = 5000

/** In the place of a picture that didn't arrive its ground shows, instead of the browser's torn icon. */
export function retryFailedImages(): void {
  const onError = ({ target: image }: Event): void => {
    const isNewFailure = image instanceof HTMLImageElement && image.getAttribute('src') && !hasFailed(image)
    if (!isNewFailure) return
    image.dataset.lost = '' // the styles do the rest
    image.addEventListener('load', () => delete image.dataset.lost, { once: true })
    setTimeout(() => {
      if (hasFailed(image) && image.isConnected && !hasResponse(image.src)) reload(image)
    }, RETRY_DELAY_MS)
  }
  document.addEventListener('error', onError, { capture: true }) // it doesn't bubble
}

/** Gives all of them another try. */
export function reloadFailedImages(): void {
  document.querySelectorAll<HTMLImageElement>('img[data-lost]').forEach(reload)
}

const hasFailed = (image: HTMLImageElement): boolean => 'lost' in image.dataset

function reload(image: HTMLImageElement): void {
  image.setAttribute('src', image.getAttribute('src')!)
}

/** What the server doesn't have comes by no further try. */
const hasResponse = (url: string): boolean =>
  performance.getEntriesByName(url).some((entry) => (entry as PerformanceResourceTiming).responseStatus > 0)

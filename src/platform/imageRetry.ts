/** Delay before a failed image is retried. No event tells when a weak network has improved. */
const RETRY_DELAY_MS = 5000

/** Retries a failed image once, and hides the browser's broken-image icon. */
export function retryFailedImages(): void {
  const onError = ({ target: image }: Event): void => {
    const isNewFailure = image instanceof HTMLImageElement && image.getAttribute('src') && !hasFailed(image)
    if (!isNewFailure) return
    image.dataset.lost = '' // styled in base.css
    image.addEventListener('load', () => delete image.dataset.lost, { once: true })
    setTimeout(() => {
      if (hasFailed(image) && image.isConnected && !hasResponse(image.src)) reload(image)
    }, RETRY_DELAY_MS)
  }
  document.addEventListener('error', onError, { capture: true }) // `error` events don't bubble
}

export function reloadFailedImages(): void {
  document.querySelectorAll<HTMLImageElement>('img[data-lost]').forEach(reload)
}

const hasFailed = (image: HTMLImageElement): boolean => 'lost' in image.dataset

function reload(image: HTMLImageElement): void {
  image.setAttribute('src', image.getAttribute('src')!)
}

/** Whether the server has answered, for example with 404: then a retry is useless. */
const hasResponse = (url: string): boolean =>
  performance.getEntriesByName(url).some((entry) => (entry as PerformanceResourceTiming).responseStatus > 0)

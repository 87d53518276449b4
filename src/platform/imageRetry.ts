/** On a weak network single pictures get lost, and nothing tells when it is better. */
const SECOND_TRY_MS = 5000

/** In the place of a picture that didn't arrive its ground shows, instead of the browser's torn icon. */
export function retryFailedImages(): void {
  const onError = ({ target: picture }: Event): void => {
    const isNew = picture instanceof HTMLImageElement && picture.getAttribute('src') && !isLost(picture)
    if (!isNew) return
    picture.dataset.lost = '' // the styles do the rest
    picture.addEventListener('load', () => delete picture.dataset.lost, { once: true })
    setTimeout(() => {
      if (isLost(picture) && picture.isConnected && !wasAnswered(picture.src)) askAgain(picture)
    }, SECOND_TRY_MS)
  }
  document.addEventListener('error', onError, { capture: true }) // it doesn't bubble
}

/** Gives all of them another try. */
export function reloadFailedImages(): void {
  document.querySelectorAll<HTMLImageElement>('img[data-lost]').forEach(askAgain)
}

const isLost = (picture: HTMLImageElement): boolean => 'lost' in picture.dataset

function askAgain(picture: HTMLImageElement): void {
  picture.setAttribute('src', picture.getAttribute('src')!)
}

/** What the server doesn't have comes by no further try. */
const wasAnswered = (address: string): boolean =>
  performance
    .getEntriesByName(address)
    .some((entry) => (entry as PerformanceResourceTiming).responseStatus > 0)

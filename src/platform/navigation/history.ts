import { listen } from '../listen'

let position = 0
let neededPosition = 0
let address = ''
/** The full URL after the last change by this module. */
let writtenAddress = ''
let isLeaving = false

interface HistoryEvents {
  /** System back, perhaps animated by the browser. Resolves with false if there is nothing to go back to. */
  back(wasAnimated: boolean): Promise<boolean>
  /** The user has entered the address of another page. */
  link(fullPath: string): void
}

/**
 * Keeps the browser history in step with the page stack, so that the back button works inside the app. Also handles
 * the address bar. Returns the page in the current address.
 */
export function startHistory(on: HistoryEvents): string {
  const initialPage = pageInAddress()
  position = (history.state as { position?: number } | null)?.position ?? 0
  replaceEntry()

  window.addEventListener('popstate', ({ state, hasUAVisualTransition }) => {
    if (!state) return // a new address: `hashchange` follows

    const isBack = state.position < position
    position = state.position
    if (isLeaving) {
      isLeaving = false
      history.back()
      return
    }
    replaceEntry()
    if (isBack)
      void on.back(hasUAVisualTransition !== false).then((stays) => (stays ? pushEntries() : leave()))
  })

  window.addEventListener('hashchange', () => {
    if (history.state) return // a step between the app's own entries

    const page = pageInAddress()
    position += 1
    replaceEntry()
    on.link(page)
  })

  listen(window, ['pointerup', 'keydown'], pushEntries)
  return initialPage
}

/** Shows the top page in the address bar, for reloading and copying. `depth` pages lie below it. */
export function showAddress(fullPath: string, depth: number): void {
  address = `#${fullPath}`
  neededPosition = depth + 1
  if (isHashChangePending()) return
  replaceEntry()
  pushEntries()
}

/**
 * Keeps one entry more than there are pages below the top one, because system back also closes open layers. Chrome's
 * back button skips entries that were added without a user gesture since its last press, so they are added ahead.
 */
function pushEntries(): void {
  while (position < neededPosition && !isHashChangePending()) {
    position += 1
    history.pushState({ position }, '', address)
  }
}

function replaceEntry(): void {
  history.replaceState({ position }, '', address || location.href)
  writtenAddress = location.href
}

/**
 * Whether the user has entered an address whose `hashchange` is still to come. Changing the history would lose it.
 */
const isHashChangePending = (): boolean => !history.state && location.href !== writtenAddress

/** Leaves the app. Without an earlier entry, as after a start from the home screen, the next back press closes it. */
function leave(): void {
  isLeaving = position > 0
  history.go(-position || -1)
}

function pageInAddress(): string {
  return location.hash.slice(1)
}

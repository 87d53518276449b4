import { listen } from '../listen'

/**
 * The browser's back button must find an entry of ours for each step back inside the app. Chrome jumps
 * over entries that were made without a touch since the last press, so they are made ahead, page by page,
 * and not again after each press.
 */
let position = 0
let neededPosition = 0
let address = ''
/** The full address after the last change that was made here. */
let writtenAddress = ''
let isLeaving = false

interface HistoryEvents {
  /** System back was pressed; resolves with false when there is nothing left to go back to. */
  back(isAnimated: boolean): Promise<boolean>
  /** Somebody has entered the address of another page. */
  link(fullPath: string): void
}

/** Begins to answer the browser's buttons. Returns the page that the address names. */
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
    if (history.state) return // only a step between our own entries

    const page = pageInAddress()
    position += 1
    replaceEntry()
    on.link(page)
  })

  listen(window, ['pointerup', 'keydown'], pushEntries)
  return initialPage
}

/** Names the page on top in the address, for a reload and for copying. `depth` pages lie below it. */
export function showAddress(fullPath: string, depth: number): void {
  address = `#${fullPath}`
  neededPosition = depth + 1
  if (isHashChangePending()) return
  replaceEntry()
  pushEntries()
}

/** One entry more than pages below: an open layer is closed by system back, too. */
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

/** Whether the user has entered an address whose `hashchange` is still to come. Writing another one would lose it. */
const isHashChangePending = (): boolean => !history.state && location.href !== writtenAddress

/** Where nothing lies before the app, as on a home screen, the next press closes it. */
function leave(): void {
  isLeaving = position > 0
  history.go(-position || -1)
}

function pageInAddress(): string {
  return location.hash.slice(1)
}

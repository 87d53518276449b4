const DEBOUNCE_MS = 300

/** Searches while somebody types. */
export interface DebouncedSearch {
  /** Searches for `text` after a pause, unless more is typed; for a blank one at once with nothing found. */
  type(text: string): void
  /** Forgets the search that runs. */
  stop(): void
}

/** `show` gets what the newest text has found; answers to older ones are dropped. `fail` hears of a failure. */
export function debouncedSearch<Found>(
  search: (text: string) => Promise<Found[]>,
  show: (found: Found[]) => void,
  fail: (error: unknown) => void,
): DebouncedSearch {
  let latestRequest = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function stop(): void {
    latestRequest += 1
    clearTimeout(timer)
  }

  async function runSearch(text: string): Promise<void> {
    const request = ++latestRequest
    try {
      const found = await search(text)
      if (request === latestRequest) show(found)
    } catch (error) {
      if (request === latestRequest) fail(error)
    }
  }

  return {
    type(text) {
      stop()
      const query = text.trim()
      if (query) timer = setTimeout(() => void runSearch(query), DEBOUNCE_MS)
      else show([])
    },
    stop,
  }
}

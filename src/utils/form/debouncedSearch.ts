const DEBOUNCE_MS = 300

export interface DebouncedSearch {
  /** Searches once the user pauses. A blank text shows an empty result at once. */
  type(text: string): void
  /** Cancels the search, or drops its reply. */
  stop(): void
}

/** Debounced search while the user types. Only the reply for the latest text reaches `show` or `fail`. */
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

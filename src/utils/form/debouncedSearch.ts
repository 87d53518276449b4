const PAUSE_MS = 300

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
  let newest = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function stop(): void {
    newest += 1
    clearTimeout(timer)
  }

  async function ask(text: string): Promise<void> {
    const own = ++newest
    try {
      const found = await search(text)
      if (own === newest) show(found)
    } catch (error) {
      if (own === newest) fail(error)
    }
  }

  return {
    type(text) {
      stop()
      const word = text.trim()
      if (word) timer = setTimeout(() => void ask(word), PAUSE_MS)
      else show([])
    },
    stop,
  }
}

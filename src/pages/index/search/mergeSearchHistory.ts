/** A word of the server's search history, which some servers wrap in an object. */
export type ServerWord = string | { keyword?: string; word?: string; title?: string } | null

const MAX_WORDS = 20

/** Merges the history of the device and the server, without duplicates and removed words. */
export function mergeSearchHistory(local: string[], server: ServerWord[], removed: string[]): string[] {
  const hidden = new Set(removed.map((word) => word.trim()))
  const words = [...local, ...server].map(wordOf).filter((word) => word && !hidden.has(word))
  return [...new Set(words)].slice(0, MAX_WORDS)
}

function wordOf(entry: ServerWord): string {
  const word = typeof entry === 'object' ? entry?.keyword || entry?.word || entry?.title : entry
  return String(word ?? '').trim()
}

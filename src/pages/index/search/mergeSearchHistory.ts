/** Some servers send a word inside a record. */
export type ServerWord = string | { keyword?: string; word?: string; title?: string } | null

const MAX_WORDS = 20

/** What was searched on this device and then what the server knows, each word once and without those removed. */
export function mergeSearchHistory(local: string[], server: ServerWord[], removed: string[]): string[] {
  const hidden = new Set(removed.map((word) => word.trim()))
  const words = [...local, ...server].map(wordOf).filter((word) => word && !hidden.has(word))
  return [...new Set(words)].slice(0, MAX_WORDS)
}

function wordOf(entry: ServerWord): string {
  const word = typeof entry === 'object' ? entry?.keyword || entry?.word || entry?.title : entry
  return String(word ?? '').trim()
}

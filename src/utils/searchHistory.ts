import * as storage from '@/platform/storage'

const HISTORY_KEY = 'bzj_search_history'
const REMOVED_KEY = 'bzj_search_history_removed'
const MAX_HISTORY = 20
const MAX_REMOVED = 200

/** Search history of this device, newest first. */
export function getSearchHistory(): string[] {
  return read(HISTORY_KEY)
}

/** Words that the user has deleted. They stay hidden until searched again, even if the server lists them. */
export function getRemovedSearchWords(): string[] {
  return read(REMOVED_KEY)
}

export function addSearchHistory(word: string): void {
  const text = word.trim()
  if (!text) return

  write(HISTORY_KEY, [text, ...without(getSearchHistory(), text)].slice(0, MAX_HISTORY))
  const removed = getRemovedSearchWords()
  if (removed.includes(text)) write(REMOVED_KEY, without(removed, text))
}

/** Hides a word. `deleteSearchHistoryWord` also deletes it from the history. */
export function removeSearchWord(word: string): void {
  const text = word.trim()
  if (text) write(REMOVED_KEY, [text, ...without(getRemovedSearchWords(), text)].slice(0, MAX_REMOVED))
}

export function deleteSearchHistoryWord(word: string): void {
  const text = word.trim()
  if (!text) return

  write(HISTORY_KEY, without(getSearchHistory(), text))
  removeSearchWord(text)
}

/** Clears the history, and hides `shownWords`, which may include words from the server. */
export function clearSearchHistory(shownWords: string[]): void {
  shownWords.forEach(removeSearchWord)
  write(HISTORY_KEY, [])
}

export function clearRemovedSearchWords(): void {
  write(REMOVED_KEY, [])
}

function read(key: string): string[] {
  const words = storage.get(key)
  return Array.isArray(words) ? words : []
}

function write(key: string, words: string[]): void {
  try {
    if (words.length) storage.set(key, words)
    else storage.remove(key)
  } catch {
    // search works without a history
  }
}

function without(words: string[], word: string): string[] {
  return words.filter((other) => other !== word)
}

/** Fisher–Yates shuffle of a copy. */
export function shuffleList<Item>(items: readonly Item[]): Item[] {
  // The copy leaves the caller's list unchanged.
  const shuffled = [...items]
  for (let i = shuffled.length - 1; i > 0; i--) {
    // Includes i itself, so an item may keep its place.
    const j = Math.floor(Math.random() * (i + 1))
    ;[shuffled[i], shuffled[j]] = [shuffled[j]!, shuffled[i]!]
  }
  return shuffled
}

import { isRecord } from './localDrafts'

/**
 * Deep defaults for a form that an earlier version has kept: fields that were added since are taken from `current`, those in
 * the rows of a list from the first row in `empty`. What is null or an empty list in `empty`, such as a marked place, has
 * no fields of its own there, and stays as it was kept.
 */
export function withDeepDefaults(kept: unknown, empty: unknown, current = empty): unknown {
  if (kept === undefined) return structuredClone(current)
  if (isRecord(kept) && isRecord(empty)) {
    const shown = isRecord(current) ? current : empty
    const names = Object.keys({ ...shown, ...kept })
    return Object.fromEntries(
      names.map((name) => [name, withDeepDefaults(kept[name], empty[name], shown[name])]),
    )
  }
  return Array.isArray(kept) && Array.isArray(empty) && empty.length
    ? kept.map((row) => withDeepDefaults(row, empty[0]))
    : kept
}

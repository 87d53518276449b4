import { isRecord } from './localDrafts'

/**
 * Deep defaults for a form that an earlier version has kept: fields that were added since are taken from `current`, those in
 * the rows of a list from the first row in `empty`. What is null or an empty list in `empty`, such as a marked place, has
 * no fields of its own there, and stays as it was kept.
 */
export function withDeepDefaults(stored: unknown, empty: unknown, current = empty): unknown {
  if (stored === undefined) return structuredClone(current)
  if (isRecord(stored) && isRecord(empty)) {
    const defaults = isRecord(current) ? current : empty
    const names = Object.keys({ ...defaults, ...stored })
    return Object.fromEntries(
      names.map((name) => [name, withDeepDefaults(stored[name], empty[name], defaults[name])]),
    )
  }
  return Array.isArray(stored) && Array.isArray(empty) && empty.length
    ? stored.map((row) => withDeepDefaults(row, empty[0]))
    : stored
}

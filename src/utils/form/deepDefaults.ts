import { isRecord } from './localDrafts'

/**
 * Deep defaults for a draft from an earlier version of the app. Fields added since come from `current`, and
 * within rows of a list from the first row in `empty`. Values that are null or an empty list in `empty`, such
 * as a place, stay as they were stored.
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

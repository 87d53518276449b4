import { isRecord } from './localDrafts'

/**
 * Adds the fields that a draft from an earlier version of the app lacks. Their values come from `current`, in list rows
 * from the first row in `empty`. A value that is null or an empty list in `empty`, such as a place, isn't completed.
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

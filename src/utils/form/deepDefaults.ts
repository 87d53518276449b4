import { isRecord } from './localDrafts'

/**
 * Adds the fields that a draft from an earlier version of the app lacks. Their values come from `current`, in list rows
 * from the first row in `empty`. Fields that the form no longer has are dropped, since it would send them. A value that
 * is null or has no fields or rows in `empty`, such as a place, stays as it is.
 */
export function withDeepDefaults(stored: unknown, empty: unknown, current = empty): unknown {
  if (stored === undefined) return structuredClone(current)
  if (isRecord(stored) && isRecord(empty) && Object.keys(empty).length) {
    const defaults = isRecord(current) ? current : empty
    const names = Object.keys({ ...empty, ...defaults })
    return Object.fromEntries(
      names.map((name) => [name, withDeepDefaults(stored[name], empty[name], defaults[name])]),
    )
  }
  return Array.isArray(stored) && Array.isArray(empty) && empty.length
    ? stored.map((row) => withDeepDefaults(row, empty[0]))
    : stored
}

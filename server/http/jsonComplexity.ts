import { DEFAULT_BODY_LIMIT } from './rateLimits'

/** The app's forms lay lists of records into a record. Thousands of lists within each other take ten times as long to read. */
const MAX_DEPTH = 10

/** So much of a long JSON text may stand between its strings. Lists and records take a hundred times as long to read. */
const MAX_CHARS_OUTSIDE_STRINGS = 16 * 1024

/**
 * Whether a JSON text is built as nobody's form is. Looks at each letter once: a pattern takes ten times as long where
 * strings are short.
 */
export function isTooComplex(text: string): boolean {
  const maxOutsideStrings = text.length > DEFAULT_BODY_LIMIT ? MAX_CHARS_OUTSIDE_STRINGS : Infinity
  let isString = false
  let outsideStrings = 0
  let depth = 0
  for (let i = 0; i < text.length && outsideStrings <= maxOutsideStrings && depth <= MAX_DEPTH; i++) {
    const char = text[i]
    if (char === '"') isString = !isString
    else if (isString) {
      if (char === '\\') i += 1 // what follows ends no string
    } else {
      outsideStrings += 1
      if (char === '[' || char === '{') depth += 1
      else if (char === ']' || char === '}') depth -= 1
    }
  }
  return outsideStrings > maxOutsideStrings || depth > MAX_DEPTH
}

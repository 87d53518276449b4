import { DEFAULT_BODY_LIMIT } from './rateLimits'

/** Maximum nesting depth. The app's forms need less, and deeply nested lists take ten times as long to parse. */
const MAX_DEPTH = 10

/** Maximum number of characters outside strings in a long text: strings parse a hundred times as fast as objects. */
const MAX_CHARS_OUTSIDE_STRINGS = 16 * 1024

/**
 * Protection against JSON bombs: whether a text would take too long to parse. Loops over its characters, since a
 * regular expression takes ten times as long if the strings are short.
 */
export function isTooComplex(text: string): boolean {
  const maxOutsideStrings = text.length > DEFAULT_BODY_LIMIT ? MAX_CHARS_OUTSIDE_STRINGS : Infinity
  let isInString = false
  let outsideStrings = 0
  let depth = 0
  for (let i = 0; i < text.length && outsideStrings <= maxOutsideStrings && depth <= MAX_DEPTH; i++) {
    const char = text[i]
    if (char === '"') isInString = !isInString
    else if (isInString) {
      if (char === '\\') i += 1 // skips the escaped character
    } else {
      outsideStrings += 1
      if (char === '[' || char === '{') depth += 1
      else if (char === ']' || char === '}') depth -= 1
    }
  }
  return outsideStrings > maxOutsideStrings || depth > MAX_DEPTH
}

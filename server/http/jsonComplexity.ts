import { DEFAULT_BODY_LIMIT } from './rateLimits'

/** The app's forms lay lists of records into a record. Thousands of lists within each other take ten times as long to read. */
const DEEPEST = 10

/** So much of a long JSON text may stand between its strings. Lists and records take a hundred times as long to read. */
const MAX_BETWEEN = 16 * 1024

/**
 * Whether a JSON text is built as nobody's form is. Looks at each letter once: a pattern takes ten times as long where
 * strings are short.
 */
export function isTooComplex(text: string): boolean {
  const mostBetween = text.length > DEFAULT_BODY_LIMIT ? MAX_BETWEEN : Infinity
  let isString = false
  let between = 0
  let depth = 0
  for (let at = 0; at < text.length && between <= mostBetween && depth <= DEEPEST; at++) {
    const letter = text[at]
    if (letter === '"') isString = !isString
    else if (isString) {
      if (letter === '\\') at += 1 // what follows ends no string
    } else {
      between += 1
      if (letter === '[' || letter === '{') depth += 1
      else if (letter === ']' || letter === '}') depth -= 1
    }
  }
  return between > mostBetween || depth > DEEPEST
}

let inlineErrors = false

/**
 * For loads whose failure the page shows inline, with a retry button: a toast only appears if the server gives a
 * reason. Applies to requests that `load` starts synchronously.
 */
export function withInlineErrors<Reply>(load: () => Reply): Reply {
  const outer = inlineErrors
  inlineErrors = true
  try {
    return load()
  } finally {
    inlineErrors = outer
  }
}

/** Whether `withInlineErrors` is running; a request reads it when it is created. */
export const hasInlineErrors = (): boolean => inlineErrors

let quiet = false

/**
 * As `withInlineErrors`, but a lost connection shows no offline toast either: for background loads, and writes that may
 * have arrived anyway.
 */
export function quietly<Reply>(load: () => Reply): Reply {
  const outer = quiet
  quiet = true
  try {
    return withInlineErrors(load)
  } finally {
    quiet = outer
  }
}

/** Whether `quietly` is running; a request reads it when it is created. */
export const isQuiet = (): boolean => quiet

let inlineErrors = false

/**
 * Starts a load whose failure the page shows in place, with a way to try again. A toast would say the same once more,
 * so `load`'s requests tell only what the server gives as its reason. It counts for those that it makes at once.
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

/** For a request that is being made. */
export const hasInlineErrors = (): boolean => inlineErrors

let quiet = false

/**
 * The same for a load that nobody has asked for, or a write that may have arrived all the same: its failure changes
 * nothing yet, and doesn't even tell of a lost connection.
 */
export function quietly<Reply>(load: () => Reply): Reply {
  quiet = true
  try {
    return withInlineErrors(load)
  } finally {
    quiet = false
  }
}

/** For a request that is being made. */
export const isQuiet = (): boolean => quiet

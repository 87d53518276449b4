let isRunning = false

/**
 * Starts a load whose failure the page shows in place, with a way to try again. A toast would say the same once more,
 * so `load`'s requests tell only what the server gives as its reason. It counts for those that it makes at once.
 */
export function loadInPlace<Reply>(load: () => Reply): Reply {
  const outer = isRunning
  isRunning = true
  try {
    return load()
  } finally {
    isRunning = outer
  }
}

/** For a request that is being made. */
export const isShownInPlace = (): boolean => isRunning

interface Lock {
  /** How many in this window want it. */
  holders: number
  acquired: Promise<void>
  release: () => void
}

const held = new Map<string, Lock>()

/**
 * Keeps `name` for this window, until `release` was called as often. Resolves once no other window has it. Where a browser
 * has no locks, everybody gets it.
 */
export function acquire(name: string): Promise<void> {
  const lock = held.get(name) ?? requestLock(name)
  lock.holders += 1
  return lock.acquired
}

/** Also for what this window still waits for. */
export function release(name: string): void {
  const lock = held.get(name)
  if (!lock || --lock.holders) return
  held.delete(name)
  lock.release()
}

function requestLock(name: string): Lock {
  const { locks } = navigator as { locks?: LockManager } // none over plain HTTP
  let release = (): void => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  const acquired = new Promise<void>((resolve) => {
    const onAcquired = (): Promise<void> => {
      resolve()
      return released
    }
    if (locks) locks.request(name, onAcquired).catch(resolve)
    else resolve()
  })
  const lock = { holders: 0, acquired, release }
  held.set(name, lock)
  return lock
}

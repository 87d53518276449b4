interface Lock {
  /** Number of callers in this window. */
  holders: number
  acquired: Promise<void>
  release: () => void
}

const held = new Map<string, Lock>()

/**
 * Locks `name` against the app's other windows; resolves when it is granted. Calls are counted: the last
 * `release` frees it. Without the Web Locks API it is granted at once.
 */
export function acquire(name: string): Promise<void> {
  const lock = held.get(name) ?? requestLock(name)
  lock.holders += 1
  return lock.acquired
}

/** May be called while the lock is still awaited. */
export function release(name: string): void {
  const lock = held.get(name)
  if (!lock || --lock.holders) return
  held.delete(name)
  lock.release()
}

function requestLock(name: string): Lock {
  const { locks } = navigator as { locks?: LockManager } // undefined over plain HTTP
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

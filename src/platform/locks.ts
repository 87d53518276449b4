interface Lock {
  /** How many in this window want it. */
  holders: number
  isOurs: Promise<void>
  release: () => void
}

const held = new Map<string, Lock>()

/**
 * Keeps `name` for this window, until `release` was called as often. Resolves once no other window has it. Where a browser
 * has no locks, everybody gets it.
 */
export function acquire(name: string): Promise<void> {
  const lock = held.get(name) ?? ask(name)
  lock.holders += 1
  return lock.isOurs
}

/** Also for what this window still waits for. */
export function release(name: string): void {
  const lock = held.get(name)
  if (!lock || --lock.holders) return
  held.delete(name)
  lock.release()
}

function ask(name: string): Lock {
  const { locks } = navigator as { locks?: LockManager } // none over plain HTTP
  let release = (): void => {}
  const isDone = new Promise<void>((resolve) => (release = resolve))
  const isOurs = new Promise<void>((resolve) => {
    const onHeld = (): Promise<void> => {
      resolve()
      return isDone
    }
    if (locks) locks.request(name, onHeld).catch(resolve)
    else resolve()
  })
  const lock = { holders: 0, isOurs, release }
  held.set(name, lock)
  return lock
}

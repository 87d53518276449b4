interface Lock {
  /** How many in this window want it. */
  holders: number
  isOurs: Promise<void>
  letGo: () => void
}

const held = new Map<string, Lock>()

/**
 * Keeps `name` for this window, until `letGo` was called as often. Resolves once no other window has it. Where a browser
 * has no locks, everybody gets it.
 */
export function hold(name: string): Promise<void> {
  const lock = held.get(name) ?? ask(name)
  lock.holders += 1
  return lock.isOurs
}

/** Also for what this window still waits for. */
export function letGo(name: string): void {
  const lock = held.get(name)
  if (!lock || --lock.holders) return
  held.delete(name)
  lock.letGo()
}

function ask(name: string): Lock {
  const { locks } = navigator as { locks?: LockManager } // none over plain HTTP
  let letGo = (): void => {}
  const isDone = new Promise<void>((resolve) => (letGo = resolve))
  const isOurs = new Promise<void>((resolve) => {
    const onHeld = (): Promise<void> => {
      resolve()
      return isDone
    }
    if (locks) locks.request(name, onHeld).catch(resolve)
    else resolve()
  })
  const lock = { holders: 0, isOurs, letGo }
  held.set(name, lock)
  return lock
}

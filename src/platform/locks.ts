/** A window that has just closed, or loads anew, takes a moment to let go of what it held. */
const LETTING_GO_MS = 500

interface Lock {
  /** How many in this window hold it. */
  holders: number
  isOurs: Promise<boolean>
  letGo: () => void
}

const held = new Map<string, Lock>()

/**
 * Keeps `name` for this window, until `letGo` was called as often. Resolves with false when another window has it.
 * Where a browser has no locks, everybody gets it.
 */
export async function hold(name: string): Promise<boolean> {
  const lock = held.get(name) ?? ask(name)
  lock.holders += 1
  const isOurs = await lock.isOurs
  if (!isOurs) letGo(name)
  return isOurs
}

export function letGo(name: string): void {
  const lock = held.get(name)
  if (!lock || --lock.holders) return
  held.delete(name)
  lock.letGo()
}

function ask(name: string): Lock {
  let letGo = (): void => {}
  const isDone = new Promise<void>((resolve) => (letGo = resolve))
  const lock = { holders: 0, isOurs: request(name, isDone), letGo }
  held.set(name, lock)
  return lock
}

/** Resolves once it is known whose the lock is; a lock of ours lasts until `isDone`. */
function request(name: string, isDone: Promise<void>): Promise<boolean> {
  const { locks } = navigator as { locks?: LockManager }
  if (!locks) return Promise.resolve(true) // as over plain HTTP

  const waiting = new AbortController()
  const timer = setTimeout(() => waiting.abort(), LETTING_GO_MS)
  return new Promise((resolve) => {
    const onHeld = (): Promise<void> => {
      clearTimeout(timer)
      resolve(true)
      return isDone
    }
    locks.request(name, { signal: waiting.signal }, onHeld).catch(() => resolve(!waiting.signal.aborted))
  })
}

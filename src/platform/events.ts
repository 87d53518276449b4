import { print } from './console'

type Listener = (payload?: any) => void

const listeners = new Map<string, Set<Listener>>()

/** Event bus: calls `listener` at each event `name`, until the returned function is called. */
export function on(name: string, listener: Listener): () => void {
  const known = listeners.get(name) ?? new Set()
  listeners.set(name, known.add(listener))
  return () => off(name, listener)
}

export function off(name: string, listener: Listener): void {
  listeners.get(name)?.delete(listener)
}

/** Calls the listeners synchronously, in the order of their registration. An error in one doesn't stop the others. */
export function emit(name: string, payload?: unknown): void {
  const current = listeners.get(name)
  for (const listener of [...(current ?? [])]) {
    if (!current?.has(listener)) continue // removed by an earlier listener
    try {
      listener(payload)
    } catch (error) {
      print('error', `[events] ${name}:`, error)
    }
  }
}

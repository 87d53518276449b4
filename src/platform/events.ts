import { print } from './console'

type Listener = (payload?: any) => void

const listeners = new Map<string, Set<Listener>>()

/** Calls `listener` at every event of that name, until the returned function is called. */
export function on(name: string, listener: Listener): () => void {
  const known = listeners.get(name) ?? new Set()
  listeners.set(name, known.add(listener))
  return () => off(name, listener)
}

export function off(name: string, listener: Listener): void {
  listeners.get(name)?.delete(listener)
}

/** Calls the listeners at once, in the order in which they came. One that throws stops no other. */
export function emit(name: string, payload?: unknown): void {
  const current = listeners.get(name)
  for (const listener of [...(current ?? [])]) {
    if (!current?.has(listener)) continue // removed by a listener before it
    try {
      listener(payload)
    } catch (error) {
      print('error', `[events] ${name}:`, error)
    }
  }
}

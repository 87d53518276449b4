import { chmodSync, closeSync, openSync } from 'node:fs'

const OWNER_ALONE = 0o600

/** Lets nobody but its owner read this file; a new one is made so. */
export function keepPrivate(path: string): void {
  closeSync(openSync(path, 'a', OWNER_ALONE))
  try {
    chmodSync(path, OWNER_ALONE)
  } catch {
    // It belongs to somebody else, who decides.
  }
}

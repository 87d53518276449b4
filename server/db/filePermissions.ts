import { chmodSync, closeSync, mkdirSync, openSync } from 'node:fs'

const OWNER_ALONE = 0o600
/** Without the right to enter it, nobody reads what lies in a folder. */
const FOLDER_OF_OWNER = 0o700

/** Lets nobody but its owner read this file; a new one is made so. */
export function restrictFile(path: string): void {
  closeSync(openSync(path, 'a', OWNER_ALONE))
  allowOnly(path, OWNER_ALONE)
}

/** The same for all that lies in a folder. */
export function restrictFolder(path: string): void {
  mkdirSync(path, { recursive: true, mode: FOLDER_OF_OWNER })
  allowOnly(path, FOLDER_OF_OWNER)
}

function allowOnly(path: string, rights: number): void {
  try {
    chmodSync(path, rights)
  } catch {
    // It belongs to somebody else, who decides.
  }
}

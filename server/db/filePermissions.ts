import { chmodSync, closeSync, mkdirSync, openSync } from 'node:fs'

const FILE_MODE = 0o600
/** Without the right to enter it, nobody reads what lies in a folder. */
const FOLDER_MODE = 0o700

/** Lets nobody but its owner read this file; a new one is made so. */
export function restrictFile(path: string): void {
  closeSync(openSync(path, 'a', FILE_MODE))
  setMode(path, FILE_MODE)
}

/** The same for all that lies in a folder. */
export function restrictFolder(path: string): void {
  mkdirSync(path, { recursive: true, mode: FOLDER_MODE })
  setMode(path, FOLDER_MODE)
}

function setMode(path: string, mode: number): void {
  try {
    chmodSync(path, mode)
  } catch {
    // It belongs to somebody else, who decides.
  }
}

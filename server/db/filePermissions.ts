import { chmodSync, closeSync, mkdirSync, openSync } from 'node:fs'

const FILE_MODE = 0o600
const FOLDER_MODE = 0o700

/** Makes a file private to its owner, and creates it if necessary. */
export function restrictFile(path: string): void {
  closeSync(openSync(path, 'a', FILE_MODE))
  setMode(path, FILE_MODE)
}

/** Makes a folder and its content private to its owner, and creates it if necessary. */
export function restrictFolder(path: string): void {
  mkdirSync(path, { recursive: true, mode: FOLDER_MODE })
  setMode(path, FOLDER_MODE)
}

function setMode(path: string, mode: number): void {
  try {
    chmodSync(path, mode)
  } catch {
    // The owner is another user, who decides on the permissions.
  }
}

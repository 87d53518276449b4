import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { restrictFile } from './filePermissions'

/** Open for as long as the process runs: the lock ends with it, also after a crash. */
let lock: Sqlite.Database | undefined

/**
 * Locks the data folder for this server. Returns false if another one is using it: the two would delete each other's
 * unfinished uploads, and phones would only learn of messages sent through their own server. Admin commands need no
 * lock.
 */
export function lockFolder(dataDir: string): boolean {
  const path = join(dataDir, 'server.lock')
  try {
    restrictFile(path)
    lock = new Sqlite(path, { timeout: 0 })
    lock.exec('BEGIN EXCLUSIVE') // a lock of the operating system; nothing is written
    return true
  } catch (error) {
    return (error as { code?: string }).code !== 'SQLITE_BUSY' // the database reports other errors better
  }
}

import { copyFileSync, existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { BACKUP_MARK, Database, UnreadableDatabase } from './database'

/** Path of the server's database. Throws if there is none: admin commands would otherwise create an empty one. */
export function findDatabase(dataDir: string): string {
  const path = join(dataDir, 'baizhou.sqlite')
  if (existsSync(path)) return path
  throw new UnreadableDatabase(
    `There is no database in "${dataDir}". Start the server once, or name its folder: DATA_DIR=… in the file .env.`,
  )
}

/**
 * Opens the database for an admin command. A backup stays as it is: the command reads a temporary copy, which may also
 * be migrated from an earlier version.
 */
export function openExistingDatabase(dataDir: string): Database {
  const path = findDatabase(dataDir)
  if (!isBackup(path)) return new Database(path, true)

  const folder = mkdtempSync(join(tmpdir(), 'backup-'))
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
  const copy = join(folder, 'baizhou.sqlite')
  copyFileSync(path, copy)
  return new Database(copy)
}

function isBackup(path: string): boolean {
  try {
    const file = new Sqlite(path, { readonly: true })
    try {
      return file.prepare('SELECT 1 FROM config WHERE key = ?').get(BACKUP_MARK) !== undefined
    } finally {
      file.close()
    }
  } catch {
    return false // `Database` explains what is wrong with the file
  }
}

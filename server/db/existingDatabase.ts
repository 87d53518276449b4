import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { Database, UnreadableDatabase } from './database'

/** Path of the server's database. Throws if there is none: admin commands would otherwise create an empty one. */
export function findDatabase(dataDir: string): string {
  const path = join(dataDir, 'baizhou.sqlite')
  if (existsSync(path)) return path
  throw new UnreadableDatabase(
    `There is no database in "${dataDir}". Start the server once, or name its folder: DATA_DIR=… in the file .env.`,
  )
}

export const openExistingDatabase = (dataDir: string): Database => new Database(findDatabase(dataDir), true)

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { Database, UnreadableDatabase } from './database'

/** The server's own, for commands beside it: in a wrong folder they would make a new one, and tell that nothing waits. */
export function openDatabase(dataDir: string): Database {
  const path = join(dataDir, 'baizhou.sqlite')
  if (!existsSync(path))
    throw new UnreadableDatabase(
      `There is no database in "${dataDir}". Start the server once, or name its folder: DATA_DIR=… in the file .env.`,
    )
  return new Database(path)
}

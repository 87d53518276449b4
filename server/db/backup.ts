import { existsSync, mkdirSync, mkdtempSync, renameSync, statfsSync, statSync } from 'node:fs'
import { copyFile, cp, readdir, rm } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import Sqlite from 'better-sqlite3'
import { fail } from '../http/reply'
import { settings } from '../settings'
import { linkedId } from './contentLinks'
import { isDiskFullError } from './database'
import { findDatabase } from './existingDatabase'
import { restrictFolder, restrictFile } from './filePermissions'

const MB = 1024 * 1024

/** Files to copy in addition to the database and the uploads. */
const OTHER_FILES = ['update-key.pem', 'updates', 'demo-password.txt']

/**
 * Online backup: copies the data folder while the server runs. The copy gets its final name once it is complete, so
 * an interrupted one is never taken for a backup.
 */
export async function backUp(dataDir: string, folder: string): Promise<void> {
  const target = resolve(folder)
  if (existsSync(target)) fail(409, `${folder} is there already: a backup needs a new folder.`)

  const db = new Sqlite(findDatabase(dataDir)) // without migrations, which only the server runs
  // Databases of earlier versions have indexes over this function, and a backup is made before an update.
  db.function('linked_id', { deterministic: true }, (text) => linkedId(text as string | null))
  mkdirSync(dirname(target), { recursive: true })
  requireFreeSpace(db, dataDir, dirname(target))
  const unfinished = mkdtempSync(`${target}.unfinished-`)
  try {
    await copyAll(db, dataDir, unfinished)
    renameSync(unfinished, target)
  } catch (error) {
    await rm(unfinished, { recursive: true, force: true })
    if (isDiskFullError(error)) fail(507, `The disk of ${folder} is full.`)
    throw error
  } finally {
    db.close()
  }
}

async function copyAll(db: Sqlite.Database, dataDir: string, target: string): Promise<void> {
  const [from, to] = [join(dataDir, 'files'), join(target, 'files')]
  restrictFolder(to)
  // Files first: a file deleted after the database was copied would otherwise be missing in the backup.
  await copyFiles(db, from, to)
  const path = join(target, 'baizhou.sqlite')
  restrictFile(path)
  db.prepare('VACUUM INTO ?').run(path)

  const copy = new Sqlite(path, { readonly: true })
  const storedKeys = await copyFiles(copy, from, to) // those uploaded meanwhile
  copy.close()
  for (const key of await readdir(to)) if (!storedKeys.has(key)) await rm(join(to, key))
  for (const name of OTHER_FILES.filter((name) => existsSync(join(dataDir, name))))
    await cp(join(dataDir, name), join(target, name), { recursive: true })
}

/** Copies the files that the database lists and `to` lacks. Returns the keys of all listed files. */
async function copyFiles(db: Sqlite.Database, from: string, to: string): Promise<Set<string>> {
  const keys = db.prepare('SELECT key FROM files').pluck().all() as string[]
  for (const key of keys)
    if (!existsSync(join(to, key)))
      await copyFile(join(from, key), join(to, key)).catch((error) => {
        if (error.code !== 'ENOENT') throw error // deleted meanwhile, or a demo picture that isn't drawn yet
      })
  return new Set(keys)
}

/** On the server's own disk, a backup leaves as much space free as uploads do. */
function requireFreeSpace(db: Sqlite.Database, dataDir: string, parent: string): void {
  const files = db.prepare('SELECT ifnull(sum(size), 0) FROM files').pluck().get() as number
  const needed = files + statSync(findDatabase(dataDir)).size
  const isSameDisk = statSync(parent).dev === statSync(dataDir).dev
  const { bavail, bsize } = statfsSync(parent)
  const free = bavail * bsize - (isSameDisk ? settings.spareDiskMb * MB : 0)
  if (free < needed)
    fail(
      507,
      `A backup needs ${Math.ceil(needed / MB)} MB, and ${parent} has ${Math.max(0, Math.floor(free / MB))} to spare.`,
    )
}

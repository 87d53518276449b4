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

/** What lies in the data folder beside database and files. */
const OTHER_FILES = ['update-key.pem', 'updates', 'demo-password.txt']

/**
 * Copies a data folder while its server goes on. The copy gets its name when it is whole, so that one that was cut off is
 * taken for no backup.
 */
export async function backUp(dataDir: string, folder: string): Promise<void> {
  const target = resolve(folder)
  if (existsSync(target)) fail(409, `${folder} is there already: a backup needs a new folder.`)

  const db = new Sqlite(findDatabase(dataDir)) // as it is: the server alone brings it to a new version
  // Earlier versions have indexes over it, and whoever updates makes a backup first.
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
  // First the files: what somebody deletes a moment later still stands in the database that is copied then.
  await copyFiles(db, from, to)
  const path = join(target, 'baizhou.sqlite')
  restrictFile(path)
  db.prepare('VACUUM INTO ?').run(path)

  const copy = new Sqlite(path, { readonly: true })
  const storedKeys = await copyFiles(copy, from, to) // and what has come meanwhile
  copy.close()
  for (const key of await readdir(to)) if (!storedKeys.has(key)) await rm(join(to, key))
  for (const name of OTHER_FILES.filter((name) => existsSync(join(dataDir, name))))
    await cp(join(dataDir, name), join(target, name), { recursive: true })
}

/** Those that the database names and that are not there yet; gives the names of all. */
async function copyFiles(db: Sqlite.Database, from: string, to: string): Promise<Set<string>> {
  const keys = db.prepare('SELECT key FROM files').pluck().all() as string[]
  for (const key of keys)
    if (!existsSync(join(to, key)))
      await copyFile(join(from, key), join(to, key)).catch((error) => {
        if (error.code !== 'ENOENT') throw error // deleted meanwhile, or a demo picture that nobody has seen yet
      })
  return new Set(keys)
}

/** On the server's own disk a backup leaves as much free as uploads do. */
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

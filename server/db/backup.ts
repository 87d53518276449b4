import { existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, statfsSync, statSync } from 'node:fs'
import { copyFile, cp, link, readdir, rm, stat, utimes } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import Sqlite from 'better-sqlite3'
import { fail } from '../http/reply'
import { settings } from '../settings'
import { linkedId } from './contentLinks'
import { BACKUP_MARK, isDiskFullError } from './database'
import { findDatabase } from './existingDatabase'
import { restrictFolder, restrictFile } from './filePermissions'

const MB = 1024 * 1024

/** Files to copy in addition to the database and the uploads. */
const OTHER_FILES = ['update-key.pem', 'updates', 'demo-password.txt']

/**
 * Online backup: copies the data folder while the server runs. The copy gets its final name once it is complete, so
 * an interrupted one is never taken for a backup. Uploads that the latest backup beside it contains become hard links to
 * its files, so they need no more space.
 */
export async function backUp(dataDir: string, folder: string): Promise<void> {
  const target = resolve(folder)
  if (existsSync(target)) fail(409, `${folder} is there already: a backup needs a new folder.`)

  const db = new Sqlite(findDatabase(dataDir)) // without migrations, which only the server runs
  // Databases of earlier versions have indexes over this function, and a backup is made before an update.
  db.function('linked_id', { deterministic: true }, (text) => linkedId(text as string | null))
  mkdirSync(dirname(target), { recursive: true })
  const earlierFiles = latestBackupFiles(dirname(target))
  requireFreeSpace(db, dataDir, dirname(target), earlierFiles)
  const unfinished = mkdtempSync(`${target}.unfinished-`)
  try {
    await copyAll(db, dataDir, unfinished, earlierFiles)
    renameSync(unfinished, target)
  } catch (error) {
    await rm(unfinished, { recursive: true, force: true })
    if (isDiskFullError(error)) fail(507, `The disk of ${folder} is full.`)
    throw error
  } finally {
    db.close()
  }
}

/** Uploads in the latest complete backup in this folder, or undefined. */
function latestBackupFiles(parent: string): string | undefined {
  const backups = readdirSync(parent)
    .filter((name) => !name.includes('.unfinished-') && existsSync(join(parent, name, 'baizhou.sqlite')))
    .map((name) => join(parent, name))
  const [latest] = backups.sort((one, other) => statSync(other).mtimeMs - statSync(one).mtimeMs)
  return latest && join(latest, 'files')
}

async function copyAll(
  db: Sqlite.Database,
  dataDir: string,
  target: string,
  earlierFiles?: string,
): Promise<void> {
  const [from, to] = [join(dataDir, 'files'), join(target, 'files')]
  restrictFolder(to)
  // Files first: a file deleted after the database was copied would otherwise be missing in the backup.
  await copyFiles(db, from, to, earlierFiles)
  const path = join(target, 'baizhou.sqlite')
  restrictFile(path)
  db.prepare('VACUUM INTO ?').run(path)

  const copy = new Sqlite(path)
  copy.prepare('INSERT OR REPLACE INTO config VALUES(?, 1)').run(BACKUP_MARK)
  const storedKeys = await copyFiles(copy, from, to, earlierFiles) // those uploaded meanwhile
  copy.close()
  for (const key of await readdir(to)) if (!storedKeys.has(key)) await rm(join(to, key))
  for (const name of OTHER_FILES.filter((name) => existsSync(join(dataDir, name))))
    await cp(join(dataDir, name), join(target, name), { recursive: true })
}

/** Copies or links the files that the database lists and `to` lacks. Returns the keys of all listed files. */
async function copyFiles(
  db: Sqlite.Database,
  from: string,
  to: string,
  earlierFiles = '',
): Promise<Set<string>> {
  const keys = db.prepare('SELECT key FROM files').pluck().all() as string[]
  for (const key of keys)
    if (!existsSync(join(to, key)))
      await copyOrLink(join(from, key), join(to, key), join(earlierFiles, key)).catch((error) => {
        if (error.code !== 'ENOENT') throw error // deleted meanwhile, or a demo picture that isn't drawn yet
      })
  return new Set(keys)
}

async function copyOrLink(from: string, to: string, earlierCopy: string): Promise<void> {
  if (isUnchanged(from, earlierCopy))
    try {
      return await link(earlierCopy, to)
    } catch {
      // This file system has no hard links.
    }
  await copyFile(from, to)
  const { atime, mtime } = await stat(from)
  await utimes(to, atime, mtime) // the next backup compares them
}

function isUnchanged(file: string, earlierCopy: string): boolean {
  const [now, before] = [file, earlierCopy].map((path) => statSync(path, { throwIfNoEntry: false }))
  return Boolean(now && now.size === before?.size && now.mtime.getTime() === before.mtime.getTime())
}

/** On the server's own disk, a backup leaves twice the space below which uploads are refused. */
function requireFreeSpace(db: Sqlite.Database, dataDir: string, parent: string, earlierFiles = ''): void {
  const files = db.prepare('SELECT key, size FROM files').all() as { key: string; size: number }[]
  const copied = files.filter(({ key }) => !isUnchanged(join(dataDir, 'files', key), join(earlierFiles, key)))
  const needed = copied.reduce((sum, { size }) => sum + size, statSync(findDatabase(dataDir)).size)
  const isSameDisk = statSync(parent).dev === statSync(dataDir).dev
  const { bavail, bsize } = statfsSync(parent)
  const free = bavail * bsize - (isSameDisk ? 2 * settings.spareDiskMb * MB : 0)
  if (free < needed)
    fail(
      507,
      `A backup needs ${Math.ceil(needed / MB)} MB, and ${parent} has ${Math.max(0, Math.floor(free / MB))} to spare.`,
    )
}

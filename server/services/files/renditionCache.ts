import { statSync } from 'node:fs'
import { readdir, rm, stat, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { settings } from '../../settings'

// LRU cache of resized copies: all of them together have `pictureCacheMb`, and the least recently used go first. The
// time of the last use is the file's access time.

const MB = 1024 * 1024

/** Shares of the cache size: how much may be added before its size is checked, and how full it is afterwards. */
const CHECK_AFTER = 0.05
const KEPT = 0.9

const folderOf = ({ filesDir }: Context): string => join(filesDir, 'smaller')

/** Folder of an image's resized copies. */
export const renditionsFolder = (context: Context, key: string): string => join(folderOf(context), key)

/** Whether the copy exists. Some file systems don't record when a file is read, so that is done here, once a day. */
export function findCached(path: string): boolean {
  const stats = statSync(path, { throwIfNoEntry: false })
  if (stats && stats.atimeMs < Date.now() - DAY_MS) utimes(path, new Date(), stats.mtime).catch(() => {}) // deleted meanwhile
  return stats !== undefined
}

/** Bytes added since the last check. */
let addedBytes = 0

/** Counts a new copy. */
export function addToCache(context: Context, path: string): void {
  addedBytes += statSync(path, { throwIfNoEntry: false })?.size ?? 0
  if (addedBytes > settings.pictureCacheMb * MB * CHECK_AFTER)
    limitCache(context).catch((error) => console.error('Smaller copies could not be deleted:', error))
}

/** Deletes the least recently used copies if all together are too large. */
export async function limitCache(context: Context): Promise<void> {
  addedBytes = 0
  const copies = await listCopies(folderOf(context))
  const limit = settings.pictureCacheMb * MB
  let total = copies.reduce((sum, { size }) => sum + size, 0)
  if (total <= limit) return

  for (const { path, size } of copies.sort((one, other) => one.usedAt - other.usedAt)) {
    if (total <= limit * KEPT) return
    await rm(path, { force: true })
    total -= size
  }
}

async function listCopies(folder: string): Promise<{ path: string; size: number; usedAt: number }[]> {
  const copies: Awaited<ReturnType<typeof listCopies>> = []
  for (const key of await readdir(folder).catch(() => [])) {
    for (const name of await readdir(join(folder, key)).catch(() => [])) {
      const path = join(folder, key, name)
      const stats = await stat(path).catch(() => undefined)
      if (stats) copies.push({ path, size: stats.size, usedAt: stats.atimeMs })
    }
    await setImmediate() // requests go first
  }
  return copies
}

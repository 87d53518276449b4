import * as db from '../indexedDb'

export type MediaType = 'image' | 'video'

export interface Entry {
  handle: FileSystemFileHandle
  /** Path within the photo folder. */
  path: string
  /** Name of the folder that contains it. */
  album: string
  type: MediaType
  /** Last change, in epoch ms. */
  modified: number
}

const TIMES_KEY = 'photoTimes'
const BATCH_SIZE = 50

/** Formats that browsers display and the app can send. */
const FILE_NAMES: Record<MediaType, RegExp> = {
  image: /\.(jpe?g|png|webp|gif)$/i,
  video: /\.(mp4|mov)$/i,
}

/**
 * All photos and videos in `folder`, newest first. Reading thousands of file times is slow, so known ones are
 * cached.
 */
export async function readEntries(folder: FileSystemDirectoryHandle): Promise<Entry[]> {
  const knownTimes = (await db.get<Map<string, number>>(TIMES_KEY).catch(() => undefined)) ?? new Map()
  const entries = await entriesBelow(folder)
  for (const entry of entries) entry.modified = knownTimes.get(entry.path) ?? 0

  const newEntries = entries.filter(({ modified }) => !modified)
  for (let start = 0; start < newEntries.length; start += BATCH_SIZE)
    await Promise.all(newEntries.slice(start, start + BATCH_SIZE).map(readTime))

  if (newEntries.length || entries.length !== knownTimes.size)
    void db.set(TIMES_KEY, new Map(entries.map(({ path, modified }) => [path, modified]))).catch(() => {})
  return entries.filter(({ modified }) => modified).sort((a, b) => b.modified - a.modified)
}

async function entriesBelow(folder: FileSystemDirectoryHandle, parentPath = ''): Promise<Entry[]> {
  const entries: Entry[] = []
  for await (const handle of folder.values()) {
    if (handle.name.startsWith('.')) continue // thumbnails and trash of other apps

    const path = `${parentPath}/${handle.name}`
    const type = (['image', 'video'] as const).find((kind) => FILE_NAMES[kind].test(handle.name))
    if (handle.kind === 'directory') entries.push(...(await entriesBelow(handle, path)))
    else if (type) entries.push({ handle, path, album: folder.name, type, modified: 0 })
  }
  return entries
}

/** Leaves 0 for a file that was deleted meanwhile. */
async function readTime(entry: Entry): Promise<void> {
  const file = await entry.handle.getFile().catch(() => null)
  entry.modified = file?.lastModified ?? 0
}

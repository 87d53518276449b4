import * as db from '../indexedDb'

export type MediaType = 'image' | 'video'

export interface Entry {
  handle: FileSystemFileHandle
  /** Its way from the photo folder. */
  path: string
  /** The name of the folder that it lies in. */
  album: string
  type: MediaType
  /** When it last changed, in epoch ms. */
  modified: number
}

const KEY = 'photoTimes'
const AT_ONCE = 50

/** What browsers show, and what this app sends. */
const TYPES: Record<MediaType, RegExp> = {
  image: /\.(jpe?g|png|webp|gif)$/i,
  video: /\.(mp4|m4v|mov|webm|3gp)$/i,
}

/**
 * Every photo and video below `folder`, newest first. The system tells a file's time only one by one, so
 * those of known files are remembered: a new photo shows at once also among ten thousand.
 */
export async function readEntries(folder: FileSystemDirectoryHandle): Promise<Entry[]> {
  const known = (await db.get<Map<string, number>>(KEY).catch(() => undefined)) ?? new Map()
  const entries = await entriesBelow(folder)
  for (const entry of entries) entry.modified = known.get(entry.path) ?? 0

  const unknown = entries.filter(({ modified }) => !modified)
  for (let start = 0; start < unknown.length; start += AT_ONCE)
    await Promise.all(unknown.slice(start, start + AT_ONCE).map(readTime))

  if (unknown.length || entries.length !== known.size)
    void db.set(KEY, new Map(entries.map(({ path, modified }) => [path, modified]))).catch(() => {})
  return entries.filter(({ modified }) => modified).sort((a, b) => b.modified - a.modified)
}

async function entriesBelow(folder: FileSystemDirectoryHandle, way = ''): Promise<Entry[]> {
  const entries: Entry[] = []
  for await (const handle of folder.values()) {
    if (handle.name.startsWith('.')) continue // thumbnails and bins of other apps

    const path = `${way}/${handle.name}`
    const type = (['image', 'video'] as const).find((kind) => TYPES[kind].test(handle.name))
    if (handle.kind === 'directory') entries.push(...(await entriesBelow(handle, path)))
    else if (type) entries.push({ handle, path, album: folder.name, type, modified: 0 })
  }
  return entries
}

/** A file that vanishes meanwhile keeps the time 0. */
async function readTime(entry: Entry): Promise<void> {
  const file = await entry.handle.getFile().catch(() => null)
  entry.modified = file?.lastModified ?? 0
}

import { PlatformError } from '../errors'
import { savePhoto, saveVideo, type Picked, type PickedVideo } from '../media/choose'
import { imageThumbnail } from '../media/images'
import { videoThumbnail } from '../media/video'
import * as db from '../indexedDb'
import { textHash } from '../textHash'
import { type Entry, type MediaType, readEntries } from './entries'
import { createFolderAccess, isSupported } from './folder'

export type { MediaType }

export interface MediaRow {
  /** Changes when the file does. */
  id: string
  type: MediaType
  /** In bytes. */
  size: number
  /** In seconds; 0 for photos, and for videos until their thumbnail is made. */
  duration: number
}

export interface DeviceAlbum {
  name: string
  count: number
  newest: MediaRow | null
}

const DURATIONS_KEY = 'videoDurations'
const THUMBNAIL_QUALITY = 80

const folder = createFolderAccess('photoFolder', 'pictures')

/** Newest first, as of the last `refresh`. */
let entries: Entry[] = []
let reading: Promise<void> | undefined
let durations = new Map<string, number>()
/** The files of all rows returned so far, by id. */
const listedFiles = new Map<string, { file: File; type: MediaType }>()

/** Reads the folder again. Rejects if it is gone or can't be read. */
function refresh(): Promise<void> {
  reading ??= read().finally(() => (reading = undefined))
  return reading
}

async function read(): Promise<void> {
  if (!folder.current) throw new PlatformError('gallery', 'auth deny')
  try {
    durations = (await db.get<typeof durations>(DURATIONS_KEY).catch(() => undefined)) ?? durations
    entries = await readEntries(folder.current)
  } catch {
    entries = []
    await folder.forget()
    throw new PlatformError('gallery', 'folder not found')
  }
}

/** A page of photos or videos, newest first, of one album or of all, with their total number. */
async function rows(o: {
  type: MediaType
  album?: string | null
  from: number
  count: number
}): Promise<{ rows: MediaRow[]; total: number }> {
  const all = entries.filter(({ type, album }) => type === o.type && album === (o.album ?? album))
  const shown = await Promise.all(all.slice(o.from, o.from + o.count).map(describe))
  return { rows: shown.filter((row) => row !== null), total: all.length }
}

/** The album with the newest file comes first. */
async function albums(type: MediaType): Promise<DeviceAlbum[]> {
  const found = new Map<string, { newest: Entry; count: number }>()
  for (const entry of entries) {
    if (entry.type !== type) continue
    const album = found.get(entry.album) ?? { newest: entry, count: 0 }
    album.count += 1
    found.set(entry.album, album)
  }
  return Promise.all(
    [...found].map(async ([name, { newest, count }]) => ({ name, count, newest: await describe(newest) })),
  )
}

/** Null for a deleted file. */
async function describe(entry: Entry): Promise<MediaRow | null> {
  const { handle, path, type } = entry
  const file = await handle.getFile().catch(() => null)
  if (!file) {
    entries = entries.filter((other) => other !== entry)
    return null
  }
  const id = file.lastModified.toString(36) + textHash(path)
  listedFiles.set(id, { file, type })
  return { id, type, size: file.size, duration: durations.get(id) ?? 0 }
}

/** A small JPEG of a photo, or of the start of a video, with its duration. */
async function thumbnail(id: string, side: number): Promise<{ picture: Blob; duration: number }> {
  const { file, type } = listedFile(id)
  if (type === 'image') return { picture: await imageThumbnail(file, side, THUMBNAIL_QUALITY), duration: 0 }

  const found = await videoThumbnail(file, side, THUMBNAIL_QUALITY)
  durations.set(id, found.duration)
  void db.set(DURATIONS_KEY, durations).catch(() => {}) // the device is full: read again after the next start
  return found
}

/** Copies a file into the app, with the same result as the system's file chooser. */
function importFile(id: string): Promise<Picked | PickedVideo> {
  const { file, type } = listedFile(id)
  return type === 'image' ? savePhoto(file) : saveVideo(file)
}

function listedFile(id: string): { file: File; type: MediaType } {
  const found = listedFiles.get(id)
  if (!found) throw new PlatformError('gallery', 'no such file')
  return found
}

/**
 * The phone's photos and videos, from a folder that the user grants access to; null unless an Android browser
 * supports this. Import it lazily, with the screen that shows them.
 */
export const gallery = isSupported
  ? { openFolder: folder.open, chooseFolder: folder.choose, refresh, rows, albums, thumbnail, importFile }
  : null

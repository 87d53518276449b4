import { DAY_MS, MINUTE_MS } from '#shared/durations'
import { PlatformError } from './errors'
import { sendXhr } from './xhr'
import { chooseFiles } from './fileChooser'
import * as locks from './locks'
import * as storage from './storage'
import * as documents from './serviceWorker/documents'

const UPDATE_FOLDER = '_doc/update/'

/** Paths of temporary files, with their creation time: photos to upload, crops, update packages. */
const TEMPORARY_PATH = /^_doc\/(tmp\/|update\/|upload\/|upload_|crop_|cover_).*?(\d{13})/

/** Start of the paths of downloads. Only the window that loads them uses them. */
const DOWNLOAD_PATH = '_doc/tmp/download-'
/** Held by each window with downloads until it closes. */
const DOWNLOADS_LOCK = 'downloads'

const MARK_PREFIX = 'file:'

/**
 * Each file in the document folder has a marker in storage, so that `exists` can answer synchronously.
 * Listing the folder takes longer than drawing the first page. The marker is 0 while the file is being written, then 1.
 */
const markKey = (path: string): string => MARK_PREFIX + path

const isMarked = (path: string): boolean => storage.get(markKey(path)) !== null

/** Files without a lasting path, by their `blob:` URL. They last until the app ends. */
const memoryFiles = new Map<string, File>()

/**
 * Saves `data` as a file and returns its path: "_doc/…", or a `blob:` URL without a service worker or free space.
 * A `name` that starts with "_doc/" is the path; any other creates a temporary file.
 */
export async function save(data: Blob, name = data instanceof File ? data.name : ''): Promise<string> {
  if (!hasFolder()) return saveInMemory(data, name)

  const path = documents.isDocument(name) ? documents.documentPath(name) : temporaryPath(name)
  try {
    await write(path, data, baseName(name))
    return path
  } catch {
    return saveInMemory(data, name) // the device is full
  }
}

/** Saves a download while it arrives, since it may be larger than the memory. Requires `hasFolder()`. */
export async function saveStream(data: documents.Incoming, name: string): Promise<string> {
  void locks.acquire(DOWNLOADS_LOCK)
  const path = temporaryPath(name, DOWNLOAD_PATH)
  await write(path, data, name)
  return path
}

async function write(path: string, data: Blob | documents.Incoming, name: string): Promise<void> {
  storage.set(markKey(path), 0)
  try {
    await documents.write(path, data, name)
  } catch (error) {
    storage.remove(markKey(path))
    throw error
  }
  if (isMarked(path)) storage.set(markKey(path), 1) // not if a logout has removed the marker meanwhile
}

/** Whether files get lasting paths "_doc/…", which the service worker serves to this page. */
export function hasFolder(): boolean {
  return Boolean(navigator.serviceWorker?.controller)
}

const baseName = (path: string): string => path.split('/').pop()!

function saveInMemory(data: Blob, name: string): string {
  const path = URL.createObjectURL(data)
  memoryFiles.set(path, new File([data], baseName(name), { type: data.type }))
  return path
}

function temporaryPath(name: string, start = '_doc/tmp/'): string {
  const [extension = ''] = /\.\w+$/.exec(name) ?? []
  return `${start}${Date.now()}-${Math.random().toString(36).slice(2, 8)}${extension.toLowerCase()}`
}

export async function info(path: string): Promise<{ name: string; size: number; type: string }> {
  const { name, size, type } = await open('fileInfo', path)
  return { name, size, type }
}

export function read(path: string): Promise<Blob> {
  return open('readFile', path)
}

async function open(operation: string, path: string): Promise<File> {
  const file =
    memoryFiles.get(path) ??
    (documents.isDocument(path) ? await documents.read(path).catch(() => null) : null)
  if (!file) throw new PlatformError(operation, 'no such file')
  return file
}

/** A missing file is no error. */
export async function remove(path: string): Promise<void> {
  if (memoryFiles.delete(path)) URL.revokeObjectURL(path)
  if (!documents.isDocument(path)) return

  storage.remove(markKey(path))
  await documents.remove(path)
}

export function exists(path: string): boolean {
  return memoryFiles.has(path) || Boolean(storage.get(markKey(path)))
}

const markedFiles = (): string[] =>
  storage
    .keys()
    .filter((key) => key.startsWith(MARK_PREFIX))
    .map((key) => key.slice(MARK_PREFIX.length))

/**
 * Removes the markers of files that the browser has evicted to free space. Files that another window is still writing
 * keep theirs.
 */
export async function removeStaleMarkers(): Promise<void> {
  const marked = markedFiles().filter(exists) // read first, so that files created meanwhile keep their markers
  if (!marked.length) return

  const present = new Set(await documents.paths())
  for (const path of marked) if (!present.has(path)) storage.remove(markKey(path))
}

/** Removes the temporary files at logout, except recent update packages and files whose path occurs in `references`. */
export async function removeTemporary(references: string): Promise<void> {
  const isUnused = (path: string) =>
    TEMPORARY_PATH.test(path) && !path.startsWith(UPDATE_FOLDER) && !references.includes(path)
  unmark(isUnused)
  await removeOldTemporary(references)
}

/** Removes all files of a folder. If the app ends before that is done, the next start continues. */
export async function removeFolder(folder: string): Promise<void> {
  unmark((path) => path.startsWith(folder))
  await removeUnmarked()
}

/** Removes temporary files older than a day, except those whose path occurs in `references`. */
export async function removeOldTemporary(references: string): Promise<void> {
  unmark(isLeftover(Date.now() - DAY_MS, references))
  await removeUnmarked()
}

const isLeftover = (before: number, references: string) => (path: string) =>
  Number(TEMPORARY_PATH.exec(path)?.[2]) < before && !references.includes(path)

/** Temporary files created before this time (epoch ms), except those whose path occurs in `references`. */
export const leftovers = (before: number, references: string): string[] =>
  markedFiles().filter(isLeftover(before, references))

/** Removes downloads of earlier runs, such as preloaded videos, which stay if the system ends the app. */
export async function removeOldDownloads(): Promise<void> {
  await locks.acquire(DOWNLOADS_LOCK)
  const old = leftovers(performance.timeOrigin, '').filter((path) => path.startsWith(DOWNLOAD_PATH))
  await Promise.all(old.map(remove))
  locks.release(DOWNLOADS_LOCK)
}

/** Garbage collection: removes files without a marker. The marker is written before its file, and removed first. */
async function removeUnmarked(): Promise<void> {
  const all = await documents.paths().catch(() => []) // a browser without a document folder
  await Promise.all(all.filter((path) => !isMarked(path)).map(documents.remove))
}

function unmark(isObsolete: (path: string) => boolean): void {
  for (const path of markedFiles().filter(isObsolete)) storage.remove(markKey(path))
}

/** Null if the user cancels. Extensions may have a leading dot. */
export async function pickDocument(
  extensions: string[],
): Promise<{ path: string; name: string; size: number } | null> {
  const accept = extensions.map((extension) => extension.replace(/^\.?/, '.')).join()
  const [file] = await chooseFiles({ accept })
  return file ? { path: await save(file), name: file.name, size: file.size } : null
}

export async function saveToDownloads(path: string, name: string): Promise<void> {
  const objectUrl = URL.createObjectURL(await open('saveToDownloads', path))
  const link = document.createElement('a')
  link.href = objectUrl
  link.download = name.replace(/[\\/:*?"<>|]/g, '_') || `file_${Date.now()}`
  link.click()
  setTimeout(() => URL.revokeObjectURL(objectUrl), MINUTE_MS) // browsers start reading some time after the click
}

/** Downloads `url` to "_doc/" + `name`; resolves with that path. */
export async function downloadTo(
  name: string,
  url: string,
  o: { timeout?: number; retries?: number } = {},
): Promise<string> {
  if (!hasFolder()) throw new PlatformError('downloadTo', 'not supported')

  try {
    const { status, body } = await sendXhr<Blob>('downloadTo', {
      url,
      timeout: o.timeout,
      replyType: 'blob',
    })
    if (status !== 200) throw new PlatformError('downloadTo', `status ${status}`)

    const path = documents.documentPath(name)
    await write(path, body, baseName(path))
    return path
  } catch (error) {
    if (o.retries) return downloadTo(name, url, { ...o, retries: o.retries - 1 })
    throw error instanceof PlatformError ? error : new PlatformError('downloadTo', 'no room')
  }
}

import { PlatformError } from '../errors'
import * as files from '../files'
import { createFolderAccess, isSupported } from './folder'

export interface DocumentRow {
  /** Path within the folder. */
  id: string
  name: string
  /** In bytes. */
  size: number
  /** Last change, in epoch ms. */
  modified: number
}

const BATCH_SIZE = 50

const folder = createFolderAccess('documentFolder', 'documents')

/** The files of the last listing, by id. */
let listedFiles = new Map<string, File>()

/** All files with one of these extensions, newest first. Rejects if the folder is gone or can't be read. */
async function list(extensions: string[]): Promise<DocumentRow[]> {
  const files = new Map<string, File>()
  try {
    const handles = [...(await handlesBelow(folder.current!, extensions))]
    for (let start = 0; start < handles.length; start += BATCH_SIZE)
      await Promise.all(
        handles.slice(start, start + BATCH_SIZE).map(async ([path, handle]) => {
          const file = await handle.getFile().catch(() => null) // it may be deleted meanwhile
          if (file) files.set(path, file)
        }),
      )
  } catch {
    await folder.forget()
    throw new PlatformError('documents', 'folder not found')
  }
  listedFiles = files
  return [...files]
    .map(([id, { name, size, lastModified }]) => ({ id, name, size, modified: lastModified }))
    .sort((a, b) => b.modified - a.modified)
}

async function handlesBelow(
  parent: FileSystemDirectoryHandle,
  extensions: string[],
  parentPath = '',
): Promise<Map<string, FileSystemFileHandle>> {
  const handles = new Map<string, FileSystemFileHandle>()
  for await (const handle of parent.values()) {
    if (handle.name.startsWith('.')) continue // hidden files of other apps

    const path = `${parentPath}/${handle.name}`
    if (handle.kind === 'directory')
      for (const entry of await handlesBelow(handle, extensions, path)) handles.set(...entry)
    else if (extensions.includes(handle.name.split('.').pop()!.toLowerCase())) handles.set(path, handle)
  }
  return handles
}

/** Copies a document into the app, and returns its path. */
async function importFile(id: string): Promise<string> {
  const file = listedFiles.get(id)
  if (!file) throw new PlatformError('documents', 'no such file')
  return files.save(file)
}

/** The phone's documents, from a folder that the user grants access to; null if the browser doesn't support this. */
export const documents = isSupported
  ? { openFolder: folder.open, chooseFolder: folder.choose, list, importFile }
  : null

// The document folder: files with lasting paths "_doc/…" in Cache Storage. The app writes them, and the service
// worker serves them to images and players.
import { addressOf, pathOf } from './address'

const FOLDER = '_doc/'
const CACHE = 'documents'

export const isDocument = (path: string): boolean => path.startsWith(FOLDER)

/** Sanitizes a file name: the path can't leave the document folder, and is safe in attributes and styles. */
export function documentPath(name: string): string {
  const steps = name
    .replace(FOLDER, '')
    .split('/')
    .map((step) => step.replace(/[^\p{L}\p{N}._-]/gu, '_'))
    .filter((step) => step && !/^\.+$/.test(step))
  return FOLDER + steps.join('/')
}

/** Files may be HTML or SVG from other people. Opened as a page, they can't run scripts with the app's origin. */
const SAFE_HEADERS = {
  'accept-ranges': 'bytes',
  'content-security-policy': "script-src 'none'",
  'x-content-type-options': 'nosniff',
}

/** A download in progress. Its size may be unknown. */
export interface Incoming {
  stream: ReadableStream<Uint8Array>
  type: string
  size?: number
}

export async function write(path: string, data: Blob | Incoming, name: string): Promise<void> {
  const headers = {
    ...SAFE_HEADERS,
    'content-type': data.type || 'application/octet-stream',
    'content-disposition': `inline; filename*=UTF-8''${encodeURIComponent(name)}`,
    ...(data.size !== undefined && { 'content-length': String(data.size) }),
  }
  const body = data instanceof Blob ? data : data.stream
  await (await caches.open(CACHE)).put(addressOf(path), new Response(body, { headers }))
}

export async function find(path: string): Promise<Response | undefined> {
  return (await caches.open(CACHE)).match(addressOf(path))
}

export async function read(path: string): Promise<File | null> {
  const found = await find(path)
  if (!found) return null

  const data = await found.blob()
  const [, name = ''] = /filename\*=UTF-8''(.*)/.exec(found.headers.get('content-disposition')!) ?? []
  return new File([data], decodeURIComponent(name), { type: data.type })
}

export async function remove(path: string): Promise<void> {
  await (await caches.open(CACHE)).delete(addressOf(path))
}

export async function paths(): Promise<string[]> {
  const kept = await (await caches.open(CACHE)).keys()
  return kept.map(({ url }) => pathOf(url))
}

import { addressOf } from './address'
import { cacheName, type FileHashes, fileOf, hashOf, type Release, writeState } from './releases'

/** The build that this worker belongs to, inserted by the bundler. */
declare const BUILD: { id: string; versionCode: number; files: FileHashes }

const { id, versionCode, files } = BUILD

export const currentBuild: Release = { cache: cacheName(versionCode, id), versionCode }

export const isBuiltFile = (path: string): boolean => path in files

const MAX_CONCURRENT = 3 // leaves connections for the open page

/** Precaches the build's missing files. "index.html" comes last, and marks the build as complete. */
export async function precacheBuild(): Promise<void> {
  if (await fileOf(currentBuild.cache, 'index.html')) return

  await writeState('loading', currentBuild.cache)
  const cache = await caches.open(currentBuild.cache)
  const present = new Set((await cache.keys()).map(({ url }) => url))
  const missing = Object.keys(files).filter((path) => path !== 'index.html' && !present.has(addressOf(path)))

  async function loadNext(): Promise<void> {
    const path = missing.pop()
    if (!path) return

    await cache.put(addressOf(path), (await unchanged(path)) ?? (await load(path)))
    return loadNext()
  }
  await Promise.all(Array.from({ length: MAX_CONCURRENT }, loadNext))
  await cache.put(addressOf('index.html'), await load('index.html'))
}

/** Reuses the file of an earlier release if its hash is the same. */
async function unchanged(path: string): Promise<Response | undefined> {
  const file = await caches.match(addressOf(path))
  const isSame = file && (await hashOf(await file.clone().arrayBuffer())) === files[path]
  return isSame ? file : undefined
}

/** The browser checks the hash, so that files of a newer build on the server can't mix in. */
async function load(path: string): Promise<Response> {
  const address = addressOf(path === 'index.html' ? '' : path)
  const file = await fetch(address, { cache: 'no-cache', integrity: `sha256-${files[path]}` })
  if (!file.ok) throw new Error(`${path}: status ${file.status}`)
  return file
}

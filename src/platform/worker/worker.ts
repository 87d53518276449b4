/// <reference lib="webworker" />
// The app worker: opens the app from the device, without a network too, and serves the document folder.
import { addressOf, pathOf } from './address'
import * as documents from './documents'
import { answerRange } from './ranges'
import {
  alone,
  cacheName,
  type FileHashes,
  type Installed,
  isReleaseCache,
  readNote,
  type Release,
  writeNote,
} from './releases'

declare const self: ServiceWorkerGlobalScope

/** The build that the server offers with this worker, written in wherever the name stands. */
declare const BUILD: { id: string; versionCode: number; files: FileHashes }

const build = BUILD

const LOADS_AT_ONCE = 3 // the open page's own requests come first

const built: Release = { cache: cacheName(build.versionCode, build.id), versionCode: build.versionCode }

self.addEventListener('install', (event) => {
  // Taking over at once is safe: open pages go on with the files of their own version.
  event.waitUntil(alone(loadBuild).then(() => self.skipWaiting()))
})

self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()))

/** A page says that the app has opened. */
self.addEventListener('message', (event) => event.waitUntil(settle((event.source as Client).id)))

self.addEventListener('fetch', (event) => {
  const { request } = event
  if (request.method !== 'GET' || !request.url.startsWith(addressOf(''))) return

  const path = pathOf(request.url)
  if (documents.isDocument(path)) event.respondWith(serveDocument(request, path))
  else if (request.mode === 'navigate') {
    if (path === '' || path === 'index.html') event.respondWith(openApp(event))
  } else if (path in build.files || /^(assets|static)\//.test(path)) event.respondWith(serveFile(event, path))
})

async function serveDocument(request: Request, path: string): Promise<Response> {
  const found = await documents.find(path)
  return found ? answerRange(request, found) : new Response(null, { status: 404 })
}

/** Each page keeps the version that it began with: page id → cache. A note, since workers are stopped at any time. */
let pages: Promise<Record<string, string>> | undefined

const openPages = () => (pages ??= readNote<Record<string, string>>('pages').then((note) => note ?? {}))

async function openApp({ request, resultingClientId }: FetchEvent): Promise<Response> {
  const { cache } = await releaseToOpen()
  const all = await openPages()
  all[resultingClientId] = cache
  await writeNote('pages', all)
  return (await fileOf(cache, 'index.html')) ?? fetch(request)
}

/** The newest version there is. An update that did not get as far as its first page is dropped. */
async function releaseToOpen(): Promise<Release> {
  const { proven, next } = (await readNote<Installed>('installed')) ?? {}
  const isTrial = next && !next.tried && next.versionCode > built.versionCode
  if (next) await writeNote('installed', { proven, next: isTrial ? { ...next, tried: true } : undefined })

  if (isTrial) return next
  return proven && proven.versionCode > built.versionCode ? proven : built
}

async function serveFile({ request, clientId }: FetchEvent, path: string): Promise<Response> {
  const file = await fileOf(await cacheOfPage(clientId), path)
  return file ? answerRange(request, file) : fetch(request)
}

/** A page that came from the server itself has the server's build. */
const cacheOfPage = async (id: string): Promise<string> => (await openPages())[id] ?? built.cache

const fileOf = async (cache: string, path: string): Promise<Response | undefined> =>
  (await caches.open(cache)).match(addressOf(path))

/** Loads what is missing of the server's build, each file checked, so a change on the server cannot mix in. */
async function loadBuild(): Promise<void> {
  const cache = await caches.open(built.cache)
  const present = new Set((await cache.keys()).map(({ url }) => url))
  const missing = Object.keys(build.files).filter((path) => !present.has(addressOf(path)))

  async function loadNext(): Promise<void> {
    const path = missing.pop()
    if (path === undefined) return

    const address = addressOf(path === 'index.html' ? '' : path)
    const file = await fetch(address, { cache: 'no-cache', integrity: `sha256-${build.files[path]}` })
    if (!file.ok) throw new Error(`${path}: status ${file.status}`)
    await cache.put(addressOf(path), file)
    return loadNext()
  }
  await Promise.all(Array.from({ length: LOADS_AT_ONCE }, loadNext))
}

/** The version that has opened is proven; versions that nobody needs any more go. */
async function settle(pageId: string): Promise<void> {
  await self.clients.claim() // a page that was reloaded past the worker
  const cache = await cacheOfPage(pageId)
  const installed = (await readNote<Installed>('installed')) ?? {}
  if (installed.next?.cache === cache) await writeNote('installed', { proven: installed.next })
  await alone(removeUnused)
}

async function removeUnused(): Promise<void> {
  const { installing, waiting } = self.registration
  if (installing || waiting) return // their files look unused from here

  const all = await openPages()
  const alive = new Set((await self.clients.matchAll({ includeUncontrolled: true })).map(({ id }) => id))
  for (const id of Object.keys(all)) if (!alive.has(id)) delete all[id]
  await writeNote('pages', all)

  const { proven, next } = (await readNote<Installed>('installed')) ?? {}
  const used = new Set([built.cache, proven?.cache, next?.cache, ...Object.values(all)])
  const unused = (await caches.keys()).filter((name) => isReleaseCache(name) && !used.has(name))
  await Promise.all(unused.map((name) => caches.delete(name)))
}

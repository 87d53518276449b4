/// <reference lib="webworker" />
// The app worker: opens the app from the device, without a network too, and serves the document folder.
import { addressOf, pathOf } from './address'
import * as documents from './documents'
import { answerRange } from './ranges'
import {
  withReleaseLock,
  fileOf,
  type Installed,
  isReleaseCache,
  readState,
  type Release,
  writeState,
} from './releases'
import { built, isBuiltFile, precacheBuild } from './precache'

declare const self: ServiceWorkerGlobalScope

self.addEventListener('install', (event) => {
  bypassForServerPaths(event)
  // The first worker on a device is wanted at once, for the document folder: it loads the app afterwards.
  const loaded = self.registration.active ? withReleaseLock(precacheBuild) : Promise.resolve()
  // Taking over is safe: open pages go on with the files of their own version.
  event.waitUntil(loaded.then(() => self.skipWaiting()))
})

self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()))

/** Data and uploaded pictures come from the server alone: the browser asks it without waiting for this worker. */
function bypassForServerPaths(event: ExtendableEvent): void {
  const { addRoutes } = event as ExtendableEvent & { addRoutes?(rules: object[]): Promise<void> }
  const rules = ['/open/*', '/files/*'].map((urlPattern) => ({
    condition: { urlPattern },
    source: 'network',
  }))
  void addRoutes?.call(event, rules)
}

/** A page says at once that it has come, and when the phone is idle that there is time for the rest. */
self.addEventListener('message', (event) => {
  const { id } = event.source as Client
  event.waitUntil(event.data === 'shown' ? markAsProven(id) : updateReleases(id))
})

self.addEventListener('fetch', (event) => {
  const { request } = event
  if (request.method !== 'GET' || !request.url.startsWith(addressOf(''))) return

  const path = pathOf(request.url)
  if (documents.isDocument(path)) event.respondWith(serveDocument(request, path))
  else if (request.mode === 'navigate') {
    if (path === '' || path === 'index.html') event.respondWith(openApp(event))
  } else if (isBuiltFile(path) || /^(assets|static)\//.test(path)) event.respondWith(serveFile(event, path))
})

async function serveDocument(request: Request, path: string): Promise<Response> {
  const found = await documents.find(path)
  return found ? answerRange(request, found) : new Response(null, { status: 404 })
}

/** Each page keeps the version that it began with: page id → cache. A note, since workers are stopped at any time. */
let pages: Promise<Record<string, string>> | undefined

const openPages = () => (pages ??= readState<Record<string, string>>('pages').then((note) => note ?? {}))

async function openApp(event: FetchEvent): Promise<Response> {
  const { request, resultingClientId } = event
  const [{ cache }, all] = await Promise.all([releaseToOpen(), openPages()])
  all[resultingClientId] = cache
  event.waitUntil(writeState('pages', all)) // the page doesn't wait for it
  return (await fileOf(cache, 'index.html')) ?? fetch(request)
}

/** The newest version there is. An update that did not get as far as its first page is dropped. */
async function releaseToOpen(): Promise<Release> {
  const { proven, next } = (await readState<Installed>('installed')) ?? {}
  const isTrial = next && !next.tried && next.versionCode > built.versionCode
  if (next) await writeState('installed', { proven, next: isTrial ? { ...next, tried: true } : undefined })

  if (isTrial) return next
  return proven && proven.versionCode > built.versionCode ? proven : built
}

async function serveFile({ request, clientId }: FetchEvent, path: string): Promise<Response> {
  const file = await fileOf(await cacheOfPage(clientId), path)
  return file ? answerRange(request, file) : fetch(request)
}

/** A page that came from the server itself has the server's build. */
const cacheOfPage = async (id: string): Promise<string> => (await openPages())[id] ?? built.cache

/** A version that shows its first page is proven. */
async function markAsProven(pageId: string): Promise<void> {
  const cache = await cacheOfPage(pageId)
  const installed = (await readState<Installed>('installed')) ?? {}
  if (installed.next?.cache === cache) await writeState('installed', { proven: installed.next })
}

/** Loads what the device lacks of the server's build; versions that nobody needs any more go. */
async function updateReleases(pageId: string): Promise<void> {
  await self.clients.claim() // a page that was reloaded past the worker
  const all = await openPages()
  all[pageId] ??= built.cache // it keeps this build, also under the next worker
  await writeState('pages', all)
  await markAsProven(pageId)
  await withReleaseLock(async () => {
    await precacheBuild()
    await removeUnusedReleases()
  })
}

async function removeUnusedReleases(): Promise<void> {
  const { installing, waiting } = self.registration
  const hasSuccessor = installing || waiting || self.serviceWorker?.state === 'redundant'
  if (hasSuccessor) return // whose files look unused from here

  const all = await openPages()
  const alive = new Set((await self.clients.matchAll({ includeUncontrolled: true })).map(({ id }) => id))
  for (const id of Object.keys(all)) if (!alive.has(id)) delete all[id]
  await writeState('pages', all)

  const { proven, next } = (await readState<Installed>('installed')) ?? {}
  const updates = [proven, next].filter((release) => release && release.versionCode > built.versionCode)
  const used = new Set([built, ...updates].map((release) => release!.cache).concat(Object.values(all)))
  // The next build, as far as it came before the app was closed: it goes on from there.
  used.add((await readState<string>('loading')) ?? '')
  const unused = (await caches.keys()).filter((name) => isReleaseCache(name) && !used.has(name))
  await Promise.all(unused.map((name) => caches.delete(name)))
}

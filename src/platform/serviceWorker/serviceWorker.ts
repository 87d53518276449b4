/// <reference lib="webworker" />
// The service worker: opens the app from its precached files, also offline, and serves the document folder.
import { addressOf, pathOf } from './address'
import * as documents from './documents'
import { answerRange } from './ranges'
import {
  withReleaseLock,
  fileOf,
  type InstalledUpdates,
  isReleaseCache,
  readState,
  type Release,
  writeState,
} from './releases'
import { currentBuild, isBuiltFile, precacheBuild } from './precache'

declare const self: ServiceWorkerGlobalScope

self.addEventListener('install', (event) => {
  bypassForServerPaths(event)
  // The first worker on a device activates at once, because the document folder needs it. It precaches the app later.
  const loaded = self.registration.active ? withReleaseLock(precacheBuild) : Promise.resolve()
  // Skipping the waiting phase is safe, because open pages keep the files of their own release.
  event.waitUntil(loaded.then(() => self.skipWaiting()))
})

self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()))

/**
 * Static routing: the browser requests data and uploaded files directly, without waiting for this worker to start.
 */
function bypassForServerPaths(event: ExtendableEvent): void {
  const { addRoutes } = event as ExtendableEvent & { addRoutes?(rules: object[]): Promise<void> }
  const rules = ['/open/*', '/files/*'].map((urlPattern) => ({
    condition: { urlPattern },
    source: 'network',
  }))
  void addRoutes?.call(event, rules)
}

/** The app sends "shown" when its first page is visible, and "opened" when the phone is idle. */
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

/**
 * The release that each open page runs: client id → cache name. Stored in Cache Storage, because the browser may stop
 * the worker at any time.
 */
let releaseByClient: Promise<Record<string, string>> | undefined

const readReleaseByClient = () =>
  (releaseByClient ??= readState<Record<string, string>>('pages').then((state) => state ?? {}))

async function openApp(event: FetchEvent): Promise<Response> {
  const { request, resultingClientId } = event
  const [{ cache }, releases] = await Promise.all([releaseToOpen(), readReleaseByClient()])
  releases[resultingClientId] = cache
  event.waitUntil(writeState('pages', releases))
  return (await fileOf(cache, 'index.html')) ?? fetch(request)
}

/** Selects the newest release. Rollback: an update that was started once and never showed a page is dropped. */
async function releaseToOpen(): Promise<Release> {
  const { proven, next } = (await readState<InstalledUpdates>('installed')) ?? {}
  const isTrial = next && !next.tried && next.versionCode > currentBuild.versionCode
  if (next) await writeState('installed', { proven, next: isTrial ? { ...next, tried: true } : undefined })

  if (isTrial) return next
  return proven && proven.versionCode > currentBuild.versionCode ? proven : currentBuild
}

async function serveFile({ request, clientId }: FetchEvent, path: string): Promise<Response> {
  const file = await fileOf(await cacheOfPage(clientId), path)
  return file ? answerRange(request, file) : fetch(request)
}

/** A page without an entry was loaded from the server, so it runs the current build. */
const cacheOfPage = async (id: string): Promise<string> =>
  (await readReleaseByClient())[id] ?? currentBuild.cache

/** Confirms an update when it shows its first page. */
async function markAsProven(pageId: string): Promise<void> {
  const cache = await cacheOfPage(pageId)
  const installed = (await readState<InstalledUpdates>('installed')) ?? {}
  if (installed.next?.cache === cache) await writeState('installed', { proven: installed.next })
}

/** Precaches the current build, and removes unused releases. */
async function updateReleases(pageId: string): Promise<void> {
  await self.clients.claim() // a page has no worker after a forced reload
  const releases = await readReleaseByClient()
  releases[pageId] ??= currentBuild.cache // so that the next worker doesn't serve it newer files
  await writeState('pages', releases)
  await markAsProven(pageId)
  await withReleaseLock(async () => {
    await precacheBuild()
    await removeUnusedReleases()
  })
}

async function removeUnusedReleases(): Promise<void> {
  const { installing, waiting } = self.registration
  const hasSuccessor = installing || waiting || self.serviceWorker?.state === 'redundant'
  if (hasSuccessor) return // its files would look unused here

  const releases = await readReleaseByClient()
  const alive = new Set((await self.clients.matchAll({ includeUncontrolled: true })).map(({ id }) => id))
  for (const id of Object.keys(releases)) if (!alive.has(id)) delete releases[id]
  await writeState('pages', releases)

  const { proven, next } = (await readState<InstalledUpdates>('installed')) ?? {}
  const updates = [proven, next].filter(
    (release) => release && release.versionCode > currentBuild.versionCode,
  )
  const used = new Set(
    [currentBuild, ...updates].map((release) => release!.cache).concat(Object.values(releases)),
  )
  // A partly precached build: the download resumes there.
  used.add((await readState<string>('loading')) ?? '')
  const unused = (await caches.keys()).filter((name) => isReleaseCache(name) && !used.has(name))
  await Promise.all(unused.map((name) => caches.delete(name)))
}

import { PlatformError } from './errors'
import * as files from './files'
import * as runtime from './runtime'
import { InstallError, openPackage } from './updatePackage'
import { addressOf } from './serviceWorker/address'
import {
  withReleaseLock,
  cacheName,
  type InstalledUpdates,
  readState,
  writeState,
} from './serviceWorker/releases'

/** Inserted by the build. */
const PUBLIC_KEY: string = import.meta.env.VITE_UPDATE_KEY ?? ''

/** Registers the service worker, which from then on serves the app from the device. Call this after the start. */
export async function registerServiceWorker(): Promise<void> {
  if (!import.meta.env.PROD) return
  try {
    navigator.serviceWorker.addEventListener('controllerchange', refetchImages, { once: true })
    await navigator.serviceWorker.register('/app-worker.js')
    const { active } = await navigator.serviceWorker.ready
    active!.postMessage('opened')
  } catch {
    // no service worker in this browser or window: the app always comes from the server
  }
}

/**
 * When a service worker takes control, the browser forgets the page's images. Without this, the icons in the
 * next page's bars would appear late.
 */
function refetchImages(): void {
  for (const { src } of document.images) new Image().src = src
}

export async function installPackage(path: string): Promise<void> {
  if (!navigator.serviceWorker?.controller) throw new PlatformError('installPackage', 'not supported')

  const archive = await files.read(path).catch(() => {
    throw new InstallError('no such file')
  })
  const { appid, code } = await runtime.version()
  const update = await openPackage(archive, { appid, code, key: PUBLIC_KEY })
  await withReleaseLock(() => storeUpdate(update))
}

async function storeUpdate({ manifest, files }: Awaited<ReturnType<typeof openPackage>>): Promise<void> {
  const versionCode = manifest.version.code
  const name = cacheName(versionCode, `package-${Date.now()}`)
  try {
    const cache = await caches.open(name)
    for (const [path, file] of files)
      await cache.put(addressOf(path), new Response(file, { headers: { 'content-type': mimeTypeOf(path) } }))
    const { proven } = (await readState<InstalledUpdates>('installed')) ?? {}
    await writeState('installed', { proven, next: { cache: name, versionCode } })
  } catch {
    await caches.delete(name)
    throw new InstallError('no room')
  }
}

const MIME_TYPES: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript',
  css: 'text/css',
  json: 'application/json',
  webmanifest: 'application/manifest+json',
  svg: 'image/svg+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  ico: 'image/x-icon',
  wasm: 'application/wasm',
  woff2: 'font/woff2',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
}

const mimeTypeOf = (path: string): string => MIME_TYPES[path.split('.').pop()!] ?? 'application/octet-stream'

import * as files from '@/platform/files'
import { afterStartup } from '@/platform/idle'
import * as storage from '@/platform/storage'
import { textHash } from '@/platform/textHash'
import { logger } from '../logger'
import { fittedImageUrl, resizedImageUrl } from './mediaUrl'

/** File name, time of the download (epoch ms) and size in bytes. */
interface CachedImage {
  f: string
  t: number
  s: number
}

/** The saved index: cached pictures by URL. */
type ImageCacheIndex = Record<string, CachedImage>

/** Default width of a cover, in CSS px. */
const CARD_WIDTH = 176

const STORAGE_KEY = 'bz_img_cache_index_v1'
const FOLDER = '_doc/bz_img_cache/'
const MAX_FILES = 400
const MAX_BYTES = 80 * 1024 * 1024
const MAX_CONCURRENT = 2
const DOWNLOAD_TIMEOUT_MS = 30_000
const SAVE_DELAY_MS = 3000

const LOCAL_PATH = /^(\/static\/|data:|blob:|_doc\/)/

/** Cached pictures by URL, which includes the shown size. */
const index = new Map<string, CachedImage>()
const queue: string[] = []
/** Queued or downloading. */
const pending = new Set<string>()
const failed = new Set<string>()
/** URLs whose copies were shown since the app started. Open lists may still use them, so they aren't evicted. */
const shown = new Set<string>()
let running = 0
let isLoaded = false
let saveTimer: ReturnType<typeof setTimeout> | undefined

/** Loads the saved index, once. */
function initImageCache(): void {
  if (isLoaded) return

  isLoaded = true
  for (const [url, image] of Object.entries(savedIndex())) if (image?.f) index.set(url, image)
  if (files.hasFolder()) logger.log('[imgCache] 索引已加载，共', index.size, '张')
  else logger.log('[imgCache] 非 App 端，图片缓存不启用（交给 webview 的 HTTP 缓存）')
}

function savedIndex(): ImageCacheIndex {
  try {
    const saved = storage.get<unknown>(STORAGE_KEY)
    return Object(typeof saved === 'string' ? JSON.parse(saved) : saved)
  } catch {
    return {}
  }
}

/** The path of the cached copy, or else `url` itself. */
function cachedCopy(url: string): string {
  const cached = files.hasFolder() && index.get(url)
  if (!cached) return url

  const path = FOLDER + cached.f
  if (!files.exists(path)) {
    index.delete(url) // evicted by the browser
    return url
  }
  shown.add(url)
  return path
}

/** The path of the cached copy. If there is none, returns `url` and downloads a copy for the next time. */
function imageCacheSrc(url: string): string {
  if (!url || typeof url !== 'string' || LOCAL_PATH.test(url) || !files.hasFolder()) return url

  const cached = cachedCopy(url)
  if (cached === url && !pending.has(url) && !failed.has(url)) {
    pending.add(url)
    queue.push(url)
    // By then, the browser has usually cached the picture, and doesn't load it twice.
    void afterStartup().then(startDownloads)
  }
  return cached
}

/** Like `imageCacheSrc`, for a cover or avatar that is shown `width` CSS px wide. */
function cachedCover(url: string, width?: number): string {
  return imageCacheSrc(resizedImageUrl(url, width || CARD_WIDTH))
}

/** Like `imageCacheSrc`, for a picture that is shown `height` CSS px high; 0 keeps its original size. */
function cachedCoverFit(url: string, height = 0): string {
  return imageCacheSrc(fittedImageUrl(url, height))
}

function startDownloads(): void {
  if (!hasRoom()) queue.splice(0).forEach((url) => pending.delete(url))
  while (running < MAX_CONCURRENT && queue.length) void download(queue.shift()!)
}

/** False if the cache is full and no copy may be evicted: a new one would be removed at once. */
function hasRoom(): boolean {
  const { count, bytes } = getImageCacheStats()
  return (count < MAX_FILES && bytes < MAX_BYTES) || [...index.keys()].some((url) => !shown.has(url))
}

async function download(url: string): Promise<void> {
  running += 1
  const f = fileNameOf(url)
  try {
    const path = await files.downloadTo(FOLDER + f, url, { timeout: DOWNLOAD_TIMEOUT_MS })
    const { size } = await files.info(path)
    if (pending.has(url)) {
      index.set(url, { f, t: Date.now(), s: size })
      saveSoon()
      removeExcess()
    } else await files.remove(path) // the cache was cleared meanwhile
  } catch (error) {
    failed.add(url)
    logger.log('[imgCache] 下载失败', (error as Error).message, url.slice(0, 80))
  }
  pending.delete(url)
  running -= 1
  startDownloads()
}

function fileNameOf(url: string): string {
  const [, extension = 'jpg'] = /\.(jpe?g|png|gif|webp)(?:\?|$)/i.exec(url) ?? []
  return `${textHash(url)}_${url.length.toString(36)}.${extension.toLowerCase()}`
}

function removeExcess(): void {
  const oldestFirst = [...index].filter(([url]) => !shown.has(url)).sort(([, a], [, b]) => a.t - b.t)
  let { bytes } = getImageCacheStats()
  const removed: CachedImage[] = []
  for (const [url, image] of oldestFirst) {
    if (index.size <= MAX_FILES && bytes <= MAX_BYTES) break

    index.delete(url)
    bytes -= image.s
    removed.push(image)
  }
  if (!removed.length) return

  removeFiles(removed)
  logger.log('[imgCache] 超出上限，已清理', removed.length, '张（保留', index.size, '张）')
}

function removeFiles(images: CachedImage[]): void {
  for (const { f } of images) files.remove(FOLDER + f).catch(() => {}) // the next start removes it
}

/** Combines the changes of several downloads into one write. */
function saveSoon(): void {
  saveTimer ??= setTimeout(save, SAVE_DELAY_MS)
}

function save(): void {
  saveTimer = undefined
  try {
    storage.set(STORAGE_KEY, JSON.stringify(Object.fromEntries(index)))
  } catch (error) {
    logger.warn('[imgCache] 索引写入失败', error)
  }
}

function getImageCacheStats(): { count: number; bytes: number } {
  const bytes = [...index.values()].reduce((sum, image) => sum + image.s, 0)
  return { count: index.size, bytes }
}

function clearImageCache(): void {
  const { count } = getImageCacheStats()
  index.clear()
  pending.clear()
  failed.clear()
  shown.clear()
  queue.length = 0
  clearTimeout(saveTimer)
  saveTimer = undefined
  storage.remove(STORAGE_KEY)
  void files.removeFolder(FOLDER)
  logger.log('[imgCache] 已清空', count, '张')
}

/** File cache for the pictures of lists, which then appear at once, also offline. */
export const imgCache = {
  CARD_WIDTH,
  initImageCache,
  imageCacheSrc,
  cachedCopy,
  cachedCover,
  cachedCoverFit,
  getImageCacheStats,
  clearImageCache,
}

import * as storage from '@/platform/storage'
import { CACHE_KEYS } from '@/utils/offline/cacheKeys'
import { imgCache } from '@/utils/media/imgCache'

/** Keys of data that can be loaded again: no login, consent, draft or setting. */
const cachedKeys = (): string[] =>
  storage.keys().filter((key) => Object.values(CACHE_KEYS).some((start) => key.startsWith(start)))

export function cacheSizeKB(): number {
  return storage.sizeKB(cachedKeys()) + imgCache.getImageCacheStats().bytes / 1024
}

export function clearDeviceCache(): void {
  cachedKeys().forEach(storage.remove)
  imgCache.clearImageCache()
}

/** "512KB", or "1.5M" from 1 MB on. */
export const sizeText = (kilobytes: number): string =>
  kilobytes < 1024 ? `${Math.floor(kilobytes)}KB` : `${(kilobytes / 1024).toFixed(1)}M`

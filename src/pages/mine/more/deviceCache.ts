import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { CACHE_KEYS } from '@/utils/offline/cacheKeys'
import { textOfDrafts } from '@/utils/login/userData'
import { imgCache } from '@/utils/media/imgCache'

/** Keys of data that can be loaded again: no login, consent, draft or setting. */
const cachedKeys = (): string[] =>
  storage.keys().filter((key) => Object.values(CACHE_KEYS).some((start) => key.startsWith(start)))

/** Photos and videos that earlier runs of the app left behind. Pages that are open now may still show newer ones. */
const leftovers = (): string[] => files.leftovers(performance.timeOrigin, textOfDrafts())

export async function cacheSizeKB(): Promise<number> {
  const sizes = await Promise.all(
    leftovers().map((path) =>
      files.info(path).then(
        ({ size }) => size,
        () => 0, // the browser has evicted it
      ),
    ),
  )
  const fileBytes = sizes.reduce((sum, size) => sum + size, imgCache.getImageCacheStats().bytes)
  return storage.sizeKB(cachedKeys()) + fileBytes / 1024
}

export function clearDeviceCache(): void {
  cachedKeys().forEach(storage.remove)
  imgCache.clearImageCache()
  for (const path of leftovers()) files.remove(path).catch(() => {}) // the next start removes it
}

/** "512KB", or "1.5M" from 1 MB on. */
export const cacheSizeText = (kilobytes: number): string =>
  kilobytes < 1024 ? `${Math.floor(kilobytes)}KB` : `${(kilobytes / 1024).toFixed(1)}M`

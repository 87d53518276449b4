import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'

// The photo that the picker hands to the scanner below it.

const KEY = 'scan_album_pick_path'

export function handPhotoToScanner(path: string): void {
  try {
    storage.set(KEY, path)
  } catch (error) {
    logger.warn('[photo-picker] 无法保存所选照片', error)
  }
}

/** "" when none was picked since the last time. */
export function takePickedPhoto(): string {
  const path = storage.get<string>(KEY) ?? ''
  if (path) storage.remove(KEY)
  return path
}

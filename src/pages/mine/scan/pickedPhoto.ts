import * as storage from '@/platform/storage'

// Passes a photo from the picker to the scanner below it.

const STORAGE_KEY = 'scan_album_pick_path'

export function handPhotoToScanner(path: string): void {
  storage.setWithFallback(STORAGE_KEY, path)
}

/** Returns each photo once; empty if there is none. */
export function takePickedPhoto(): string {
  const path = storage.get<string>(STORAGE_KEY) ?? ''
  if (path) storage.remove(STORAGE_KEY)
  return path
}

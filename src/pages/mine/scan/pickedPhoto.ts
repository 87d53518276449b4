import * as storage from '@/platform/storage'

// The photo that the picker hands to the scanner below it.

const KEY = 'scan_album_pick_path'

export function handPhotoToScanner(path: string): void {
  storage.setWithFallback(KEY, path)
}

/** "" when none was picked since the last time. */
export function takePickedPhoto(): string {
  const path = storage.get<string>(KEY) ?? ''
  if (path) storage.remove(KEY)
  return path
}

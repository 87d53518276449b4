import * as files from '@/platform/files'
import * as objectStore from '@/platform/objectStore'
import * as storage from '@/platform/storage'
import { clearSearchHistory } from '@/utils/searchHistory'
import { keysUnder, LAST_VIEW_PREFIX } from './userData'

// What a device keeps over a logout, for whoever uses it next: searched words, own stickers, the chosen photo folder.

export const STICKERS_KEY = 'favEmojis'
/** Thumbnails of the device's own photos and videos. */
export const ALBUM_FOLDER = '_doc/videothumb/'

/** Removes that, too: for a user who withdraws consent or ends the account. */
export function clearLastingData(): void {
  clearSearchHistory([])
  for (const key of [STICKERS_KEY, ...keysUnder([LAST_VIEW_PREFIX])]) storage.remove(key)
  void files.removeFolder(ALBUM_FOLDER)
  objectStore.clear()
}

import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { imgCache } from '@/utils/media/imgCache'
import { CACHE_KEYS } from '@/utils/offline/cacheKeys'
import { listInteractionState } from '@/utils/marks/listInteractionState'
import { logger } from '@/utils/logger'
import { clearNolikeIds } from '@/utils/marks/nolike'
import { offlineCache } from '@/utils/offline/offlineCache'
import { clearRemovedSearchWords } from '@/utils/searchHistory'
import { DAY_MS } from '#shared/durations'
import { localDataOwner } from './session'

/** Storage keys of lazy-loaded modules, which can't clear their data while they aren't loaded. */
const PAGE_DATA_KEYS = [
  CACHE_KEYS.verification,
  'card_yu_set',
  'card_yu_match_pending',
  'chat_forward_payload',
  'my_activity_custom_tags',
  'scan_album_pick_path',
  CACHE_KEYS.location,
]

const LEGACY_CLEARED_KEY = 'earlier_traces_cleared'

// Prefixes of storage keys that end with the user's id.

/** Unsent chat messages. */
export const OUTBOX_PREFIX = 'chat_unsent_'
/** Unsent or unsaved texts in chats and the profile. */
export const FIELD_DRAFTS_PREFIX = 'chat_typed_'
/** `clientId` of each unconfirmed write. */
export const PENDING_WRITES_PREFIX = 'unsettled_writes_'
/** Drafts of orders, bookings and sign-ups. The form's name comes before the user's id. */
export const ORDER_DRAFT_PREFIX = 'typed_order_'
/** Short, because order drafts contain names and document numbers. */
const ORDER_DRAFT_TTL_MS = DAY_MS
export const FORM_PREFIXES = ['post_local_draft_', ORDER_DRAFT_PREFIX]
/** All input that isn't sent or saved. */
const DRAFT_PREFIXES = [...FORM_PREFIXES, OUTBOX_PREFIX, FIELD_DRAFTS_PREFIX, PENDING_WRITES_PREFIX]
/** Tickets for offline use. At an entrance, an expired session can't always be renewed. */
export const TICKETS_PREFIX = 'kept_tickets_'

/** When the user last opened the follow feed. */
export const FOLLOW_LAST_VIEW_PREFIX = 'follow_last_view_v1_'
/** Stickers for chats. Those for comments are stored on the server. */
export const STICKERS_KEY = 'favEmojis'
/** Thumbnails of the device's photos and videos. */
export const THUMBNAIL_FOLDER = '_doc/videothumb/'

/** Removes stored user data when a session ends or another one begins, except the drafts and tickets of `owner`. */
export function clearUserData(owner: string): void {
  attempt('[auth] 本地记录清除失败', () => PAGE_DATA_KEYS.forEach((key) => storage.remove(key)))
  clearNolikeIds()
  listInteractionState.clear()
  attempt('[localDraft] 清理本地草稿失败', () => {
    const stored = keysUnder([...DRAFT_PREFIXES, TICKETS_PREFIX])
    const obsolete = stored.filter((key) => !owner || !key.endsWith(`_${owner}`))
    obsolete.forEach((key) => storage.remove(key))
  })
  offlineCache.clearAll()
  clearRemovedSearchWords()
}

/** Runs once per device: earlier versions kept positions, pictures and lists after a logout. */
export function clearLegacyData(): void {
  if (storage.get(LEGACY_CLEARED_KEY)) return

  storage.setWithFallback(LEGACY_CLEARED_KEY, true)
  storage.remove(CACHE_KEYS.location)
  imgCache.clearImageCache()
  if (!localDataOwner()) offlineCache.clearAll()
}

export function removeExpiredOrderDrafts(): void {
  const isExpired = (key: string) => !(Date.now() - storage.get<{ at: number }>(key)!.at < ORDER_DRAFT_TTL_MS)
  keysUnder([ORDER_DRAFT_PREFIX]).filter(isExpired).forEach(storage.remove)
}

export const keysUnder = (prefixes: string[]): string[] =>
  storage.keys().filter((key) => prefixes.some((prefix) => key.startsWith(prefix)))

/** All drafts as one text, which contains the paths of the files that they use. */
export function textOfDrafts(): string {
  return JSON.stringify(keysUnder(DRAFT_PREFIXES).map((key) => storage.get(key)))
}

/** Removes photos, videos and recordings that the user has picked or made, unless drafts use them. */
export function removeUserFiles(): void {
  files
    .removeTemporary(textOfDrafts())
    .catch((error) => logger.warn('[auth] 本地文件清除失败，下次启动时继续', error))
}

function attempt(warning: string, step: () => void): void {
  try {
    step()
  } catch (error) {
    logger.warn(warning, error)
  }
}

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

/** Records of modules that are loaded with their pages, so they may not be there to clear them. */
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

/** Before the user's id: chat messages that have not been sent. */
export const OUTBOX_PREFIX = 'chat_unsent_'
/** Before the user's id: texts typed in a chat or in the profile, and not sent or saved yet. */
export const FIELD_DRAFTS_PREFIX = 'chat_typed_'
/** Before the user's id: the names of writes that have got no reply. */
export const PENDING_WRITES_PREFIX = 'unsettled_writes_'
/** Before the name of a form and the user's id: what is typed into an order, a booking or a sign-up. */
export const ORDER_DRAFT_PREFIX = 'typed_order_'
/** It names people and their documents: nobody comes back to it after a day. */
const ORDER_DRAFT_TTL_MS = DAY_MS
/** Before forms that are not finished. */
export const FORM_PREFIXES = ['post_local_draft_', ORDER_DRAFT_PREFIX]
/** What the user has written and would not want to write again. Each key ends with the user's id. */
const DRAFT_PREFIXES = [...FORM_PREFIXES, OUTBOX_PREFIX, FIELD_DRAFTS_PREFIX, PENDING_WRITES_PREFIX]
/** Tickets for an entrance, where a login that has ended can't always be renewed. */
export const TICKETS_PREFIX = 'kept_tickets_'

/** Before the user's id: when they last looked at the follow feed. */
export const LAST_VIEW_PREFIX = 'follow_last_view_v1_'
/** The device's own stickers for chats; those of the comments belong to the account. */
export const STICKERS_KEY = 'favEmojis'
/** Thumbnails of the device's photos and videos. */
export const ALBUM_FOLDER = '_doc/videothumb/'

/** Removes what this device keeps of its users, apart from the session itself and what `owner` was writing or needs at an entrance. */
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

/**
 * Once on each device, before the first page: earlier versions left positions, pictures and lists of users who had gone, and
 * nothing tells whose they are.
 */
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

/** All stored drafts as one text, in which the paths of their files can be found. */
export function textOfDrafts(): string {
  return JSON.stringify(keysUnder(DRAFT_PREFIXES).map((key) => storage.get(key)))
}

/** Photos, films and recordings that were chosen or made here, such as those of an identity card. */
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

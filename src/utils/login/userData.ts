import * as storage from '@/platform/storage'
import { CACHE_KEYS } from '@/utils/offline/cacheKeys'
import { listInteractionState } from '@/utils/marks/listInteractionState'
import { logger } from '@/utils/logger'
import { clearNolikeIds } from '@/utils/marks/nolike'
import { offlineCache } from '@/utils/offline/offlineCache'
import { clearRemovedSearchWords } from '@/utils/searchHistory'

/** Records of modules that are loaded with their pages, so they may not be there to clear them. */
const KEYS = [CACHE_KEYS.verification, 'card_yu_set', 'card_yu_match_pending', 'kept_tickets']

/** Before the user's id: chat messages that have not been sent. */
export const UNSENT_PREFIX = 'chat_unsent_'
/** What the user has written and would not want to write again. Each key ends with the user's id. */
const DRAFT_PREFIXES = ['post_local_draft_', UNSENT_PREFIX]

/** Removes what this device keeps for one user, apart from the session itself. */
export function clearUserData(keepsDraft: (key: string) => boolean): void {
  attempt('[auth] 本地记录清除失败', () => KEYS.forEach((key) => storage.remove(key)))
  clearNolikeIds()
  listInteractionState.clear()
  attempt('[localDraft] 清理本地草稿失败', () => {
    const drafts = draftKeys().filter((key) => !keepsDraft(key))
    drafts.forEach((key) => storage.remove(key))
  })
  offlineCache.clearAll()
  clearRemovedSearchWords()
}

const draftKeys = (): string[] =>
  storage.keys().filter((key) => DRAFT_PREFIXES.some((prefix) => key.startsWith(prefix)))

/** All stored drafts as one text, in which the paths of their files can be found. */
export function textOfDrafts(): string {
  return JSON.stringify(draftKeys().map((key) => storage.get(key)))
}

/** Whether a stored draft belongs to the user with this id. */
export function isDraftOf(userId: string, key: string): boolean {
  return userId !== '' && key.endsWith(`_${userId}`)
}

function attempt(warning: string, step: () => void): void {
  try {
    step()
  } catch (error) {
    logger.warn(warning, error)
  }
}

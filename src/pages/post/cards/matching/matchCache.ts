import type { MatchCandidate } from '@/api/chat'
import type { Id } from '@/api/records'
import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'
import { hasOwnerLoggedOut } from '@/utils/login/accountSwitch'
import { msSince } from '@/utils/msSince'

const STORAGE_KEY = 'card_yu_match_pending'
const CACHE_TTL_MS = 300_000

/** Caches the found users for the result page. */
export function cacheMatches(users: MatchCandidate[]): void {
  if (hasOwnerLoggedOut()) return // the reply arrived after a logout
  try {
    storage.set(STORAGE_KEY, { users, ts: Date.now() })
  } catch (error) {
    logger.warn('[匹配] 结果未能缓存:', error) // the result page loads the user instead
  }
}

export function cachedMatch(userId: Id): MatchCandidate | undefined {
  const { users = [], ts = 0 } = storage.get<{ users?: MatchCandidate[]; ts?: number }>(STORAGE_KEY) ?? {}
  if (msSince(ts) >= CACHE_TTL_MS) return undefined
  return users.find((user) => String(user.userId) === String(userId))
}

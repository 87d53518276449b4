import { reactive } from 'vue'
import * as events from '@/platform/events'
import * as storage from '@/platform/storage'
import { countOf } from '@/utils/text/counts'
import { logger } from '@/utils/logger'
import { http } from '@/utils/request'
import { currentUserId, isLoggedIn } from '@/utils/login/session'
import { FOLLOW_LAST_VIEW_PREFIX } from '@/utils/login/userData'

interface FollowLastView {
  /** Time of the visit, in epoch ms of the server. */
  at: number
}

/** Number of new posts in the follow feed, shared by all badges. */
export const followUnread = reactive({ count: 0 })

/** Guards against race conditions: only the reply to the latest request counts. */
let latestRequest = 0

events.on('bz:logout', resetCount)

/** Time of the user's last visit to the follow feed, in epoch ms of the server; 0 if unknown. */
export function getFollowLastView(): number {
  const userId = currentUserId()
  return userId ? countOf(storage.get<Partial<FollowLastView>>(FOLLOW_LAST_VIEW_PREFIX + userId)?.at) : 0
}

/** Stores a visit to the follow feed. `at` is its time in epoch ms of the server. */
export function markFollowViewed(at: number): void {
  saveLastView(at)
  resetCount()
}

export async function refreshFollowUnread(): Promise<void> {
  if (!isLoggedIn() || !currentUserId()) return resetCount()

  const request = ++latestRequest
  try {
    const count = await fetchCount()
    if (request === latestRequest) followUnread.count = count
  } catch {
    // on failure the badge keeps its count
  }
}

async function fetchCount(): Promise<number> {
  const since = getFollowLastView()
  const { data } = await http.get('/open/home/follow/newcount', { since }, { silent: true, background: true })
  const now = countOf(data?.now)

  // If the last visit is unknown or in the future, counting starts now.
  if (since && (!now || since <= now)) {
    const count = countOf(data?.count)
    logger.log('[followBadge] 新增内容', count, 'since', since)
    return count
  }
  if (now) {
    saveLastView(now)
    logger.log('[followBadge] 建立基线', now)
  }
  return 0
}

function saveLastView(at: number): void {
  const userId = currentUserId()
  if (userId) save(FOLLOW_LAST_VIEW_PREFIX + userId, { at })
}

function save(key: string, value: FollowLastView): void {
  try {
    storage.set(key, value)
  } catch {
    // storage may be full: the next visit tries again
  }
}

function resetCount(): void {
  latestRequest += 1
  followUnread.count = 0
}

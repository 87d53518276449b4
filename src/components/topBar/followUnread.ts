import { reactive } from 'vue'
import * as events from '@/platform/events'
import * as storage from '@/platform/storage'
import { countOf } from '@/utils/text/counts'
import { logger } from '@/utils/logger'
import { http } from '@/utils/request'
import { currentUserId, isLoggedIn } from '@/utils/login/session'
import { LAST_VIEW_PREFIX } from '@/utils/login/userData'

/** In the server's epoch ms. */
interface FollowLastView {
  at: number
}

/** What followed users have posted since the last look at their feed. Every badge shows this one. */
export const followUnread = reactive({ count: 0 })

/** Number of the last question: only its answer counts. */
let latestRequest = 0

events.on('bz:logout', resetCount)

/** When the user last looked at the follow feed, in the server's epoch ms; 0 when that is not known. */
export function getFollowLastView(): number {
  const userId = currentUserId()
  return userId ? countOf(storage.get<Partial<FollowLastView>>(LAST_VIEW_PREFIX + userId)?.at) : 0
}

/** The user has seen the follow feed as it was then, in the server's epoch ms. */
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
    // the badge keeps its count
  }
}

async function fetchCount(): Promise<number> {
  const since = getFollowLastView()
  const { data } = await http.get('/open/home/follow/newcount', { since }, { silent: true, background: true })
  const now = countOf(data?.now)

  // Without a last look, or with one from the future, counting begins here.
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
  if (userId) save(LAST_VIEW_PREFIX + userId, { at })
}

function save(key: string, value: FollowLastView): void {
  try {
    storage.set(key, value)
  } catch {
    // the next answer sets it again
  }
}

function resetCount(): void {
  latestRequest += 1
  followUnread.count = 0
}

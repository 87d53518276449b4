import { reactive } from 'vue'
import { countUnreadChatMessages, countUnreadNotices } from '@/api/unread'
import * as events from '@/platform/events'
import { msSince } from '@/utils/msSince'
import { countOf } from '@/utils/text/counts'
import { isLoggedIn } from '@/utils/login/session'

const CACHE_TTL_MS = 1500
const NOTICE_KINDS = ['follow', 'like', 'collect', 'comment', 'at', 'system', 'activity'] as const

/** Last known number of unread notices and messages, shared by all badges: it stays while pages change. */
export const unread = reactive({ total: 0 })

let pending: Promise<number> | null = null
let countedAt = 0
let newsTimer: ReturnType<typeof setTimeout> | undefined

events.on('bz:logout', resetUnreadTotalCache)

/** Number of unread notices and chat messages, at most `maxAgeMs` old. Rejects if the request fails. */
export function fetchUnreadTotal(maxAgeMs = CACHE_TTL_MS): Promise<number> {
  if (!isLoggedIn()) resetUnreadTotalCache()
  else if (!pending && msSince(countedAt) >= maxAgeMs) pending = requestTotal()
  return pending ?? Promise.resolve(unread.total)
}

/** Refreshes the unread count after news. If a running or recent request may have missed it, counts again later. */
export function countUnreadNews(): void {
  clearTimeout(newsTimer)
  if (pending || msSince(countedAt) < CACHE_TTL_MS) newsTimer = setTimeout(countUnreadNews, CACHE_TTL_MS)
  fetchUnreadTotal().catch(() => {}) // the badge keeps its count
}

function requestTotal(): Promise<number> {
  // After a logout, a late reply belongs to the previous user.
  const isCurrent = () => pending === totalRequest
  const totalRequest = requestCounts()
    .then((total) => {
      if (isCurrent()) {
        unread.total = total
        countedAt = Date.now()
      }
      return total
    })
    .finally(() => {
      if (isCurrent()) pending = null
    })
  return totalRequest
}

async function requestCounts(): Promise<number> {
  const [notices, chats] = await Promise.all([
    countUnreadNotices({ silent: true, background: true }),
    countUnreadChatMessages({ silent: true, background: true }),
  ])
  const sumOfKinds = NOTICE_KINDS.reduce((sum, kind) => sum + countOf(notices.data?.[kind]), 0)
  return (countOf(notices.data?.total) || sumOfKinds) + countOf(chats.data?.count)
}

function resetUnreadTotalCache(): void {
  clearTimeout(newsTimer)
  pending = null
  countedAt = 0
  unread.total = 0
}

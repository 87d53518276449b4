import { chatApi, type ChatSession } from '@/api/chat'
import type { RequestOptions } from '@/utils/request'

/** Loads up to `pages` pages of the user's conversations, and tells whether more follow. */
export async function fetchSessions(
  pages: number,
  options?: RequestOptions,
): Promise<{ sessions: ChatSession[]; hasMore: boolean }> {
  const sessions = new Map<number, ChatSession>() // a conversation that moves down meanwhile is returned twice
  let [offset, hasMore] = [0, true]
  for (let page = 0; hasMore && page < pages; page++) {
    const { data } = await chatApi.getSessions(options, offset)
    for (const session of data.list) sessions.set(session.sessionId, session)
    offset += data.list.length
    hasMore = data.hasMore
  }
  return { sessions: [...sessions.values()], hasMore }
}

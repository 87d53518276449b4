import { chatApi, type ChatSession } from '@/api/chat'
import type { RequestOptions } from '@/utils/request'

/** The user's conversations, as many pages of them as there are or as are wanted, and whether more follow. */
export async function fetchSessions(
  pages: number,
  options?: RequestOptions,
): Promise<{ sessions: ChatSession[]; hasMore: boolean }> {
  const sessions = new Map<number, ChatSession>() // one that moves up meanwhile comes twice
  let [offset, hasMore] = [0, true]
  for (let page = 0; hasMore && page < pages; page++) {
    const { data } = await chatApi.getSessions(options, offset)
    for (const session of data.list) sessions.set(session.sessionId, session)
    offset += data.list.length
    hasMore = data.hasMore
  }
  return { sessions: [...sessions.values()], hasMore }
}

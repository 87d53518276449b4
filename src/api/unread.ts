import { http, type RequestOptions } from '@/utils/request'
import type { UnreadCounts } from './message'

// Unread counts for the badges. In a file of their own, so that pages don't load `messageApi` and `chatApi` for them.

export const countUnreadNotices = (options?: RequestOptions) =>
  http.get<UnreadCounts>('/open/message/unread', {}, options)

export const countUnreadChatMessages = (options?: RequestOptions) =>
  http.get<{ count: number }>('/open/chat/unread', {}, options)

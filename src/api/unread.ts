import { http, type RequestOptions } from '@/utils/request'
import type { UnreadCounts } from './message'

// Unread counts for the badges on every page. Separate, so that pages don't load the two whole APIs for them.

export const countUnreadNotices = (options?: RequestOptions) =>
  http.get<UnreadCounts>('/open/message/unread', {}, options)

export const countUnreadChatMessages = (options?: RequestOptions) =>
  http.get<{ count: number }>('/open/chat/unread', {}, options)

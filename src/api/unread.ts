import { http, type RequestOptions } from '@/utils/request'
import type { UnreadCounts } from './message'

// What the badge of every page counts. The rest of the two APIs comes with the pages that use it.

export const getUnreadNotices = (options?: RequestOptions) =>
  http.get<UnreadCounts>('/open/message/unread', {}, options)

export const getUnreadChats = (options?: RequestOptions) =>
  http.get<{ count: number }>('/open/chat/unread', {}, options)

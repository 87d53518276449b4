import { http, type RequestOptions } from '@/utils/request'
import type { Id } from './records'

/** "/open/api/activity": activities. */
export const activityApi = {
  getDetail: (id: Id, options?: RequestOptions) =>
    http.get<{ content: string }>(`/open/api/activity/detail/${id}`, {}, options),
}

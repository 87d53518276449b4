import { http, type RequestOptions } from '@/utils/request'
import type { Activity, Id, Page } from './records'

/** What a list is narrowed to; pages are counted from 1. */
export interface ActivityQuery {
  tab: string
  page: number
  pageSize: number
  city?: string
  latitude?: number
  longitude?: number
}

export interface ActivityPage extends Page<Activity> {
  pageInfo?: { hasMore?: boolean }
}

/** "/open/api/activity": activities. */
export const activityApi = {
  getList: (query: ActivityQuery) => http.get<ActivityPage>('/open/api/activity/list', query),

  getDetail: (id: Id, options?: RequestOptions) =>
    http.get<{ content: string }>(`/open/api/activity/detail/${id}`, {}, options),
}

import { http } from '@/utils/request'
import type { RowPost } from './home'
import type { Id, Page, Topic } from './records'

export interface TopicPage extends Page<RowPost> {
  talkname: string
  info: string | null
}

/** "/open/home/huati": topics and what belongs to them. */
export const topicsApi = {
  /** The hottest ones, without their pictures. */
  getTop: (limit: number) => http.get<Topic[]>('/open/home/huati/top', { limit }),

  /** `page` counts from 0. */
  getMostWatched: (page: number, limit: number) =>
    http.get<Topic[]>('/open/home/huati/bottom', { page, limit }),

  /** First what is talked about near the user. Pages of ten are counted from 1, others from 0. */
  getNearby: (query: { page: number; limit: number; nearby?: true; province?: string }) =>
    http.get<Topic[]>('/open/home/huati/bottom', query),

  getRanking: (p: number, pageSize: number) =>
    http.get<Page<Topic>>('/open/home/huati/list', { p, pageSize }),

  getTopic: (talkid: Id, p: number) => http.get<TopicPage>('/open/home/huati/info', { talkid, p }),
}

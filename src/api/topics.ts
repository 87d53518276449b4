import { http } from '@/utils/request'
import type { RowPost } from './home'
import type { Id, Page, Topic } from './records'

export interface TopicPage extends Page<RowPost> {
  talkname: string
  info: string | null
}

/** "/open/home/huati": topics and their posts. */
export const topicsApi = {
  /** Trending topics. */
  getTop: (limit: number) => http.get<Topic[]>('/open/home/huati/top', { limit }),

  /** `page` starts at 0. */
  getMostWatched: (page: number, limit: number) =>
    http.get<Topic[]>('/open/home/huati/bottom', { page, limit }),

  /**
   * The most watched topics. With `province`, those that users there write about come first. Pages start at 1 if
   * `limit` is 10, else at 0.
   */
  getNearby: (query: { page: number; limit: number; nearby?: true; province?: string }) =>
    http.get<Topic[]>('/open/home/huati/bottom', query),

  getRanking: (p: number, pageSize: number) =>
    http.get<Page<Topic>>('/open/home/huati/list', { p, pageSize }),

  getTopic: (talkid: Id, p: number) => http.get<TopicPage>('/open/home/huati/info', { talkid, p }),
}

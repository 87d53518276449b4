import { http } from '@/utils/request'
import type { Id, Page, Post } from './records'

/** Totals of a period: fans gained minus lost, views, comments, likes, favourites, homepage visits. */
export interface CreatorStats {
  fensi: number
  liulan: number
  pinglun: number
  zan: number
  shoucang: number
  zhuye: number
}

export interface OverviewStats extends CreatorStats {
  danmu: number
  fenxiang: number
}

/** A point of a line chart; `dateriqi` is the label of its day. */
export interface TrendPoint {
  dateriqi: string
  num: number
}

export type WorkStatsItem = Pick<OverviewStats, 'liulan' | 'zan' | 'pinglun' | 'shoucang' | 'fenxiang'>

export interface CreatorOverview {
  /** The metric shown in `report`. */
  metric: keyof OverviewStats
  stats: OverviewStats
  report: TrendPoint[]
  topWork?: Post & WorkStatsItem
}

export interface FansAnalysis {
  stats: { fensizongnum: number; xinzengnum: number; quguannum: number; jinzengnum: number }
  report: TrendPoint[]
}

interface WorksQuery {
  days?: number
  type?: string
  pageSize?: number
  /** Starts at 0. */
  page?: number
}

interface WorksReply {
  works: (Post & { stats: WorkStatsItem })[]
  hasMore: boolean
}

/** "/open/creator": the user's statistics and works as a creator. */
export const creatorApi = {
  getDashboard: (days?: number) =>
    http.get<{ user: { nickname: string; avatar: string; status: string }; stats: CreatorStats }>(
      '/open/creator/dashboard',
      { days: days || 7 },
    ),

  /** Popular posts of all users. Pages start at 0. */
  getHotWorks: (page?: number) => http.get<Page<Post>>('/open/creator/works', { page: page || 0 }),

  getOverview: (days?: number, metric?: string) =>
    http.get<CreatorOverview>('/open/creator/overview', { days: days || 7, metric: metric || 'fensi' }),

  getWorksAnalysis: (days?: number, page?: number, pagetype?: string) =>
    http.get<WorksReply>('/open/creator/works-analysis', {
      days: days || 7,
      page: page || 0,
      pagetype: pagetype || '',
    }),

  getWorksStats: ({ days, type, pageSize, page }: WorksQuery) =>
    http.get<WorksReply>('/open/creator/works/stats', {
      days: days || 7,
      type: type || 'all',
      pageSize: pageSize || 10,
      page: page || undefined,
    }),

  /** `metric`: "total", "new", "lost" or "net". */
  getFansAnalysis: (days?: number, metric?: string) =>
    http.get<FansAnalysis>('/open/creator/fans-analysis', { days: days || 7, metric: metric || 'total' }),

  setWorkTop: (id: Id, isTop: boolean) =>
    http.post<null>('/open/creator/works/top', { id, top: isTop ? 1 : 0 }),

  deleteWork: (id: Id, type?: string) =>
    http.post<null>('/open/creator/works/delete', { id, type: type || 'lord' }),
}

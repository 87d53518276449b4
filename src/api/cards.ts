import { http, type RequestOptions } from '@/utils/request'
import type { MatchCandidate } from './chat'
import type { Id } from './records'

export interface CardRainStat {
  participantCount: number
  todayConnectCount: number
}

/** How much is known for certain about a user. */
export interface ErankProfile {
  /** "E0" to "E5". */
  effectiveLevel: string
  levelName: string
  levelDesc: string
  levelIcon: string
}

const SILENT = { silent: true }

/** The rain of business cards: whom one could meet. */
export const cardRainApi = {
  getStat: (options?: RequestOptions) => http.get<CardRainStat>('/open/mine/card/stat', {}, options),

  /** How many matches are left today. */
  getQuota: () => http.get<{ remain: number }>('/open/mine/card/match/quota', {}, SILENT),

  /** One user as a match shows them; this uses none. */
  getMatch: (userId: Id) =>
    http.get<MatchCandidate>('/open/mine/card/match', { userId }, { errorToast: false }),

  getLevel: (userId: Id) => http.get<ErankProfile>('/open/erank/profile', { userId }, SILENT),
}

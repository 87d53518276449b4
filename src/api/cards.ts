import { http, type RequestOptions } from '@/utils/request'
import type { MatchCandidate } from './chat'
import type { Id } from './records'

export interface CardRainStat {
  participantCount: number
  todayConnectCount: number
}

/** Trust level of a user, from their profile and verifications. */
export interface ErankProfile {
  /** "E0" to "E5". */
  effectiveLevel: string
  levelName: string
  levelDesc: string
  levelIcon: string
}

const SILENT = { silent: true }

/** The "card rain" (名片雨): matches the user with people to meet. */
export const cardRainApi = {
  getStat: (options?: RequestOptions) => http.get<CardRainStat>('/open/mine/card/stat', {}, options),

  /** Number of matches left today. */
  getQuota: () => http.get<{ remain: number }>('/open/mine/card/match/quota', {}, SILENT),

  /** A single user as a match result. Doesn't count against the quota. */
  getMatch: (userId: Id) =>
    http.get<MatchCandidate>('/open/mine/card/match', { userId }, { errorToast: false }),

  getLevel: (userId: Id) => http.get<ErankProfile>('/open/erank/profile', { userId }, SILENT),
}

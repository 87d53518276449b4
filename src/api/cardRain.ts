import { http, type RequestOptions } from '@/utils/request'

export interface CardRainStat {
  participantCount: number
  todayConnectCount: number
}

/** The figures above the rain of business cards. */
export const cardRainApi = {
  getStat: (options?: RequestOptions) => http.get<CardRainStat>('/open/mine/card/stat', {}, options),
}

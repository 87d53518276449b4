import { postOnce } from '@/utils/request/postOnce'

export interface ReportRequest {
  /** "lord" for a post, "user" or "group". */
  type: string
  targetId: number
  reason: string
  description: string
}

export const sendReport = (report: ReportRequest) => postOnce<null>('/open/mine/report', report)

import { http } from '@/utils/request'

export interface ReportRequest {
  /** "lord" for a post, "user" or "group". */
  type: string
  targetId: number
  reason: string
  description: string
}

export const sendReport = (report: ReportRequest, clientId: string) =>
  http.post<null>('/open/mine/report', { ...report, clientId })

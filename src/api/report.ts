import { http } from '@/utils/request'
import { sendOnce } from '@/utils/request/postOnce'

export interface ReportRequest {
  /** "lord" for a post, "user" or "group". */
  type: string
  targetId: number
  reason: string
  description: string
}

export const sendReport = (report: ReportRequest, clientId: string) =>
  sendOnce(['report', report], clientId, (clientId) =>
    http.post<null>('/open/mine/report', { ...report, clientId }),
  )

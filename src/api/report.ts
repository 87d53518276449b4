/*
 * Posts a complaint about content, a user or a group, with the client ID that `sendWithClientId`
 * hands to its callback.
 */
import { http } from '@/utils/request'
import { sendWithClientId } from '@/utils/request/idempotency'

export interface ReportRequest {
  /** "lord" (published content), "user" or "group". */
  type: string
  targetId: number
  reason: string
  description: string
}

export const sendReport = (report: ReportRequest, clientId: string) =>
  sendWithClientId(['report', report], clientId, (clientId) =>
    http.post<null>('/open/mine/report', { ...report, clientId }),
  )

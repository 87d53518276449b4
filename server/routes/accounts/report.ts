/*
 * Takes reports from logged-in users: a type, the id of what is reported, a reason and an optional
 * description, stored by `addReport`.
 */
import type { Routes } from '../../context'
import { id, text } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import { fail } from '../../http/reply'
import { addReport, isReportType } from '../../services/reports'
import { TEXT_LIMITS } from '#shared/textLimits'

/** "/open/mine/report": reports of content and users. */
export const reportRoutes: Routes = (app, context) => {
  app.post('/open/mine/report', perMinute(10), (request) =>
    idempotent(context, request, () => {
      // `fail` stands where a value is expected, so it has to throw; otherwise its result would be
      // stored as type or reason.
      const type = text(request, 'type', 20)
      addReport(context, requireUser(request), {
        type: isReportType(type) ? type : fail(400, '参数错误'),
        target_id: id(request, 'targetId'),
        reason: text(request, 'reason', 50) || fail(400, '请选择举报原因'),
        info: text(request, 'description', TEXT_LIMITS.report.text),
      })
    }),
  )
}

/*
 * Lists the exhibitions a user plans to visit, removes one from the plan, and exports chosen ones
 * as an Excel file. A plan is kept as 'collect' marks, so removing an entry clears the user's mark
 * and not the exhibition.
 */
import type { Routes } from '../../context'
import { id, ids } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { pagesFrom1 } from '../../http/paging'
import { userTimeFormat } from '../../http/userTimeFormat'
import { fail } from '../../http/reply'
import { clearMarks } from '../../services/content/marks'
import { planSheet } from '../../services/exhibitions/planSheet'
import { chosenPlans, plans } from '../../services/exhibitions/plans'

const XLSX_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
/**
 * Percent-encoded, because an HTTP header can't carry Chinese characters as they are;
 * `filename*=UTF-8''` below tells the browser to decode it.
 */
const FILE_NAME = encodeURIComponent('展会计划表.xlsx')

/** "/open/mine/plan": exhibitions that the user plans to visit. */
export const planRoutes: Routes = (app, context) => {
  app.get('/open/mine/plan', (request) => plans(context, requireUser(request), pagesFrom1(request)))

  app.post('/open/mine/plan/delete', (request) => {
    clearMarks(context, requireUser(request), 'collect', [id(request, 'id')])
  })

  app.get('/open/mine/plan/export', perMinute(20), async (request, reply) => {
    // For this download, the app recognises a missing login only by the HTTP status.
    if (!request.userId) return reply.code(401).type('text/plain; charset=utf-8').send('请先登录后再下载')

    // Ids that are no longer in the plan drop out, and the rest is exported. Only when none is
    // left does the request fail.
    const selected = chosenPlans(context, request.userId, ids(request, 'ids'))
    if (!selected.length) fail(404, '所选展会已不在计划中')
    return reply
      .headers({
        'content-type': XLSX_TYPE,
        'content-disposition': `attachment; filename*=UTF-8''${FILE_NAME}`,
      })
      .send(await planSheet(selected, userTimeFormat(request)))
  })
}

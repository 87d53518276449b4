/*
 * Connects the creator pages to the statistics and works services. Every route calls requireUser
 * and passes that user on, so the services know on whose behalf they act. The handlers only read
 * and limit parameters; what a user may pin or delete is decided in the services.
 */
import type { FastifyRequest } from 'fastify'
import type { Routes } from '../../context'
import { flag, id, text, integer } from '../../http/input'
import { requireUser } from '../../http/login'
import { pagesFrom0 } from '../../http/paging'
import { dashboard, fansAnalysis, isMetric, overview } from '../../services/creator/stats'
import { deleteWork, mostLikedPosts, ownWorks, pinWork } from '../../services/creator/works'

const WEEK_DAYS = 7
const YEAR_DAYS = 365

/**
 * The period shared by the statistics routes: 7 days by default, from 1 up to 365.
 */
const periodDays = (request: FastifyRequest): number => integer(request, 'days', WEEK_DAYS, 1, YEAR_DAYS)

/** "/open/creator": a creator's statistics and works. */
export const creatorRoutes: Routes = (app, context) => {
  app.get('/open/creator/dashboard', (request) =>
    dashboard(context, requireUser(request), periodDays(request)),
  )

  app.get('/open/creator/overview', (request) => {
    const metric = text(request, 'metric')
    // A missing or unknown metric becomes 'fensi', so overview only receives names that isMetric
    // accepts. The fans route below passes its text on unchecked.
    return overview(context, requireUser(request), periodDays(request), isMetric(metric) ? metric : 'fensi')
  })

  app.get('/open/creator/fans-analysis', (request) =>
    fansAnalysis(context, requireUser(request), periodDays(request), text(request, 'metric')),
  )

  app.get('/open/creator/works', (request) =>
    mostLikedPosts(context, requireUser(request), pagesFrom0(request, 'page', 20)),
  )

  // Both paths get the same handler. The kind of work is read from 'type', and from 'pagetype' if
  // that is empty.
  for (const path of ['/open/creator/works/stats', '/open/creator/works-analysis'])
    app.get(path, (request) => {
      const [me, type] = [requireUser(request), text(request, 'type') || text(request, 'pagetype')]
      return ownWorks(context, me, type, periodDays(request), pagesFrom0(request, 'page'))
    })

  app.post('/open/creator/works/top', (request) =>
    pinWork(context, requireUser(request), id(request, 'id'), flag(request, 'top')),
  )

  app.post('/open/creator/works/delete', (request) =>
    deleteWork(context, requireUser(request), id(request, 'id')),
  )
}

import type { Routes } from '../context'
import { number, text } from '../http/input'
import { viewer } from '../http/login'
import { pagesFrom1 } from '../http/paging'
import { listActivities } from '../services/activities/lists'

/** "/open/api/activity": activities. */
export const activityRoutes: Routes = (app, context) => {
  app.get('/open/api/activity/list', (request) => {
    const position = { latitude: number(request, 'latitude'), longitude: number(request, 'longitude') }
    const filter = { city: text(request, 'city', 20), ...position }
    return listActivities(context, viewer(request), filter, pagesFrom1(request, 10))
  })
}

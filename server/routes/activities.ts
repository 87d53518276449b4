/*
 * Serves activities: the list with its filters, details, types and tabs, buddies, participants and
 * the sign-up. The handlers turn query and body into typed values and leave the rules to the
 * services. Reading goes through `viewer`, signing up through `requireUser`.
 */
import type { FastifyRequest } from 'fastify'
import type { Point } from '../../src/utils/location/distance'
import type { Routes } from '../context'
import { id, json, number, optionalId, text } from '../http/input'
import { perMinute } from '../http/limits'
import { requireUser, viewer } from '../http/login'
import { once } from '../http/once'
import { pagesFrom1 } from '../http/paging'
import { listBuddies, listOffers } from '../services/activities/buddies'
import { activityDetail } from '../services/activities/detail'
import { listActivities } from '../services/activities/lists'
import { listParticipants } from '../services/activities/participants'
import { signUp } from '../services/activities/signUp'
import { activityTags, activityType, activityTypes } from '../services/activities/types'

const position = (request: FastifyRequest): Point => ({
  latitude: number(request, 'latitude'),
  longitude: number(request, 'longitude'),
})

/** Undefined for a viewer who doesn't say where they are. */
function viewpoint(request: FastifyRequest): Point | undefined {
  // A missing coordinate and a 0 both count as unknown, and one of them is enough: latitude 31.2
  // with longitude 0 gives undefined. The services then get no point to measure a distance from.
  const point = position(request)
  return point.latitude && point.longitude ? point : undefined
}

/** "/open/api/activity": activities. */
export const activityRoutes: Routes = (app, context) => {
  app.get('/open/api/activity/list', (request) => {
    // The list takes the raw position, so its filter has both coordinates even where `viewpoint`
    // would give undefined.
    const filter = {
      tab: text(request, 'tab', 20),
      tagId: optionalId(request, 'tagId'),
      typeId: optionalId(request, 'typeId'),
      city: text(request, 'city', 20),
      dateStart: text(request, 'dateStart', 20),
      dateEnd: text(request, 'dateEnd', 20),
      sort: text(request, 'sort', 20),
      ...position(request),
    }
    return listActivities(context, viewer(request), filter, pagesFrom1(request, 10))
  })

  // An id that isn't a number becomes NaN and then 0, so the service is handed a number in every
  // case.
  app.get<{ Params: { id: string } }>('/open/api/activity/detail/:id', (request) =>
    activityDetail(context, viewer(request), Number(request.params.id) || 0, viewpoint(request)),
  )

  // One route with two shapes of reply: a single type if `typeId` is given, otherwise all types.
  app.get('/open/api/activity/categories', (request) => {
    const typeId = optionalId(request, 'typeId')
    return typeId ? activityType(context, typeId) : activityTypes(context)
  })

  app.get('/open/api/activity/tabs', (request) => activityTags(context, optionalId(request, 'typeId')))

  app.get('/open/api/activity/buddies', (request) => listBuddies(context, viewer(request)))

  app.get('/open/api/activity/dazi-list', (request) =>
    listOffers(
      context,
      viewer(request),
      optionalId(request, 'categoryId'),
      viewpoint(request),
      pagesFrom1(request, 10),
    ),
  )

  // Every value other than "wish", including none, lists those who joined.
  app.get('/open/api/activity/users', (request) =>
    listParticipants(
      context,
      viewer(request),
      id(request, 'activityId'),
      text(request, 'type') === 'wish' ? 'wish' : 'joined',
      pagesFrom1(request),
    ),
  )

  // The user is identified before `once` runs, so a request without a login doesn't reach it.
  app.post('/open/api/activity/signup', perMinute(30), (request) => {
    const me = requireUser(request)
    return once(context, request, () =>
      signUp(
        context,
        me,
        id(request, 'activityId'),
        number(request, 'quantity'),
        json(request, 'registrants'),
      ),
    )
  })
}

/*
 * Registers the HTTP routes for activities and maps each request to one or more service calls. The
 * handlers hold no state: they read the fields through the shared input helpers, pass them on with
 * the context, and return what the service gives back. Writing routes call requireUser first, so
 * nothing is saved without a logged-in user, while routes that merely read mostly pass viewerId
 * along. Publishing and sign-up also go through readSave and idempotent, which stand between the
 * request and the write.
 */
import type { FastifyRequest } from 'fastify'
import type { ActivityForm } from '#shared/activityForm'
import type { Point } from '#shared/distance'
import { TEXT_LIMITS } from '#shared/textLimits'
import { ACTIVITY_STATE as STATE } from '#shared/states'
import type { Routes } from '../../context'
import {
  flag,
  id,
  isSent,
  json,
  number,
  optionalId,
  optionalNumber,
  rawText,
  text,
  integer,
} from '../../http/input'
import { LONG_TEXT, perMinute } from '../../http/rateLimits'
import { requireUser, viewerId } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import { MAX_HEAVY_PAGE_SIZE, pagesFrom1 } from '../../http/paging'
import { readSave } from '../../http/saves'
import { timeText } from '../../time'
import { setHidden } from '../../services/accounts/users'
import { listBuddies, listBuddyOffers } from '../../services/activities/buddies'
import { activityDetail } from '../../services/activities/detail'
import { listActivities } from '../../services/activities/lists'
import { hasJoined, listParticipants } from '../../services/activities/participants'
import { deleteActivity, saveActivity, takeOffline } from '../../services/activities/publishing'
import { signUp } from '../../services/activities/signUp'
import {
  userActivityPage,
  signedUpActivities,
  activityPageSettings,
  setActivityPageCover,
} from '../../services/activities/trail'
import { activityTags, activityType, activityTypes } from '../../services/activities/types'
import { storedPoint } from '../../services/places'
import { timeZoneOf } from '../../services/timeZones'

const position = (request: FastifyRequest): Point => ({
  latitude: number(request, 'latitude'),
  longitude: number(request, 'longitude'),
})

/** The viewer's position, or undefined if they don't share it. */
function viewpoint(request: FastifyRequest): Point | undefined {
  // Zero and NaN both count as not shared, since the test is for truthiness. Latitude 31.2 with
  // longitude 0 therefore gives undefined, not half a point.
  const point = position(request)
  return point.latitude && point.longitude ? point : undefined
}

/**
 * Upper bounds for the numbers in the form. A fee of 2,500,000 is stored as 1,000,000 and one of
 * -5 as 0, without an error.
 */
const MAX_GUESTS = 1_000_000
const MAX_YUAN = 1_000_000

/**
 * Collects the publishing form in the shape that saveActivity takes. The times stay text here, so
 * parsing and checking them is left to the service. The fee counts only if the feeType flag is
 * set: an amount sent without the flag becomes 0, so a free activity can't carry a price.
 */
const activityForm = (request: FastifyRequest): ActivityForm => ({
  statusId: integer(request, 'statusId', STATE.draft, STATE.draft, STATE.offline),
  title: text(request, 'title', TEXT_LIMITS.title.activity),
  content: rawText(request, 'content'),
  imgs: rawText(request, 'imgs'),
  categoryId: optionalId(request, 'categoryId'),
  tagNames: text(request, 'tagNames', 20),
  startTime: text(request, 'startTime'),
  endTime: text(request, 'endTime'),
  deadline: text(request, 'deadline'),
  location: text(request, 'location'),
  locationName: text(request, 'locationName'),
  locationLat: number(request, 'locationLat'),
  locationLng: number(request, 'locationLng'),
  exhibitionId: optionalId(request, 'exhibitionId'),
  maxPeople: integer(request, 'maxPeople', 0, 0, MAX_GUESTS),
  feeType: Number(flag(request, 'feeType')),
  feeAmount: flag(request, 'feeType') ? Math.min(MAX_YUAN, Math.max(0, number(request, 'feeAmount'))) : 0,
})

/** "/open/api/activity": lists, details, sign-up and publishing of activities. */
export const activityRoutes: Routes = (app, context) => {
  app.get('/open/api/activity/clock', (request) => {
    const { latitude, longitude } = position(request)
    // The time is given in the zone of the sent position, so two callers in different zones get
    // different texts for the same moment.
    return timeText(context.now(), timeZoneOf(context, storedPoint(latitude, longitude)))
  })

  app.get('/open/api/activity/list', (request) => {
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
    return listActivities(context, viewerId(request), filter, pagesFrom1(request, 10))
  })

  // A path parameter that isn't a number becomes 0 instead of NaN: "abc" asks for activity 0. The
  // routes with a userId do the same.
  app.get<{ Params: { id: string } }>('/open/api/activity/detail/:id', (request) =>
    activityDetail(context, viewerId(request), Number(request.params.id) || 0, viewpoint(request)),
  )

  app.get('/open/api/activity/categories', (request) => {
    const typeId = optionalId(request, 'typeId')
    // One route gives two kinds of answer: a single type, which depends on the viewer, if typeId
    // is sent, and otherwise the list of types, which doesn't.
    return typeId ? activityType(context, viewerId(request), typeId) : activityTypes(context)
  })

  app.get('/open/api/activity/tabs', (request) => activityTags(context, optionalId(request, 'typeId')))

  app.get('/open/api/activity/buddies', (request) => listBuddies(context, viewerId(request)))

  // The page parameter is named here only because the size limit is the argument after it.
  app.get('/open/api/activity/dazi-list', (request) =>
    listBuddyOffers(
      context,
      viewerId(request),
      optionalId(request, 'categoryId'),
      viewpoint(request),
      pagesFrom1(request, 10, 'page', MAX_HEAVY_PAGE_SIZE),
    ),
  )

  // Any type other than "wish", including a missing one, lists those who have joined.
  app.get('/open/api/activity/users', (request) =>
    listParticipants(
      context,
      viewerId(request),
      id(request, 'activityId'),
      text(request, 'type') === 'wish' ? 'wish' : 'joined',
      pagesFrom1(request),
    ),
  )

  app.post('/open/api/activity/signup', perMinute(30), (request) => {
    const me = requireUser(request)
    const activityId = id(request, 'activityId')
    // The sign-up is wrapped in a function because idempotent decides whether it runs. The id and
    // the user are read before that, as isStillValid needs them too.
    const write = () =>
      signUp(context, me, activityId, {
        quantity: number(request, 'quantity'),
        people: json(request, 'registrants'),
        shownFee: optionalNumber(request, 'feeAmount'),
        shownStart: text(request, 'startTime'),
      })
    // Lets idempotent ask whether the user still takes part, since an earlier sign-up may have
    // been undone by the time the same request arrives again.
    return idempotent(context, request, write, { isStillValid: () => hasJoined(context, me, activityId) })
  })

  app.get<{ Params: { userId: string } }>('/open/api/activity/page/:userId', (request) =>
    userActivityPage(context, viewerId(request), Number(request.params.userId) || 0),
  )

  app.get<{ Params: { userId: string } }>('/open/api/activity/history/:userId', (request) =>
    signedUpActivities(context, viewerId(request), Number(request.params.userId) || 0),
  )

  app.get('/open/api/activity/profile', (request) => activityPageSettings(context, requireUser(request)))

  // Saves only what was sent. An empty cover leaves the present one in place, and visibility
  // changes only if isPublic is in the request; without the isSent test, a form that just changes
  // the cover could alter it. The value is negated because the service stores "hidden", not
  // "public".
  app.post('/open/api/activity/profile/save', (request) => {
    const me = requireUser(request)
    const cover = rawText(request, 'coverImage')
    if (cover) setActivityPageCover(context, me, cover)
    if (isSent(request, 'isPublic')) setHidden(context, me, 'trail', !flag(request, 'isPublic'))
  })

  // The id is optional here, unlike for taking offline and deleting, because the same route
  // creates an activity and edits one.
  app.post('/open/api/activity/save', { ...perMinute(30), ...LONG_TEXT }, (request) => {
    const me = requireUser(request)
    return saveActivity(context, me, readSave(request, optionalId(request, 'id')), activityForm(request))
  })

  app.post('/open/api/activity/offline', (request) =>
    takeOffline(context, requireUser(request), id(request, 'id')),
  )

  app.post('/open/api/activity/delete', (request) =>
    deleteActivity(context, requireUser(request), id(request, 'id')),
  )
}

import { textLength, truncate } from '#shared/characters'
import { distanceKm, type Point } from '#shared/distance'
import { HOUR_MS } from '#shared/durations'
import { type ContentRow, linkToContent } from '../content/content'
import { KIND } from '../content/kinds'
import { named } from '../noticeTexts'
import { offerRefundsForNewDates } from './calledOff'
import { knownEvent, placeOf, rememberKnown, timeOf } from './knownEvents'
import { type Guest, MOVED, noticeTypeOf, notifyGuests, subjectOf } from './notifyGuests'
import { isOver } from './periods'
import { ANYTIME, extendRefunds, TICKETS_OF_EVENT } from './refundRights'
import type { TransitionContext } from './transitions'

/**
 * Call it after each change or publication of an event or tour, with the row `before`. If dates or place differ from those
 * that guests and buyers know, they are told, and may have their money back. Changes that are made offline are announced
 * once, when the event is public again.
 */
export function updateBookings(context: TransitionContext, before: ContentRow): void {
  const { db } = context
  const after = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', before.id)!
  if (!after.public) return rememberKnown(context, before)

  const known = knownEvent(before)
  if (before.told) db.run('UPDATE content SET told = NULL WHERE id = ?', after.id)
  const time = timeOf(after) === timeOf(known) ? '' : timeOf(after)
  if (after.kind === KIND.groupTour) {
    if (time) offerRefundsForNewDates(context, after.id, time)
  } else if (known.deleted_at !== null) notifyRevived(context, after)
  else if (!isOver(known, context.now())) offerReturnsAfterMove(context, after, time, newPlace(known, after))
}

/** After a move, unused tickets can be returned until the end. `time` and `place` are "" if they are the same. */
function offerReturnsAfterMove(
  context: TransitionContext,
  event: ContentRow,
  time: string,
  place: string,
): void {
  const changes = [time && `时间改为${time}`, place && `地点改为${place}`].filter(Boolean).join('，')
  if (!changes) return

  extendRefunds(context, event.end_at ?? ANYTIME, TICKETS_OF_EVENT, { id: event.id })
  const organiser = context.db.value<string>('SELECT nickname FROM users WHERE id = ?', event.user_id)!
  const retold = withdrawRecentNews(context, event)
  const newsFor = ({ user_id, hasBlocked }: Guest): string => {
    if (hasBlocked) return MOVED
    const news = retold.has(user_id) ? `更新了安排：${planOf(event)}` : `将${changes}`
    return `的发布者${named(organiser)}${news}`
  }
  const textFor = (guest: Guest): string =>
    `${newsFor(guest)}${guest.tickets ? `，如不便参加，${event.kind === KIND.activity ? '活动' : '展会'}结束前未验票的都可以退票` : ''}`
  notifyGuests(context, event, textFor, () => linkToContent(event), event.user_id)
}

/** Changes within this time are told in a single notice, with the latest plan. */
const RETOLD_MS = HOUR_MS

/** Deletes what guests were told of the event's plan a short while ago, and returns these guests. */
function withdrawRecentNews({ db, now }: TransitionContext, event: ContentRow): Set<number> {
  const told = db.all<{ user_id: number }>(
    `DELETE FROM notices WHERE user_id IN (SELECT buyer_id FROM orders WHERE content_id = :id) AND type = :type
       AND title = '变更通知' AND created_at > :since AND (link = :link OR instr(content, :moved) = 1)
     RETURNING user_id`,
    {
      id: event.id,
      type: noticeTypeOf(event),
      since: now() - RETOLD_MS,
      link: linkToContent(event),
      moved: subjectOf(event, true) + MOVED,
    },
  )
  return new Set(told.map(({ user_id }) => user_id))
}

const planOf = (event: ContentRow): string =>
  [`时间为${timeOf(event)}`, placeOf(event) && `地点为${quotedPlace(placeOf(event))}`]
    .filter(Boolean)
    .join('，')

/** The activity was cancelled because it was offline at its start, and is public again. */
function notifyRevived(context: TransitionContext, event: ContentRow): void {
  if (isOver(event, context.now())) return
  const textFor = ({ tickets, hasBlocked }: Guest): string =>
    `恢复举行${hasBlocked ? '' : `，${planOf(event)}`}${tickets ? '，如不便参加，可随时退票' : ''}`
  notifyGuests(context, event, textFor, () => linkToContent(event), event.user_id)
}

/** Minimum distance of a move. Below it, only the marker on the map was corrected. */
const MIN_MOVE_KM = 0.1

/**
 * The new place, or "" if it is the same. A hotel chain has one name in many places, so address and position
 * count, too.
 */
function newPlace(before: ContentRow, after: ContentRow): string {
  const place = placeOf(after)
  if (place !== placeOf(before)) return place && quotedPlace(place)

  const isElsewhere = before.address && after.address && before.address !== after.address
  const [from, to] = [pointOf(before), pointOf(after)]
  const isFar = from && to && distanceKm(from, to) > MIN_MOVE_KM
  if (!isElsewhere && !isFar) return ''
  return after.address && after.address !== place
    ? quotedPlace(place, after.address)
    : `${quotedPlace(place)}（地图位置有变动）`
}

const MAX_PLACE_CHARS = 20

/** Short and in quotes, so that an organiser can't write messages in the app's name. */
function quotedPlace(place: string, address = ''): string {
  const [name, street] = [place, address].map((text) =>
    textLength(text) > MAX_PLACE_CHARS ? `${truncate(text, MAX_PLACE_CHARS)}…` : text,
  )
  return named(street ? `${name}（${street}）` : name)
}

const pointOf = ({ lat, lng }: ContentRow): Point | null =>
  lat === null || lng === null ? null : { latitude: lat, longitude: lng }

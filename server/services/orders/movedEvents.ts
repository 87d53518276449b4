import { textLength, truncate } from '#shared/characters'
import { distanceKm, type Point } from '#shared/distance'
import { HOUR_MS } from '#shared/durations'
import type { ContentRow } from '../content/content'
import { KIND } from '../content/kinds'
import { named } from '../noticeTexts'
import { announceNewDates } from './calledOff'
import { knownEvent, placeOf, rememberKnown, timeOf } from './knownEvents'
import { type Guest, notifyGuests } from './notifyGuests'
import { isOver } from './periods'
import { extendRefunds, TICKETS_OF_EVENT } from './refundRights'
import type { TransitionContext } from './transitions'

/** Check-ins before the start are cleared if it moves by this much. A late start doesn't let anybody return a used ticket. */
const NEW_START_MS = 6 * HOUR_MS

/** Changes within this time are told in a single notice, with the latest plan. */
const RETOLD_MS = HOUR_MS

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
    if (time) announceNewDates(context, known, after)
  } else if (!isOver(known, context.now())) announceMove(context, known, after, time)
}

/** After a move, unused tickets can be returned until the end, the old or the new one. `time` is "" if it is the same. */
function announceMove(context: TransitionContext, known: ContentRow, event: ContentRow, time: string): void {
  const place = newPlace(known, event)
  const changes = [time && `时间改为${time}`, place && `地点改为${place}`].filter(Boolean).join('，')
  if (!changes) return

  const { db, now } = context
  const { id } = event
  const [start, newStart] = [known.start_at ?? 0, event.start_at ?? 0]
  if (start > now() && Math.abs(newStart - start) >= NEW_START_MS)
    db.run('UPDATE orders SET used_at = NULL WHERE content_id = ?', id)
  extendRefunds(context, Math.max(known.end_at ?? 0, event.end_at ?? 0), TICKETS_OF_EVENT, { id })

  const organiser = db.value<string>('SELECT nickname FROM users WHERE id = ?', event.user_id)!
  const retold = withdrawRecentNews(context, event)
  const newsFor = ({ user_id, hasBlocked }: Guest): string => {
    if (hasBlocked) return '时间或地点有变动，请查看您的预订'
    const news = retold.has(user_id) ? `更新了安排：${planOf(event)}` : `将${changes}`
    return `的发布者${named(organiser)}${news}`
  }
  const advice = `，如不便参加，${event.kind === KIND.activity ? '活动' : '展会'}结束前未验票的都可以退票`
  const textFor = (guest: Guest): string => `${newsFor(guest)}${guest.tickets ? advice : ''}`
  notifyGuests(context, event, textFor, { actor_id: event.user_id, isPlan: true })
}

/** Deletes what guests were told of the event's plan a short while ago, and returns these guests. */
function withdrawRecentNews({ db, now }: TransitionContext, { id }: ContentRow): Set<number> {
  const told = db.column(
    "DELETE FROM notices WHERE about_id = ? AND title = '变更通知' AND created_at > ? RETURNING user_id",
    id,
    now() - RETOLD_MS,
  )
  return new Set(told)
}

const planOf = (event: ContentRow): string =>
  [`时间为${timeOf(event)}`, placeOf(event) && `地点为${quotedPlace(placeOf(event))}`]
    .filter(Boolean)
    .join('，')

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

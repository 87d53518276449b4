/*
 * Turns activity ids into the list items that clients show. `activitiesOf` loads all rows with one
 * query, which already gathers the avatars of guests and of users who marked an activity as JSON
 * arrays, and `activityItem` then only has to format each row. The helpers for tags, distance,
 * avatars and the end of sign-up are exported, so that other services can apply the same rules to
 * rows of their own.
 */
import { distanceText, type Point } from '#shared/distance'
import { listTime } from '#shared/activityTime'
import type { Context } from '../../context'
import { mediaUrl, mediaUrls } from '../../http/media'
import { parseTime, timeText, type TimeZone } from '../../time'
import { isNamed } from '../accounts/anonymity'
import { firstPicture } from '../content/content'
import { ACTIVE_SIGNUP } from './companions'

interface ActivityRow {
  id: number
  status: number
  title: string
  imgs: string
  place: string | null
  address: string | null
  lat: number | null
  lng: number | null
  start_at: number | null
  end_at: number | null
  zone: TimeZone
  collects: number
  sold: number
  tags: string | null
  tagNames: string | null
  deadline: string | null
  /**
   * Comes from JSON as it was stored, so it can be text at runtime. Null and 0 mean that places
   * are unlimited.
   */
  maxPeople: number | null
  category: string | null
  nickname: string
  avatar: string | null
  /**
   * Both samples are JSON arrays as text. Without a match they are "[]", not null, so `avatarUrls`
   * can parse them unchecked.
   */
  followers: string
  guests: string
}

const MAX_GUEST_AVATARS = 3
const MAX_COLLECTOR_AVATARS = 5
/** Latest sign-ups or favourites that are searched for avatars: more than are shown, since some users are anonymous. */
const MAX_SAMPLED = 12

/**
 * This is applied after the sampling, so fewer avatars than the maximum may appear even if older
 * entries would qualify.
 */
const SHOWN = `g.avatar IS NOT NULL AND ${isNamed('g')}`

/**
 * The innermost queries cut to the latest entries before users are joined and filtered, which
 * bounds the work for activities with many sign-ups. Guests are read DISTINCT, since one buyer can
 * have several orders for the same activity.
 */
const COLUMNS = `
  c.id, c.status, c.title, c.imgs, c.place, c.address, c.lat, c.lng, c.start_at, c.end_at, c.zone, c.collects, c.sold,
  c.data ->> 'tags' AS tags, c.data ->> 'tagNames' AS tagNames, c.data ->> 'deadline' AS deadline, c.data ->> 'maxPeople' AS maxPeople,
  category.name AS category, u.nickname, u.avatar, 
  (SELECT json_group_array(avatar) FROM (SELECT g.avatar
     FROM (SELECT user_id FROM marks WHERE kind = 'collect' AND target_id = c.id ORDER BY at DESC LIMIT ${MAX_SAMPLED}) m
     JOIN users g ON g.id = m.user_id WHERE ${SHOWN} LIMIT ${MAX_COLLECTOR_AVATARS})) AS followers,
  (SELECT json_group_array(avatar) FROM (SELECT DISTINCT g.avatar
     FROM (SELECT buyer_id FROM orders WHERE content_id = c.id AND ${ACTIVE_SIGNUP}
       ORDER BY id DESC LIMIT ${MAX_SAMPLED}) o JOIN users g ON g.id = o.buyer_id
     WHERE ${SHOWN} LIMIT ${MAX_GUEST_AVATARS})) AS guests`

/** Activities as list items, in the order of `ids`, with their distance from the `viewpoint`. */
export function activitiesOf(
  { db, now }: Context,
  me: number,
  ids: number[],
  viewpoint?: Point,
): ActivityItem[] {
  // `json_each` gives each id its array index as `key`, so [7, 3] comes back as 7, then 3. Ids
  // without a content row or author drop out, while a missing category is kept by the LEFT JOIN
  // and becomes "".
  const rows = db.all<ActivityRow>(
    `SELECT ${COLUMNS} FROM json_each(:ids) listed JOIN content c ON c.id = listed.value
     JOIN users u ON u.id = c.user_id LEFT JOIN dics category ON category.id = c.cat_id ORDER BY listed.key`,
    { me, ids: JSON.stringify(ids) },
  )
  return rows.map((row) => activityItem(row, now(), viewpoint))
}

export type ActivityItem = ReturnType<typeof activityItem>

function activityItem(row: ActivityRow, now: number, from?: Point) {
  const category = row.category ?? ''
  // The first 16 characters end at the minutes, as in "2026-03-05 19:30", on the clock of the
  // activity's own zone.
  const startTime = timeText(row.start_at, row.zone).slice(0, 16)
  return {
    id: row.id,
    title: row.title,
    startTime,
    endTime: timeText(row.end_at, row.zone).slice(0, 16),
    showTime: listTime(startTime),
    startAt: row.start_at,
    endAt: row.end_at,
    tags: tagsOf(row, category),
    categoryName: category,
    distance: distanceTo(row, from),
    location: row.place ?? row.address ?? '',
    locationName: row.place ?? '',
    locationLat: row.lat,
    locationLng: row.lng,
    coverImage: mediaUrl(firstPicture(row)),
    imgs: mediaUrls(row.imgs),
    authorName: row.nickname,
    authorAvatar: mediaUrl(row.avatar),
    statusId: row.status,
    canSignUp: canSignUp(row, now),
    wishAvatars: avatarUrls(row.followers),
    wishCount: row.collects,
    joinedAvatars: avatarUrls(row.guests),
    joinedCount: row.sold,
    maxPeople: Number(row.maxPeople) || 0,
  }
}

/** The tag of an activity, or else its category. A custom tag, which has no id, is only shown to the organiser. */
export const tagsOf = (
  { tags, tagNames }: { tags?: string | null; tagNames?: string | null },
  category: string,
): string[] => ((tags && tagNames) || category).split(',').filter(Boolean)

/** The distance as text; "" if one of the positions is unknown. */
export const distanceTo = ({ lat, lng }: { lat: number | null; lng: number | null }, from?: Point): string =>
  from && lat !== null && lng !== null ? distanceText(from, { latitude: lat, longitude: lng }) : ''

export const avatarUrls = (json: string): string[] => (JSON.parse(json) as string[]).map(mediaUrl)

/** Sign-up is open until the deadline, by default the activity's end, as long as there are places. */
const canSignUp = (row: ActivityRow, now: number): boolean =>
  now < (signUpEnd(row) ?? 0) && (!row.maxPeople || row.sold < row.maxPeople)

interface SignUpTimes {
  deadline?: string | null
  end_at: number | null
  zone: TimeZone
}

/**
 * The deadline is stored as text without a zone, so it has to be read in the activity's zone. The
 * result is null if there is neither a deadline nor an end; `canSignUp` takes that as closed,
 * since no time is before 0.
 */
export const signUpEnd = ({ deadline, end_at, zone }: SignUpTimes): number | null =>
  parseTime(deadline ?? '', zone) ?? end_at

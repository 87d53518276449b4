// Guests know an event as it was last public. While it is offline, its organiser may try out other dates or
// places; wallet, door, refunds and notices go by `content.told` until the event is public again.
import { periodTime } from '#shared/activityTime'
import type { Context } from '../../context'
import { timeText } from '../../time'
import type { ContentRow } from '../content/content'
import { KIND } from '../content/kinds'

type KnownColumn = 'start_at' | 'end_at' | 'zone' | 'place' | 'address' | 'lat' | 'lng'

/** `content.told` as an object. */
interface Told extends Pick<ContentRow, KnownColumn> {
  offline_at: number
  /** Only from earlier versions, which cancelled activities that were offline at their start. */
  deleted_at?: number
}

const knownColumn = (name: KnownColumn): string => `iif(told IS NULL, ${name}, told ->> '${name}') AS ${name}`

/**
 * SQL: the table `content` as guests know it. Their queries say `JOIN ${KNOWN_EVENTS} c`. `offline_at`: since when a
 * published event has been offline.
 */
export const KNOWN_EVENTS = `(SELECT id, kind, user_id, cat_id, title, imgs, data, sold,
    ${(['start_at', 'end_at', 'zone', 'place', 'address'] as const).map(knownColumn).join()},
    told ->> 'offline_at' AS offline_at, ifnull(deleted_at, told ->> 'deleted_at') AS deleted_at
  FROM content)`

/** Columns of `KNOWN_EVENTS` that lists of orders and tickets show. */
export type ShownEvent = Pick<ContentRow, 'imgs' | 'place' | 'address' | 'start_at' | 'end_at' | 'zone'>

/** A row of `content` as guests know it. */
export const knownEvent = (row: ContentRow): ContentRow => ({
  ...row,
  ...(JSON.parse(row.told ?? '{}') as Partial<Told>),
})

/** Call it when a published event or tour goes offline, or is changed offline, with its last public row. */
export function rememberKnown({ db, now }: Pick<Context, 'db' | 'now'>, row: ContentRow): void {
  if (row.told !== null || row.published_at === null) return
  const { id, start_at, end_at, zone, place, address, lat, lng } = row
  const told: Told = { start_at, end_at, zone, place, address, lat, lng, offline_at: now() }
  db.run('UPDATE content SET told = ? WHERE id = ?', JSON.stringify(told), id)
}

/** The displayed time. Exhibitions last whole days. */
export function timeOf({
  kind,
  start_at,
  end_at,
  zone,
}: Pick<ContentRow, 'kind' | 'start_at' | 'end_at' | 'zone'>): string {
  const [start, end] = [start_at, end_at].map((ms) => timeText(ms, zone))
  return kind === KIND.activity
    ? periodTime(start.slice(0, 16), end.slice(0, 16))
    : [start, end]
        .filter(Boolean)
        .map((time) => time.slice(0, 10))
        .join('至')
}

export const placeOf = ({ place, address }: Pick<ContentRow, 'place' | 'address'>): string =>
  place || address || ''

import { DAY_MS } from '#shared/durations'
import type { Context } from '../context'
import { timeZoneAt } from '../db/timeZoneAt'
import { parseTime, type TimeZone } from '../time'
import { CHOICE } from './choices'
import type { ContentRow } from './content/content'

type Place = Partial<Pick<ContentRow, 'lat' | 'lng' | 'region_id'>>

/** The time zone of a point, or else of a region. A country has that of its first city. */
export function timeZoneOf({ db }: Pick<Context, 'db'>, { lat, lng, region_id }: Place): TimeZone {
  if (typeof lat === 'number' && typeof lng === 'number') return timeZoneAt(lat, lng)
  if (!region_id) return null
  const city = db.get<{ lat: number; lng: number }>(
    `SELECT lat, lng FROM dics WHERE lat IS NOT NULL
       AND (id = :region OR parent_id IN (:region, (SELECT parent_id FROM dics WHERE id = :region)))
     ORDER BY id = :region DESC, parent_id = :region DESC, id LIMIT 1`,
    { region: region_id },
  )
  return city ? timeZoneAt(city.lat, city.lng) : null
}

/** The time zone of the city that a text begins with, such as "法兰克福机场"; China's if it names none. */
export function timeZoneFromText({ db }: Pick<Context, 'db'>, text: string): TimeZone {
  const region_id = db.value(
    `SELECT id FROM dics WHERE type = ${CHOICE.region} AND lat IS NOT NULL AND added_by IS NULL AND substr(:text, 1, length(name)) = name
     ORDER BY length(name) DESC LIMIT 1`,
    { text },
  )
  return timeZoneOf({ db }, { region_id })
}

/**
 * SQL conditions for events from `first` to `last`, in the local time of each place; "" means no limit. The
 * query has to select what ends at `:from` or later. Local times differ from China's by less than a day, so
 * most matching events don't need the slow `same_time`.
 */
export function duringDays(now: number, first: string, last: string) {
  const [firstDay, lastDay] = [parseTime(first), parseTime(last)]
  return {
    rules: [
      firstDay !== null && '(end_at >= :firstDay + :aDay OR same_time(end_at, zone, NULL) >= :firstDay)',
      lastDay !== null && '(start_at < :lastDay OR same_time(start_at, zone, NULL) < :lastDay + :aDay)',
    ],
    values: { from: firstDay === null ? now : firstDay - DAY_MS, firstDay, lastDay, aDay: DAY_MS },
  }
}

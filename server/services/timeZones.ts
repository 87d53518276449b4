import { DAY_MS } from '#shared/durations'
import type { Context } from '../context'
import { timeZoneAt } from '../db/timeZoneAt'
import { parseTime, type TimeZone } from '../time'
import { CHOICE } from './choices'
import type { ContentRow } from './content/content'

type Place = Partial<Pick<ContentRow, 'lat' | 'lng' | 'region_id'>>

/** The time zone of a marked point, else of a region: a country has that of the first of its cities. */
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

/** The same in the city with which a text begins, such as "法兰克福机场"; China's where it names none. */
export function timeZoneIn({ db }: Pick<Context, 'db'>, text: string): TimeZone {
  const region_id = db.value(
    `SELECT id FROM dics WHERE type = ${CHOICE.region} AND lat IS NOT NULL AND added_by IS NULL AND substr(:text, 1, length(name)) = name
     ORDER BY length(name) DESC LIMIT 1`,
    { text },
  )
  return timeZoneOf({ db }, { region_id })
}

/**
 * Narrows a list of what is ahead to the days from `first` to `last`, as each place counts them; "" for no limit. Its query
 * begins with what is not over at `:from`. No place is a whole day from China, so only near the limits its clock is read.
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

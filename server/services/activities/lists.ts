import type { Context } from '../../context'
import { MAX_ROWS, type Page, type Paging } from '../../http/paging'
import { KIND } from '../content/kinds'
import { listIds } from '../content/listing'
import { activitiesOf, type ActivityItem } from './activities'

/** What a list is narrowed to, and from where one looks; "" and 0 for nothing. */
export interface ActivityFilter {
  /** With or without "市". */
  city: string
  latitude: number
  longitude: number
}

/** Public activities that are not over at `:now`. */
const AHEAD = `FROM content INDEXED BY content_activities
  WHERE kind = ${KIND.activity} AND public = 1 AND end_at >= :now`

/** The nearest first; without a position the first to begin. A city without any has none: the app looks further. */
export function listActivities(
  context: Context,
  me: number,
  filter: ActivityFilter,
  paging: Paging,
): Page<ActivityItem> {
  const isLocated = Boolean(filter.latitude && filter.longitude)
  const order = isLocated ? 'abs(lat - :latitude) + abs(lng - :longitude), start_at, id' : 'start_at, id'
  const ids = context.db.column(
    `SELECT id ${AHEAD} AND substr(city, 1, length(:city)) = :city ORDER BY ${order} LIMIT ${MAX_ROWS}`,
    { ...filter, now: context.now() },
  )
  const { list, ...page } = listIds(context, me, ids, paging)
  return { ...page, list: activitiesOf(context, list, isLocated ? filter : undefined) }
}

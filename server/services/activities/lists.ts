import type { Context } from '../../context'
import { MAX_ROWS, type Page, type Paging } from '../../http/paging'
import { CHOICE } from '../choices'
import { KIND } from '../content/kinds'
import { listIds } from '../content/listing'
import { NEAREST_CITIES_FIRST } from '../places'
import { duringDays } from '../timeZones'
import { activitiesOf, type ActivityItem } from './activities'

/** Filters of an activity list; "" and 0 mean none. */
export interface ActivityFilter {
  /** "all", "hot" (most favourites first), the name of a tag, or a tag from the user's profile. */
  tab: string
  tagId: number
  typeId: number
  /** A city or province, with or without "市". */
  city: string
  /** Such as "2026-03-05". Without it, activities that are over are left out. */
  dateStart: string
  dateEnd: string
  /** "time" ignores the position; otherwise those in the nearest cities come first, except in "hot". */
  sort: string
  latitude: number
  longitude: number
}

/** Public activities that are not over at `:from`. */
export const NOT_OVER = `FROM content INDEXED BY activities_ahead
  WHERE kind = ${KIND.activity} AND public = 1 AND end_at >= :from`

export function listActivities(
  context: Context,
  me: number,
  filter: ActivityFilter,
  paging: Paging,
): Page<ActivityItem> {
  const { tab, tagId, typeId, city, latitude, longitude } = filter
  const isLocated = Boolean(latitude && longitude)
  const days = duringDays(context.now(), filter.dateStart, filter.dateEnd)
  const rules = [
    city && IN_CITY,
    ...days.rules,
    typeId && 'cat_id = :typeId',
    tagId && `data ->> 'tags' = :tag`,
    !tagId && !['', 'all', 'hot'].includes(tab) && MATCHES_TAB,
  ]
  const ids = context.db.column(
    `SELECT id ${NOT_OVER} AND ${rules.filter(Boolean).join(' AND ') || 'TRUE'} ORDER BY ${orderOf(filter, isLocated)} LIMIT ${MAX_ROWS}`,
    { ...filter, ...days.values, tag: String(tagId) },
  )
  const { list, ...page } = listIds(context, me, ids, paging)
  return { ...page, list: activitiesOf(context, me, list, isLocated ? filter : undefined) }
}

const IN_CITY = `(substr(city, 1, length(:city)) = :city OR city IN (SELECT r.name FROM dics p JOIN dics r ON r.parent_id = p.id
  WHERE p.type = ${CHOICE.region} AND r.type = p.type AND substr(p.name, 1, length(:city)) = :city))`

/** A tag from the user's profile may match no activity's tag, so titles are searched, too. */
const MATCHES_TAB = `(instr(title, :tab) OR data ->> 'tags' <> '' AND instr(data ->> 'tagNames', :tab)
  OR cat_id IN (SELECT id FROM dics WHERE name = :tab))`

function orderOf({ tab, sort }: ActivityFilter, isLocated: boolean): string {
  if (tab === 'hot') return 'collects DESC, start_at, id'
  const isByPlace = isLocated && sort !== 'time'
  return `${isByPlace ? `${NEAREST_CITIES_FIRST}, ` : ''}start_at, id`
}

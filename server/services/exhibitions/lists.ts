import { randomInt } from 'node:crypto'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { MAX_ROWS, type Page, type Paging } from '../../http/paging'
import { dayStart } from '../../time'
import { CHOICE } from '../choices'
import { seededRandom, MAX_SEED } from '../content/homeFeed'
import { KIND } from '../content/kinds'
import { listIds, listPosts } from '../content/listing'
import type { PostItem } from '../content/posts'
import { publishedBy } from '../content/works'
import { NEAREST_CITIES_FIRST } from '../places'
import { duringDays } from '../timeZones'
import { type ExhibitionItem, exhibitionsOf } from './exhibitions'

type ExhibitionPage = Page<ExhibitionItem>

const UPCOMING_MS = 30 * DAY_MS
const MAX_UPCOMING = 30
const MAX_SIMILAR = 6
/** Maximum number of exhibitions that are shuffled for recommendations. */
const MAX_SHUFFLED = 1000
/** How far recommendations are shuffled: a random value makes each exhibition count as up to a week later. */
const MAX_SHUFFLE_MS = 7 * DAY_MS

const MOST_FOLLOWED_FIRST = 'collects DESC, id'
/** What is on comes first, then what starts soonest. */
const SOONEST_FIRST = 'max(start_at, :from), end_at, id'

/** Public exhibitions that aren't over at ":from". Without `INDEXED BY`, SQLite reads all past ones. */
export const NOT_OVER = `FROM content INDEXED BY content_ahead
  WHERE kind = ${KIND.exhibition} AND public = 1 AND end_at >= :from`

function idsNotOver(
  context: Context,
  order: string,
  condition = 'TRUE',
  values = {},
  limit = MAX_ROWS,
): number[] {
  const sql = `SELECT id ${NOT_OVER} AND ${condition} ORDER BY ${order} LIMIT ${limit}`
  return context.db.column(sql, { from: context.now(), ...values })
}

function listExhibitions(context: Context, me: number, ids: number[], paging: Paging): ExhibitionPage {
  const { list, ...page } = listIds(context, me, ids, paging)
  return { ...page, list: exhibitionsOf(context, me, list) }
}

/** Exhibitions that aren't over, those with the most followers first. */
export const ranking = (context: Context, me: number, paging: Paging): ExhibitionPage =>
  listExhibitions(context, me, idsNotOver(context, MOST_FOLLOWED_FIRST), paging)

/**
 * Exhibitions that are on or start soon, in a random order that is the same for one `seed`. Seed 0 starts a new
 * order.
 */
export function recommendExhibitions(
  context: Context,
  me: number,
  seed: number,
  paging: Paging,
): ExhibitionPage & { seed: number } {
  const usedSeed = seed || randomInt(1, MAX_SEED)
  const candidates = context.db.all<{ id: number; at: number }>(
    `SELECT id, max(start_at, :today) AS at ${NOT_OVER} ORDER BY ${SOONEST_FIRST} LIMIT ${MAX_SHUFFLED}`,
    { from: context.now(), today: dayStart(context.now()) },
  )
  const shuffled = candidates
    .map(({ id, at }) => ({ id, at: at + seededRandom(id, usedSeed) * MAX_SHUFFLE_MS }))
    .sort((one, other) => one.at - other.at || one.id - other.id)
  const ids = shuffled.map(({ id }) => id)
  return { ...listExhibitions(context, me, ids, paging), seed: usedSeed }
}

/** Other exhibitions that a visitor may like, those of the same category first. */
export function similarExhibitions(context: Context, me: number, id: number): ExhibitionItem[] {
  const category = context.db.value<number | null>('SELECT cat_id FROM content WHERE id = ?', id) ?? null
  const order = `cat_id IS :category DESC, ${MOST_FOLLOWED_FIRST}`
  const ids = idsNotOver(context, order, 'id <> :id', { id, category }, MAX_SIMILAR * 4)
  return listExhibitions(context, me, ids, { page: 1, size: MAX_SIMILAR, offset: 0 }).list
}

/** Exhibitions that take place today, even before they open or after they close. */
export function ongoing(context: Context, me: number, paging: Paging): ExhibitionPage {
  const ids = idsNotOver(context, MOST_FOLLOWED_FIRST, 'start_at <= :from')
  return listExhibitions(context, me, ids, paging)
}

/** Exhibitions that start within the next 30 days, soonest first. */
export function upcoming(context: Context, me: number): ExhibitionItem[] {
  const soon = dayStart(context.now()) + UPCOMING_MS
  const ids = idsNotOver(context, 'start_at, id', 'start_at > :from AND start_at < :soon', { soon })
  return listExhibitions(context, me, ids, { page: 1, size: MAX_UPCOMING, offset: 0 }).list
}

export interface SearchArea {
  province: string
  city: string
  /** The user's position, or 0 if unknown. */
  latitude: number
  longitude: number
}

const IN_PROVINCE = `region_id IN (SELECT r.id FROM dics p JOIN dics r ON r.parent_id = p.id
  WHERE p.type = ${CHOICE.region} AND r.type = p.type AND substr(p.name, 1, length(:province)) = :province)`

/**
 * Exhibitions in a city or province: those in the nearest cities first, and of these what is on or starts soonest.
 * If there are none, the app searches a larger area.
 */
function idsNear(context: Context, area: SearchArea): number[] {
  const isLocated = area.latitude && area.longitude
  const rules = [area.city && 'substr(city, 1, length(:city)) = :city', area.province && IN_PROVINCE]
  return idsNotOver(
    context,
    isLocated ? `${NEAREST_CITIES_FIRST}, ${SOONEST_FIRST}` : SOONEST_FIRST,
    rules.filter(Boolean).join(' AND ') || undefined,
    area,
  )
}

export function exhibitionsNear(
  context: Context,
  me: number,
  area: SearchArea,
  paging: Paging,
): ExhibitionPage {
  const { list, ...page } = listIds(context, me, idsNear(context, area), paging)
  return {
    ...page,
    list: exhibitionsOf(context, me, list, area.latitude && area.longitude ? area : undefined),
  }
}

/** Like `exhibitionsNear`, as records of the home feed. */
export const exhibitionPostsNear = (
  context: Context,
  me: number,
  area: SearchArea,
  paging: Paging,
): Page<PostItem> => listPosts(context, me, idsNear(context, area), paging)

export function exhibitionsBy(context: Context, me: number, userId: number, paging: Paging): ExhibitionPage {
  const { list, ...page } = publishedBy(context, me, userId, [KIND.exhibition], paging)
  return { ...page, list: exhibitionsOf(context, me, list) }
}

/** Filters of a list. 0 and "" mean any. */
export interface Filter {
  /** Also matches all regions below this one. */
  region: number
  /** "2026-03-05" */
  startDate: string
  endDate: string
  /** Also matches its subcategories. */
  industry: number
  subcategory: number
}

/** Filtered exhibitions, first what is on or starts soonest. Without a start date, past ones are left out. */
export function filteredExhibitions(
  context: Context,
  me: number,
  { region, startDate, endDate, industry, subcategory }: Filter,
  paging: Paging,
): ExhibitionPage {
  const days = duringDays(context.now(), startDate, endDate)
  const rules = [
    ...days.rules,
    region &&
      `region_id IN (WITH RECURSIVE below(id) AS (SELECT :region
         UNION SELECT d.id FROM dics d JOIN below ON d.parent_id = below.id WHERE d.type = ${CHOICE.region})
       SELECT id FROM below)`,
    subcategory && 'cat_id = :subcategory',
    industry && 'cat_id IN (SELECT id FROM dics WHERE id = :industry OR parent_id = :industry)',
  ]
  const values = { ...days.values, region, industry, subcategory }
  const ids = idsNotOver(context, SOONEST_FIRST, rules.filter(Boolean).join(' AND ') || undefined, values)
  return listExhibitions(context, me, ids, paging)
}

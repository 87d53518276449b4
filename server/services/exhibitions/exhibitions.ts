/*
 * Turns exhibition ids into the records that lists show. `exhibitionsOf` reads all rows with one
 * query, then `exhibitionItem` formats each of them without further access to the database.
 * Callers choose, sort and page the ids beforehand; the order they pass is the order they get
 * back. Some values appear under several names in a record, such as `title` and `name`, so a
 * change to one usually concerns the other.
 */
import { distanceText, type Point } from '#shared/distance'
import { daysText } from '#shared/exhibitionDays'
import type { Context } from '../../context'
import { mediaUrl, mediaUrls } from '../../http/media'
import { dateText, type TimeZone } from '../../time'
import { firstPicture } from '../content/content'
import { EXCERPT_SOURCE, excerpt } from '../content/excerpt'
import { COLLECTOR_AVATARS } from '../content/collectors'
import { KIND } from '../content/kinds'

/**
 * One row as `COLUMNS` selects it. `imgs` and `avatars` are still text here; `avatars` holds a
 * JSON array.
 */
interface ExhibitionRow {
  id: number
  status: number
  title: string
  title2: string | null
  body: string
  imgs: string
  city: string | null
  place: string | null
  address: string | null
  lat: number | null
  lng: number | null
  start_at: number | null
  end_at: number | null
  zone: TimeZone
  collects: number
  category: string | null
  leaf: string | null
  avatars: string
}

const MAX_INTRO_CHARS = 100
const MAX_ENGLISH_TITLE_CHARS = 200

/**
 * Relies on the aliases `c`, `leaf` and `top` of the query below. A category with a parent gives
 * the parent's name as `category` and its own as `leaf`; a category without a parent gives its own
 * name as `category` and null as `leaf`.
 */
const COLUMNS = `
  c.id, c.status, c.title, substr(c.data ->> 'title2', 1, ${MAX_ENGLISH_TITLE_CHARS}) AS title2, ${EXCERPT_SOURCE} AS body, c.imgs, c.city, c.place, c.address, c.lat, c.lng,
  c.start_at, c.end_at, c.zone, c.collects,
  CASE WHEN top.id IS NOT NULL THEN leaf.name END AS leaf, ifnull(top.name, leaf.name) AS category,
  ${COLLECTOR_AVATARS} AS avatars`

/** Exhibitions as list records, in the order of `ids`, with their distance from the `viewpoint`. */
export function exhibitionsOf(
  { db, now }: Context,
  me: number,
  ids: number[],
  viewpoint?: Point,
): ExhibitionItem[] {
  // The ids travel as one JSON array, and `listed.key` is the index in it, which keeps the order.
  // An id without a content row drops out through the inner join, so the result can be shorter
  // than `ids`.
  const rows = db.all<ExhibitionRow>(
    `SELECT ${COLUMNS} FROM json_each(:ids) listed JOIN content c ON c.id = listed.value
     LEFT JOIN dics leaf ON leaf.id = c.cat_id LEFT JOIN dics top ON top.id = leaf.parent_id ORDER BY listed.key`,
    { me, ids: JSON.stringify(ids) },
  )
  const today = dateText(now())
  return rows.map((row) => exhibitionItem(row, today, viewpoint))
}

/**
 * Derived from the function, so a field added there reaches the types that extend this one.
 */
export type ExhibitionItem = ReturnType<typeof exhibitionItem>

function exhibitionItem(row: ExhibitionRow, today: string, from?: Point) {
  // Days are those of the exhibition's own time zone, not of the server or the visitor.
  const [startDate, endDate] = [dateText(row.start_at, row.zone), dateText(row.end_at, row.zone)]
  // Drops the suffix for "city" at the end only: "上海市" becomes "上海".
  const cityName = (row.city ?? '').replace(/市$/, '')
  return {
    id: row.id,
    lordid: row.id,
    typeid: KIND.exhibition,
    name: row.title,
    title: row.title,
    title2: row.title2 ?? '',
    coverImage: mediaUrl(firstPicture(row)),
    imgs: mediaUrls(row.imgs),
    followCount: row.collects,
    lick: row.collects,
    showTime: daysText(startDate, endDate, today),
    showtime: [startDate, endDate].filter(Boolean).join(' 至 '),
    stime: startDate,
    etime: endDate,
    startDate,
    endDate,
    location: [cityName, row.place].filter(Boolean).join(' · '),
    place: row.place ?? '',
    addr: row.address ?? '',
    cityName,
    distance:
      from && row.lat !== null && row.lng !== null
        ? distanceText(from, { latitude: row.lat, longitude: row.lng })
        : '',
    intro: excerpt(row.body, MAX_INTRO_CHARS),
    participantAvatars: (JSON.parse(row.avatars) as string[]).map(mediaUrl),
    typename1: row.category ?? '',
    typename2: row.leaf ?? '',
    statusid: row.status,
  }
}

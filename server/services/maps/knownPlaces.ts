import { VISIBILITY } from '#shared/audience'
import { distanceKm, type Point } from '#shared/distance'
import type { Context } from '../../context'
import { contentPhrase } from '../../db/contentWords'
import { CHOICE } from '../choices'
import { KIND } from '../content/kinds'
import { reverseGeocode } from '../places'

/** A city, or a venue of exhibitions and activities. */
export interface KnownPlace extends Point {
  name: string
  /** Empty for a city. */
  address: string
}

/** Bounding box, in degrees. */
export interface BoundingBox {
  south: number
  north: number
  west: number
  east: number
}

const MAX_PLACES = 300
const COLUMNS = 'place AS name, ifnull(address, city) AS address, lat AS latitude, lng AS longitude'
/**
 * Includes the condition of the index `content_places`, so that SQLite uses it. A place named by its address
 * is just a point on the map, not a venue.
 */
const VENUES = `public = 1 AND kind IN(${KIND.exhibition}, ${KIND.activity}) AND place <> ''
  AND power = ${VISIBILITY.all} AND place <> ifnull(address, '')`
/**
 * Takes a venue's position from its oldest record. In later ones, users may have picked a point near the
 * venue, which also gets its name.
 */
const ONCE_PER_NAME = 'GROUP BY place HAVING min(id)'
const CITIES = `SELECT name, '' AS address, lat AS latitude, lng AS longitude FROM dics
  WHERE type = ${CHOICE.region} AND lat IS NOT NULL`

/** Search radius in degrees, about half an hour by car. */
const NEAR_DEGREES = 0.25

export function venuesIn({ db }: Context, box: BoundingBox): KnownPlace[] {
  return db.all(
    `SELECT ${COLUMNS} FROM content WHERE ${VENUES} AND lat BETWEEN :south AND :north AND lng BETWEEN :west AND :east
     ${ONCE_PER_NAME} LIMIT ${MAX_PLACES}`,
    { ...box },
  )
}

export function citiesIn({ db }: Context, box: BoundingBox): KnownPlace[] {
  return db.all(`${CITIES} AND lat BETWEEN :south AND :north AND lng BETWEEN :west AND :east`, { ...box })
}

/** Venues around a point, nearest first. */
export function venuesNear(context: Context, at: Point, count: number): (KnownPlace & { metres: number })[] {
  const { latitude, longitude } = at
  const found = venuesIn(context, {
    south: latitude - NEAR_DEGREES,
    north: latitude + NEAR_DEGREES,
    west: longitude - NEAR_DEGREES,
    east: longitude + NEAR_DEGREES,
  })
  return found
    .map((place) => ({ ...place, metres: Math.round(distanceKm(at, place) * 1000) }))
    .sort((one, other) => one.metres - other.metres)
    .slice(0, count)
}

/** Venues and cities whose name contains `word`. */
export function placesNamed({ db }: Context, word: string, count: number): KnownPlace[] {
  if (!word) return []

  const phrase = contentPhrase([word], [KIND.exhibition, KIND.activity], ['title'])
  const venues = db.all<KnownPlace>(
    `SELECT ${COLUMNS} FROM content
     WHERE id IN (SELECT rowid FROM content_words WHERE content_words MATCH :phrase ORDER BY rowid DESC LIMIT ${MAX_PLACES})
       AND ${VENUES} AND lat IS NOT NULL AND instr(folded(place), folded(:word)) ${ONCE_PER_NAME} LIMIT :count`,
    { phrase, word, count },
  )
  const cities = db.all<KnownPlace>(`${CITIES} AND instr(folded(name), folded(:word)) LIMIT :count`, {
    word,
    count,
  })
  return [...venues, ...cities].slice(0, count)
}

/** Matches what follows the city in a hall's name: "慕尼黑展览中心", "杭州国际博览中心". */
const HALL = /^市? ?(?:新|国际|国家|世界)*(?:会?展|博览|会议)/

/** The city in which a hall must lie, because its name begins with it. Undefined for other places. */
export function cityOfHall({ db }: Context, name: string): KnownPlace | undefined {
  return db.all<KnownPlace>(CITIES).find((city) => {
    const short = city.name.replace(/(?<=..)市$/, '')
    return name.startsWith(short) && HALL.test(name.slice(short.length))
  })
}

/** The venue at a point, if one is known, and its address or region. */
export function addressAt(context: Context, at: Point): { venue: string; address: string } {
  const [nearest] = venuesNear(context, at, 1)
  const isThere = nearest?.metres < 300
  return {
    venue: isThere ? nearest.name : '',
    address: (isThere && nearest.address) || regionAt(context, at),
  }
}

/** Province and city at a point, such as "广东省广州市"; only the city if they have the same name. */
export function regionAt(context: Context, { latitude, longitude }: Point): string {
  const { province = '', city = '' } = reverseGeocode(context, latitude, longitude) ?? {}
  return province === city ? city : province + city
}

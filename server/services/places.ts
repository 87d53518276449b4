import type { Context } from '../context'
import { CHOICE, type Choice } from './choices'

export interface NamedPlace {
  province: string
  city: string
}

/** About the size of a city: a neighbouring one isn't better because it is some streets nearer. */
const CITY_DEGREES = 0.5

/**
 * SQL sort key: distance of a city's nearest venue from a position, in steps of a city. It is the same for a whole
 * city, so that other keys decide within it.
 */
export const NEAREST_CITIES_FIRST = `CAST(min(abs(lat - :latitude) + abs(lng - :longitude))
  OVER (PARTITION BY coalesce(city, id)) / ${CITY_DEGREES} AS INT) NULLS LAST`

/** Coordinates as they are stored: nulls if they are invalid or (0, 0), which means no place. */
export function storedPoint(lat: number, lng: number): { lat: number | null; lng: number | null } {
  const isValid = Math.abs(lat) <= 90 && Math.abs(lng) <= 180 && Boolean(lat || lng)
  return isValid ? { lat, lng } : { lat: null, lng: null }
}

/** Reverse geocoding: the nearest city of the region tree, with its province or, abroad, its country. */
export function reverseGeocode({ db }: Context, latitude: number, longitude: number): NamedPlace | undefined {
  return db.get<NamedPlace>(
    `SELECT replace(region.name, '中国', '') province, city.name city FROM dics city JOIN dics region ON region.id = city.parent_id
     WHERE city.type = :type AND city.lat IS NOT NULL
     ORDER BY pow(city.lat - :latitude, 2) + pow((city.lng - :longitude) * :longitudeScale, 2) LIMIT 1`,
    { type: CHOICE.region, latitude, longitude, longitudeScale: Math.cos((latitude * Math.PI) / 180) },
  )
}

type Region = Choice & { initial: string }

const regionsBelow = ({ db }: Context, parent: number): Region[] =>
  db.all(
    `SELECT id, name, coalesce(initial, '') AS initial FROM dics
     WHERE type = :type AND parent_id = :parent AND added_by IS NULL ORDER BY initial, id`,
    { type: CHOICE.region, parent },
  )

/** The provinces of China, grouped by initial. */
export function provinces(context: Context): Record<string, Choice[]> {
  const china = context.db.value("SELECT id FROM dics WHERE type = ? AND name = '中国'", CHOICE.region) ?? 0
  const groups: Record<string, Choice[]> = {}
  for (const { initial, ...province } of regionsBelow(context, china))
    (groups[initial || '#'] ??= []).push(province)
  return groups
}

export const citiesOf = (context: Context, provinceId: number): Region[] => regionsBelow(context, provinceId)

import type { Context } from '../context'
import { CHOICE } from './choices'

export interface NamedPlace {
  province: string
  city: string
}

/** The nearest city of the region tree and what it lies in: a province, or a country. */
export function placeOfPoint({ db }: Context, latitude: number, longitude: number): NamedPlace | undefined {
  return db.get<NamedPlace>(
    `SELECT replace(region.name, '中国', '') province, city.name city FROM dics city JOIN dics region ON region.id = city.parent_id
     WHERE city.type = :type AND city.lat IS NOT NULL
     ORDER BY pow(city.lat - :latitude, 2) + pow((city.lng - :longitude) * :narrowing, 2) LIMIT 1`,
    { type: CHOICE.region, latitude, longitude, narrowing: Math.cos((latitude * Math.PI) / 180) },
  )
}

import { truncate } from '#shared/characters'
import type { Context } from '../../context'
import { plainText } from '../../http/input'
import { settings } from '../../settings'
import { reverseGeocode } from '../places'
import { addressAt, cityOfHall, type KnownPlace, placesNamed, regionAt, venuesNear } from './knownPlaces'

const REQUEST_TIMEOUT_MS = 8000

/**
 * Queries of the app's map by path: the parameters that the map service gets, and the fallback answer, which may read
 * others, too.
 */
const QUERIES: Record<
  string,
  { parameters: string[]; answer: (context: Context, values: QueryValues) => object }
> = {
  '/ws/place/v1/search': {
    parameters: ['boundary', 'page_size', 'orderby', 'page_index'],
    answer: (context, { boundary }) => ({
      data: venuesNear(context, pointIn(boundary), MAX_RESULTS).map(placeRecord),
    }),
  },
  '/ws/place/v1/suggestion': {
    parameters: ['keyword', 'region', 'page_size'],
    answer(context, { keyword = '', location }) {
      const name = truncate(keyword.trim(), 50)
      const known = placesNamed(context, name, MAX_RESULTS)
      return { data: (known.length ? known : newPlace(context, name, location)).map(placeRecord) }
    },
  },
  '/ws/geocoder/v1/': {
    parameters: ['location', 'get_poi'],
    answer(context, { location }) {
      const { venue, address } = addressAt(context, pointIn(location))
      return { result: { address, formatted_addresses: { recommend: venue || address } } }
    },
  },
}

type QueryValues = Record<string, string>

const MAX_RESULTS = 10

export const isMapQuery = (path: string): boolean => Object.hasOwn(QUERIES, path)

/** Proxy for the map service. Without one, or if it fails, the server answers from its own data. */
export async function queryMap(
  context: Context,
  path: string,
  given: Record<string, unknown>,
): Promise<unknown> {
  const { parameters, answer } = QUERIES[path]
  const valuesOf = (names: string[]): QueryValues =>
    Object.fromEntries(names.filter((name) => name in given).map((name) => [name, plainText(given[name])]))
  const found = await fetchFromService(path, valuesOf(parameters))
  return found ?? { status: 0, message: '', ...answer(context, valuesOf([...parameters, 'location'])) }
}

/**
 * A place that nobody has named yet, such as a hall: it lies at the middle of the map, if the app sends that, or in the city
 * that its name tells. Otherwise a new service, which knows only cities, would have no venues to choose from.
 */
function newPlace(context: Context, name: string, middle?: string): KnownPlace[] {
  const shown = pointIn(middle)
  if (!name || !shown.latitude || !shown.longitude) return []

  const city = cityOfHall(context, name)
  const isElsewhere = city && city.name !== reverseGeocode(context, shown.latitude, shown.longitude)?.city
  const point = isElsewhere ? city : shown
  return [{ ...point, name, address: `${regionAt(context, point)} ${name}`.trim() }]
}

async function fetchFromService(path: string, values: QueryValues): Promise<unknown> {
  if (!settings.mapService) return null

  const query = new URLSearchParams({ ...values, key: settings.mapKey })
  try {
    const reply = await fetch(`${settings.mapService}${path}?${query}`, {
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    })
    return reply.ok ? await reply.json() : null
  } catch (error) {
    console.warn('The map service does not answer:', (error as Error).name) // the message may contain the key
    return null
  }
}

/** The first two numbers of a text such as "nearby(31.2,121.4,1000)". */
function pointIn(text = ''): { latitude: number; longitude: number } {
  const [latitude = 0, longitude = 0] = (text.match(/-?\d+(\.\d+)?/g) ?? []).map(Number)
  return { latitude, longitude }
}

const placeRecord = ({ name, address, latitude, longitude, metres }: KnownPlace & { metres?: number }) => ({
  title: name,
  address,
  location: { lat: latitude, lng: longitude },
  _distance: metres,
})

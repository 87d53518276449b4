import { VISIBILITY } from '#shared/audience'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { CHOICE, type ChoiceNode, choiceTree } from '../choices'
import { NOT_OVER } from './lists'

export interface CityNode extends Omit<ChoiceNode, 'children'> {
  /** Number of exhibitions that aren't over and that everyone may see. */
  count: number
  children: CityNode[]
}

/** Cities of a country with the number of their exhibitions, grouped by province in China. */
export function citiesWithExhibitions(
  context: Context,
  countryId: number,
  includesEmpty: boolean,
): CityNode[] {
  const rows = context.db.all<{ region: number; count: number }>(
    `SELECT region_id AS region, count(*) AS count ${NOT_OVER} AND power = ${VISIBILITY.all} GROUP BY region_id`,
    { from: context.now() },
  )
  const counts = new Map(rows.map(({ region, count }) => [region, count]))

  const counted = ({ children, ...node }: ChoiceNode): CityNode => {
    const inside = shown(children)
    const count = inside.reduce((sum, city) => sum + city.count, counts.get(node.id) ?? 0)
    // A municipality such as 北京市 is a province with only itself as a city. The list shows the city.
    const [only] = children
    const isCity = children.length === 1 && only.name === node.name
    return isCity ? { ...only, count, children: [] } : { ...node, count, children: inside }
  }
  const shown = (nodes: ChoiceNode[]): CityNode[] =>
    nodes.map(counted).filter(({ count }) => includesEmpty || count)

  return shown(choiceTree(context, CHOICE.region, { root: countryId }))
}

interface City {
  id: number
  name: string
  parent_id: number
}

/** Cities of a country. For China, its provinces are included and come last. */
const citiesIn = ({ db }: Context, me: number, countryId: number, addedByOthers: boolean): City[] =>
  db.all(
    `SELECT city.id, city.name, city.parent_id FROM dics city JOIN dics above ON above.id = city.parent_id
     WHERE city.type = :type AND :country IN (city.parent_id, above.parent_id)
       AND (:others OR city.added_by IS NULL OR city.added_by = :me)
     ORDER BY city.parent_id = :country, city.id`,
    { type: CHOICE.region, country: countryId, others: Number(addedByOthers), me },
  )

const shortName = (name: string): string => name.replace(/(?<=..)市$/, '').toLowerCase()

/**
 * Finds the city in an address, or at least the province. "上海市" matches before "上海", and "南京路" isn't a city. Cities
 * added by other users are ignored: such a name could match anybody's address.
 */
export function cityInAddress(
  context: Context,
  me: number,
  countryId: number,
  address: string,
): City | undefined {
  const text = address.toLowerCase()
  const positionOf = ({ name }: City): number => {
    const whole = text.indexOf(name.toLowerCase())
    if (whole >= 0) return whole - text.length
    const short = shortName(name)
    const position = text.indexOf(short)
    const isOtherPlace = /^(?:[省区县镇大]|[东西南北中]?[路街])/.test(text.slice(position + short.length))
    return position < 0 || isOtherPlace ? Infinity : position
  }
  const found = citiesIn(context, me, countryId, false)
    .map((city) => ({ city, position: positionOf(city) }))
    .filter(({ position }) => position < Infinity)
    .sort((one, other) => one.position - other.position || other.city.name.length - one.city.name.length)
    .map(({ city }) => city)
  return found.find(({ parent_id }) => parent_id === found[0].id) ?? found[0]
}

/** Maximum number of cities that a user may add, since every user loads the whole list. */
const MAX_ADDED_CITIES = 100

/** Finds a country's city by name, or adds it. */
export function findOrAddCity(context: Context, me: number, countryId: number, name: string): City {
  const { db } = context
  const isCountry = db.value(
    'SELECT 1 FROM dics country JOIN dics top ON top.id = country.parent_id WHERE country.id = ? AND country.type = ? AND top.parent_id = 0',
    countryId,
    CHOICE.region,
  )
  if (!isCountry) fail(404, '国家不存在')
  if (!/^[\p{L}\p{M}][\p{L}\p{M} .'’·-]+$/u.test(name)) fail(400, '请填写完整城市名')

  const existing = citiesIn(context, me, countryId, true).find(
    (city) => shortName(city.name) === shortName(name),
  )
  if (existing) return existing
  if (db.value('SELECT count(*) FROM dics WHERE added_by = ?', me)! >= MAX_ADDED_CITIES)
    fail(429, `最多新增${MAX_ADDED_CITIES}个城市`)
  const city = { parent_id: countryId, name }
  return { ...city, id: db.insert('dics', { ...city, type: CHOICE.region, added_by: me }) }
}

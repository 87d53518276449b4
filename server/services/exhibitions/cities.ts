import type { Context } from '../../context'
import { dayStart } from '../../http/time'
import { CHOICE, type ChoiceNode, choiceTree } from '../choices'
import { AHEAD } from './lists'

export interface CityNode extends Omit<ChoiceNode, 'children'> {
  /** How many exhibitions are ahead there. */
  count: number
  children: CityNode[]
}

/** The cities of a country, in China below their provinces; those without an exhibition only when asked for. */
export function citiesWithExhibitions(
  context: Context,
  countryId: number,
  includesEmpty: boolean,
): CityNode[] {
  const rows = context.db.all<{ region: number; count: number }>(
    `SELECT region_id AS region, count(*) AS count ${AHEAD} AND power = 0 GROUP BY region_id`,
    { today: dayStart(context.now()) },
  )
  const counts = new Map(rows.map(({ region, count }) => [region, count]))

  const counted = ({ children, ...node }: ChoiceNode): CityNode => {
    const inside = shown(children)
    const count = inside.reduce((sum, city) => sum + city.count, counts.get(node.id) ?? 0)
    // Peking is a province and its only city.
    const isCity = children.length === 1 && children[0].name === node.name
    return { ...node, count, children: isCity ? [] : inside }
  }
  const shown = (nodes: ChoiceNode[]): CityNode[] =>
    nodes.map(counted).filter(({ count }) => includesEmpty || count)

  return shown(choiceTree(context, CHOICE.region, { root: countryId }))
}

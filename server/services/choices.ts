import type { Context } from '../context'

/** Types of choice lists and trees: the values of `dics.type`. */
export const CHOICE = { category: 2, region: 3, profession: 6, industry: 7, activity: 8 } as const

export interface ChoiceNode {
  id: number
  name: string
  children: ChoiceNode[]
}

/** The part of a tree below `root`, at most `depth` levels deep. */
export function choiceTree({ db }: Context, type: number, { root = 0, depth = Infinity } = {}): ChoiceNode[] {
  const rows = db.all<{ id: number; parent_id: number; name: string }>(
    'SELECT id, parent_id, name FROM dics WHERE type = ? ORDER BY sort, id',
    type,
  )
  const nodes = new Map(rows.map(({ id, name }): [number, ChoiceNode] => [id, { id, name, children: [] }]))
  const top: ChoiceNode[] = []
  for (const { id, parent_id } of rows)
    (parent_id === root ? top : nodes.get(parent_id)?.children)?.push(nodes.get(id)!)
  return limitDepth(depth, top)
}

const limitDepth = (depth: number, nodes: ChoiceNode[]): ChoiceNode[] =>
  depth ? nodes.map((node) => ({ ...node, children: limitDepth(depth - 1, node.children) })) : []

export interface Choice {
  id: number
  name: string
}

/** The first level of a tree, or a plain list. */
export const choicesOf = ({ db }: Context, type: number): Choice[] =>
  db.all('SELECT id, name FROM dics WHERE type = ? AND parent_id = 0 ORDER BY sort, id', type)

export const choicesBelow = ({ db }: Context, parent: number): (Choice & { parentId: number })[] =>
  db.all(
    `SELECT id, name, parent_id AS parentId FROM dics
     WHERE type = (SELECT type FROM dics WHERE id = :parent) AND parent_id = :parent ORDER BY sort, id`,
    { parent },
  )

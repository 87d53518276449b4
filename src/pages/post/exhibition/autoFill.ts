import type { ChoiceNode } from '@/api/exhibitionLists'
import type { TreePath } from '@/components/fields/CascaderSheet.vue'
import type { ExhibitionForm } from './exhibitionForm'
import type { AutoFillWarning, ExhibitionAutoFill } from './text/parseExhibitionText'

/** Labels of the fields that a text can fill, in display order. */
export const AUTO_FILL_FIELD_LABELS = {
  title: '标题',
  title2: '英文标题',
  showtime: '时间',
  addr: '地点',
  zhubancompany: '主办',
  period: '周期',
  jijie: '届数',
  listener: '观众',
  partner: '展商',
  showarea: '面积',
  area1: '地区',
  typecode1: '类别',
} as const

export type AutoFillKey = keyof typeof AUTO_FILL_FIELD_LABELS
type TextKey = Exclude<AutoFillKey, 'area1' | 'typecode1'>

const AUTO_FILL_KEYS = Object.keys(AUTO_FILL_FIELD_LABELS) as AutoFillKey[]

export interface ChoiceTrees {
  regions: ChoiceNode[]
  categories: ChoiceNode[]
}

export interface AutoFillResult {
  /** The filled fields, including those whose value stays the same. */
  keys: AutoFillKey[]
  changes: Partial<ExhibitionForm>
  /** What the user should check. Fields that the user has filled in have no warnings. */
  warnings: string[]
}

/** Returns the changes that a text makes to a form. Only a `forced` run replaces the user's input. */
export function autoFillChanges(
  { fields, hints, warnings }: ExhibitionAutoFill,
  form: ExhibitionForm,
  trees: ChoiceTrees,
  forced: boolean,
): AutoFillResult {
  const filled: AutoFillResult = { keys: [], changes: {}, warnings: [] }
  const fill = (key: AutoFillKey, current: string, changes: Partial<ExhibitionForm> | undefined): void => {
    if (!changes || (current.trim() && !forced)) return
    filled.keys.push(key)
    Object.assign(filled.changes, changes)
  }
  const idIn = (path: TreePath): string => String(path[0]?.id ?? '')
  const region = matchRegion(
    hints.regions.map(({ name }) => name),
    trees.regions,
  )
  const category = matchCategory(hints.categories, trees.categories)

  for (const key of AUTO_FILL_KEYS) {
    // The city stays if the country is the same.
    if (key === 'area1')
      fill(key, idIn(form.region), region && { region: isWithin(form.region, region) ? form.region : region })
    else if (key === 'typecode1') fill(key, idIn(form.category), category && { category })
    else fill(key, textOf(form, key), changesFor(form, key, fields[key]?.value))
  }
  const isShown = ({ field }: AutoFillWarning): boolean => !fields[field] || filled.keys.includes(field)
  filled.warnings = warnings.filter(isShown).map(({ text }) => text)
  return filled
}

const isWithin = (path: TreePath, region: TreePath): boolean =>
  region.every(({ id }, level) => String(path[level]?.id) === String(id))

function textOf(form: ExhibitionForm, key: TextKey): string {
  if (key === 'showtime') return form.startDate
  return key === 'addr' ? (form.place?.address ?? '') : form[key]
}

function changesFor(
  form: ExhibitionForm,
  key: TextKey,
  value: string | undefined,
): Partial<ExhibitionForm> | undefined {
  if (!value) return
  if (key === 'showtime') {
    const [startDate, endDate] = value.split(' 至 ')
    return { startDate, endDate }
  }
  if (key !== 'addr') return { [key]: value }
  // Keeps the coordinates if the place is the same.
  const isCurrentPlace = form.place && [form.place.name, form.place.address].includes(value)
  return { place: isCurrentPlace ? form.place : { name: value, address: value, lat: 0, lng: 0 } }
}

/** Prefers countries to continents. */
function matchRegion(names: string[], continents: ChoiceNode[]): TreePath | undefined {
  for (const name of names)
    for (const continent of continents) {
      const country = continent.children?.find((node) => node.name === name)
      if (country) return pathOf(continent, country)
    }
  const onlyContinent = firstMatch(names, (name) => continents.find((continent) => continent.name === name))
  return onlyContinent && pathOf(onlyContinent)
}

/** Finds a category with one of these names, or else a group whose name contains one. */
function matchCategory(names: string[], groups: ChoiceNode[]): TreePath | undefined {
  for (const name of names)
    for (const group of groups) {
      const category = group.children?.find((node) => node.name === name)
      if (category) return pathOf(group, category)
    }
  const onlyGroup = firstMatch(names, (name) => groups.find((group) => group.name.includes(name)))
  return onlyGroup && pathOf(onlyGroup)
}

function firstMatch<Item, Result>(
  items: Item[],
  find: (item: Item) => Result | undefined,
): Result | undefined {
  for (const item of items) {
    const found = find(item)
    if (found) return found
  }
  return undefined
}

const pathOf = (...nodes: ChoiceNode[]): TreePath => nodes.map(({ id, name }) => ({ id, name }))

/*
 * Defines the fields of the exhibition form and converts them from and to the server's format. A
 * new form starts with `emptyExhibition`, a stored one with `formOf`; `exhibitionFields` builds
 * what is sent. The last two mirror each other: most facts travel in `shows` and come back in
 * `startdatastj`, so a change to one format needs the same change in the other.
 */
import type { ExhibitionDetail } from '@/api/exhibition'
import type { ChoiceNode } from '@/api/exhibitionLists'
import type { PostDetail } from '@/api/records'
import type { MarkedPlace } from '@/components/fields/places'
import type { TreePath } from '@/components/fields/CascaderSheet.vue'
import { type ExhibitionNumbers, NUMERIC_FIELDS } from '#shared/exhibitionForm'
import type { ListingFields } from '../listing/listingFormMixin'
import { defaultOptions, optionsOf, type PublishOptions } from '../options/publishOptions'

interface NumberField {
  name: keyof ExhibitionNumbers
  label: string
  hint: string
  /** Whole numbers only. */
  isCount?: boolean
}

export const SIZE_FIELDS: NumberField[] = [
  { name: 'listener', label: '观众人数', hint: '请输入观众数量（人）', isCount: true },
  { name: 'partner', label: '展商数量', hint: '请输入展商数量（家）', isCount: true },
  { name: 'showarea', label: '展览面积', hint: '请输入展览面积（m²）' },
]

/**
 * The prefix builds the field names: "good" gives `goodprice`, `goodareamin` and `goodarea`. The
 * type accepts only names that exist in `ExhibitionNumbers`.
 */
const standFields = (kind: 'good' | 'bad', label: string): NumberField[] => [
  { name: `${kind}price`, label, hint: `请输入${label}（元/m²）` },
  { name: `${kind}areamin`, label: '起订面积', hint: 'm²(最小预定面积)' },
  { name: `${kind}area`, label: '总面积', hint: 'm²(总可售面积)' },
]

export const STANDS = [
  { title: '标摊', fields: standFields('good', '标摊单价') },
  { title: '光摊', fields: standFields('bad', '光摊价格') },
]

export interface ExhibitionForm extends ExhibitionNumbers, ListingFields {
  title2: string
  /** "2026-03-05" */
  startDate: string
  /**
   * Same format as `startDate`. Both are '' if no time is set.
   */
  endDate: string
  /**
   * `lat` and `lng` are 0 if the coordinates are unknown.
   */
  place: MarkedPlace | null
  /** How often it is held: a value of `EXHIBITION_PERIOD_OPTIONS`, or the user's own text. */
  period: string
  zhubancompany: string
  /** Continent, country and city. */
  region: TreePath
  /**
   * A group and a category in it, or only the group. Empty if nothing is chosen.
   */
  category: TreePath
  /** The switch "同步到柏舟", which the server stores but doesn't use. */
  syncs: boolean
  options: PublishOptions
}

/**
 * A function, so that each form gets its own arrays and options. Numbers are kept as text, with ''
 * for an empty input.
 */
export const emptyExhibition = (): ExhibitionForm => ({
  images: [],
  title: '',
  title2: '',
  content: '',
  startDate: '',
  endDate: '',
  place: null,
  period: '',
  zhubancompany: '',
  region: [],
  category: [],
  syncs: true,
  options: defaultOptions(),
  ...(Object.fromEntries(NUMERIC_FIELDS.map((name) => [name, ''])) as ExhibitionNumbers),
})

interface StoredExhibition extends PostDetail {
  title2?: string
  /**
   * 0 or 1. A record without it counts as switched on.
   */
  syncbaizhou?: number
  /** The facts that the form has sent as `shows`. */
  startdatastj?: Record<string, string>
}

/**
 * Converts a stored exhibition to the form's fields. `post` has only the ids of its regions and category: their
 * names come from the other arguments.
 */
export function formOf(
  post: StoredExhibition,
  { show, title2 }: ExhibitionDetail,
  categories: ChoiceNode[],
): ExhibitionForm {
  // Without stored facts, the fields that depend on them fall back to empty values.
  const facts = post.startdatastj ?? {}
  const { locationName, locationAdd, locationLat, locationLng } = post
  // Reads what `exhibitionFields` writes: "2026-03-05 至 2026-03-07" gives both days, and '' leaves
  // both empty.
  const [startDate = '', endDate = ''] = (facts.showtime ?? '').split('至').map((day) => day.trim())
  const { typecode1, area1, area2, cityid } = facts
  // A level needs both an id and a name to stay in the path. "No city" is stored as 0, which
  // becomes '' here and is filtered out.
  const regions = [
    { id: area1, name: show.area1 },
    { id: area2, name: show.area2 },
    { id: Number(cityid) || '', name: show.city },
  ]
  const address = locationAdd || facts.addr || ''
  // The order matters: the defaults come first, and the stored values below replace them.
  return {
    ...emptyExhibition(),
    ...Object.fromEntries(NUMERIC_FIELDS.map((name) => [name, String(facts[name] ?? '')])),
    images: post.imgs.split(';').filter(Boolean),
    title: post.title,
    title2: title2 ?? post.title2 ?? '',
    content: post.content,
    startDate,
    endDate,
    place: address
      ? {
          name: locationName || address,
          address,
          lat: Number(locationLat) || 0,
          lng: Number(locationLng) || 0,
        }
      : null,
    period: facts.period ?? '',
    zhubancompany: facts.zhubancompany ?? '',
    region: regions.filter(({ id, name }) => id && name),
    category: pathTo(typecode1, categories),
    syncs: Boolean(post.syncbaizhou ?? 1),
    options: optionsOf(post),
  }
}

/**
 * Rebuilds the path from the single stored id. With a group 5 that contains 6, the id 6 gives [5,
 * 6] and the id 5 gives [5]. An unknown id gives an empty path.
 */
function pathTo(id: string, groups: ChoiceNode[]): TreePath {
  // Compares as text, since the stored id may be "6" where the tree has 6.
  const isMatch = (node: ChoiceNode): boolean => String(node.id) === String(id)
  for (const group of groups) {
    const found = isMatch(group) ? [group] : group.children?.filter(isMatch).map((node) => [group, node])[0]
    if (found) return found.map(({ id, name }) => ({ id, name }))
  }
  return []
}

/** Converts the form to the server's fields. */
export function exhibitionFields(form: ExhibitionForm) {
  const { place, region, category, startDate, endDate } = form
  // A path may end early, which leaves the deeper levels undefined; the fields below then get ''
  // or 0.
  const [continent, country, city] = region
  // Only the deepest chosen level is sent as `typecode1`; `pathTo` finds its group again when the
  // record is loaded.
  const last = category.at(-1)
  return {
    title: form.title.trim(),
    title2: form.title2,
    content: form.content,
    syncbaizhou: Number(form.syncs),
    longitude: place?.lng || '',
    latitude: place?.lat || '',
    shows: {
      ...Object.fromEntries(NUMERIC_FIELDS.map((name) => [name, form[name]])),
      showid: 0,
      showtime: startDate && `${startDate} 至 ${endDate}`,
      addr: place?.address || place?.name || '',
      addrName: place && place.name !== place.address ? place.name : '',
      period: form.period,
      zhubancompany: form.zhubancompany,
      area1: String(continent?.id ?? ''),
      area2: country?.id ?? '',
      cityid: Number(city?.id) || 0,
      typecode1: last?.id ?? '',
      typename1: category.length > 1 ? category[0].name : '',
    },
  }
}

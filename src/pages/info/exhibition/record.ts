/*
 * Defines the exhibition record and turns its fields into texts for the page. A reply should pass
 * `isExhibition` before its fields are shown. The functions change nothing and replace missing
 * values by an empty text or "0", so they also work on the empty `show` that a page has before
 * loading.
 */
import type { ExhibitionDetail, ExhibitionFacts } from '@/api/exhibition'
import { countOf } from '@/utils/text/counts'
import { formatExhibitionPeriod } from '@/utils/text/exhibitionPeriod'

/** An exhibition as the server sends it. Most fields are missing if the user may not see it. */
export type ExhibitionRecord = Partial<Omit<ExhibitionDetail, 'author' | 'show'>> & {
  id?: number
  location?: string
  latitude?: number | null
  longitude?: number | null
  author?: Organiser
  show?: Partial<ExhibitionFacts>
}

export type Organiser = Partial<ExhibitionDetail['author']> & { addcode?: number; imgurl?: string }

/**
 * One id or a title is enough. An empty object, as well as null, is no exhibition.
 */
export const isExhibition = (record: ExhibitionRecord | null | undefined): record is ExhibitionRecord =>
  Boolean(record?.lordid || record?.id || record?.title)

/** "999", "1.5K", "1.0W" */
export function formatNum(value: unknown): string {
  // Cuts off decimals, so 999.9 is shown as "999" and not as a rounded 1000.
  const count = Math.trunc(countOf(value))
  // The unit is chosen before rounding: 9999 gives "10.0K", while 10,000 gives "1.0W" and 15,300
  // gives "1.5W".
  if (count >= 10_000) return `${(count / 10_000).toFixed(1)}W`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}K` : String(count)
}

export function locationText({ city = '', area1, area2 }: Partial<ExhibitionFacts>): string {
  // With a city, the continent `area1` is left out. A city of spaces counts as none, and an empty
  // part leaves no separator behind.
  const parts = city.trim() ? [area2, city] : [area1, area2]
  return parts.filter(Boolean).join(' · ')
}

export interface Fact {
  label: string
  value: string
  /** Shown small after the value. */
  unit?: string
}

/** Facts for the card: date and place, three numbers for the size, and the rest. */
export function exhibitionFacts(show: Partial<ExhibitionFacts>): {
  when: Fact[]
  size: Fact[]
  more: Fact[]
} {
  // Kept apart because only companies are dropped when empty; the other facts keep their label
  // with an empty value or "0".
  const companies = [
    { label: '主办单位', value: show.zhubancompany ?? '' },
    { label: '组展单位', value: show.zuzhancompany ?? '' },
  ]
  return {
    when: [
      { label: '展会时间', value: show.showtime ?? '' },
      { label: '展会地点', value: locationText(show) },
      { label: '展会周期', value: formatExhibitionPeriod(show.period) },
    ],
    size: [
      { label: '观众数量', value: show.listener || '0', unit: '人' },
      { label: '展览面积', value: show.showarea || '0', unit: '㎡' },
      { label: '展商数量', value: show.partner || '0', unit: '家' },
    ],
    more: [
      { label: '展馆名称', value: show.showname ?? '' },
      { label: '标准展位', value: show.goodprice ?? '' },
      { label: '光摊展位', value: show.badprice ?? '' },
      ...companies.filter(({ value }) => value),
    ],
  }
}

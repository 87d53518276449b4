/*
 * Holds the chosen filters in one reactive object and turns them into query parameters and a short
 * date label. Choices are written into that object in place, and `buildZhanFilterQuery` reads it
 * when called, so a query reflects the choices made up to then.
 */
import { reactive } from 'vue'
import type { Id } from '@/api/records'

export type FilterSection = 'region' | 'time' | 'industry'

export interface RegionChoice {
  id: Id
  type: 'continent' | 'country' | 'city'
  name: string
  continentId?: Id | null
  continentName?: string
  countryId?: Id | null
  countryName?: string
}

export interface TimeChoice {
  /** "2026-03-05" */
  startDate: string
  endDate: string
  name: string
}

export interface IndustryChoice {
  id: Id
  name: string
  typecode1: Id
  /** Null for a whole industry. */
  typecode2: Id | null
}

/**
 * A section that is null doesn't filter.
 */
export interface ZhanFilterState {
  region: RegionChoice | null
  time: TimeChoice | null
  industry: IndustryChoice | null
}

export const FILTER_SECTION_TITLES: Record<FilterSection, string> = {
  region: '地区',
  time: '时间',
  industry: '行业',
}

/** Chosen filters of the exhibition list, kept until the app closes. */
export const zhanFilterState = reactive<ZhanFilterState>({ region: null, time: null, industry: null })

/**
 * A period counts only with both dates. A condition that isn't met spreads a falsy value, which
 * adds no keys.
 */
export function buildZhanFilterQuery(): Record<string, Id> {
  const { region, time, industry } = zhanFilterState
  const query = {
    ...(region?.type && region.id != null && { regionId: region.id, regionType: region.type }),
    ...(time?.startDate && time.endDate && { startDate: time.startDate, endDate: time.endDate }),
    typecode1: industry?.typecode1,
    typecode2: industry?.typecode2,
  }
  // Drops null and undefined but keeps 0, which is a valid id. A whole industry therefore sends
  // `typecode1` alone.
  const chosen = Object.entries(query).filter((entry): entry is [string, Id] => entry[1] != null)
  return Object.fromEntries(chosen)
}

/** "3/5–4/1", or "2026/12/30–1/5" across two years. */
export function formatFilterDateRange(start: string, end: string): string {
  const [startYear, endYear] = [start, end].map((date) => date.split('-')[0])
  return `${startYear === endYear ? '' : `${startYear}/`}${monthAndDay(start)}–${monthAndDay(end)}`
}

function monthAndDay(date: string): string {
  // "2026-03-05" becomes "3/5", as `Number` removes the leading zeros. Text without exactly three
  // parts is returned unchanged.
  const [, month, day, ...more] = date.split('-')
  return day && !more.length ? `${Number(month)}/${Number(day)}` : date
}

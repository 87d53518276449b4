import { http } from '@/utils/request'
import type { Exhibition, Id, Page } from './records'

/** Pages start at 1. */
interface PageQuery {
  page: number
  pageSize: number
}

export interface ExhibitionPage extends Page<Exhibition> {
  pageInfo?: { hasMore?: boolean }
  /** Only for recommendations: seed of their random order, to be sent for the next page. */
  seed?: number | string
}

/** A node of the region tree or the industry tree. */
export interface ChoiceNode {
  id: Id
  name: string
  children?: ChoiceNode[] | null
  /** Shown indented below its parent, in a flat list. */
  isSub?: boolean
}

export interface FoundCity {
  cityId?: number
  name: string
}

export interface SearchArea {
  province?: string
  city?: string
  latitude?: number
  longitude?: number
}

/** "/open/durad": lists of exhibitions, and the regions and industries for filters and forms. */
export const exhibitionListApi = {
  getTop: (limit: number) =>
    http.get<Exhibition[] | ExhibitionPage>('/open/durad/zhan/rank', { type: 'week', limit }),

  getRanking: (query: PageQuery) => http.get<ExhibitionPage>('/open/durad/zhan/rank', query),

  getRecommended: (query: PageQuery & { seed?: number | string }) =>
    http.get<ExhibitionPage>('/open/durad/zhan/recommend', query),

  getOngoing: (query: PageQuery) => http.get<ExhibitionPage>('/open/durad/zhan/ongoing', query),

  getUpcoming: () => http.get<Exhibition[]>('/open/durad/zhan/upcoming'),

  getInCity: (query: PageQuery & SearchArea) => http.get<ExhibitionPage>('/open/durad/zhan/city', query),

  getFiltered: (query: PageQuery & Record<string, Id>) =>
    http.get<ExhibitionPage>('/open/durad/zhan/list', query),

  getRegions: () => http.get<ChoiceNode[]>('/open/durad/region/tree'),

  getCities: (countryId: Id) => http.get<ChoiceNode[]>('/open/durad/region/cities', { countryId }),

  /** Includes cities without an exhibition. */
  getAllCities: (countryId: Id) =>
    http.get<ChoiceNode[]>('/open/durad/region/cities', { countryId, includeEmpty: 1 }, { silent: true }),

  /** Finds the city in an address. `cityId` is 0 if there is none. */
  matchCity: (countryId: Id, addr: string) =>
    http.get<FoundCity>('/open/durad/region/city/match', { countryId, addr }, { silent: true }),

  /** Finds a city by name, or adds it. */
  addCity: (countryId: Id, name: string) =>
    http.postJson<FoundCity>('/open/durad/region/city/resolve', { countryId, name }),

  getIndustries: () => http.get<ChoiceNode[]>('/open/durad/industry/tree'),
}

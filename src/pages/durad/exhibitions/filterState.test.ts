/*
 * Checks which chosen filters reach the query and how a date range is shortened.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  buildZhanFilterQuery,
  formatFilterDateRange,
  type ZhanFilterState,
  zhanFilterState,
} from './filterState'

// The state is one object for the whole module, and a case sets only the sections it names, so
// choices of an earlier case would otherwise leak into the next.
beforeEach(() => {
  Object.assign(zhanFilterState, { region: null, time: null, industry: null })
})

// An id of 0 still counts as chosen, while a period without an end is left out as a whole. A null
// `typecode2` disappears without taking `typecode1` along.
test.each<{ chosen: Partial<ZhanFilterState>; query: object }>([
  { chosen: {}, query: {} },
  { chosen: { region: { id: 0, type: 'city', name: '' } }, query: { regionId: 0, regionType: 'city' } },
  { chosen: { time: { startDate: '2026-03-05', endDate: '', name: '' } }, query: {} },
  {
    chosen: {
      time: { startDate: '2026-03-05', endDate: '2026-04-01', name: '' },
      industry: { id: 3, name: '消费品', typecode1: 3, typecode2: null },
    },
    query: { startDate: '2026-03-05', endDate: '2026-04-01', typecode1: 3 },
  },
  {
    chosen: { industry: { id: 8, name: '家具', typecode1: 3, typecode2: 8 } },
    query: { typecode1: 3, typecode2: 8 },
  },
])('the filters $chosen become the query $query', ({ chosen, query }) => {
  Object.assign(zhanFilterState, chosen)
  expect(buildZhanFilterQuery()).toEqual(query)
})

test.each([
  ['2026-03-05', '2026-04-01', '3/5–4/1'],
  ['2026-12-30', '2027-01-05', '2026/12/30–1/5'],
])('the range from %s to %s is shown as %s', (start, end, text) => {
  expect(formatFilterDateRange(start, end)).toBe(text)
})

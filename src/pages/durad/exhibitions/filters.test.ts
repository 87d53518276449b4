/*
 * Drives the region and industry filters through the `CascaderLevel` they render, against a fake
 * server, and checks what ends up in the shared `zhanFilterState`. `open` mounts a filter and
 * returns helpers that emit the events of a tap and of a confirmation. Opening the same filter a
 * second time shows whether the stored choice is found and marked again.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test } from 'vitest'
import { fakeServer, ok } from '@/testing/fakeServer'
import CascaderLevel from '@/components/fields/CascaderLevel.vue'
import { zhanFilterState } from './filterState'
import IndustryFilter from './IndustryFilter.vue'
import RegionFilter from './RegionFilter.vue'

const ASIA = {
  id: 1,
  name: '亚洲',
  children: [
    { id: 11, name: '中国' },
    { id: 12, name: '新加坡' },
  ],
}

beforeEach(() => {
  // The filters share this object across mounts, so without a reset the choice of one test would
  // carry over into the next.
  Object.assign(zhanFilterState, { region: null, industry: null })
  fakeServer(({ path, query }) => {
    // Only 中国 (id 11) has a city. 新加坡 gets an empty list, so the choice stays at the country, 12.
    if (path.endsWith('/cities')) return ok(query.countryId === '11' ? [{ id: 111, name: '上海' }] : [])
    return ok([ASIA, { id: 2, name: '欧洲' }])
  })
})

async function open(filter: typeof RegionFilter | typeof IndustryFilter) {
  const sheet = mount(filter as typeof RegionFilter, { props: { visible: true } }).getComponent(CascaderLevel)
  await flushPromises()
  return {
    // Undefined if none of the rows now shown has the current id.
    marked: () => sheet.props('rows').find(({ id }) => id === sheet.props('current'))?.name,
    async tap(name: string) {
      sheet.vm.$emit(
        'pick',
        sheet.props('rows').findIndex((row) => row.name === name),
      )
      await flushPromises()
    },
    confirm: () => sheet.vm.$emit('confirm'),
  }
}

test.each([
  { taps: ['亚洲'], chosen: 1, marked: '亚洲' },
  { taps: ['亚洲', '中国'], chosen: 11, marked: '中国' },
  { taps: ['亚洲', '新加坡'], chosen: 12, marked: '新加坡' },
  { taps: ['亚洲', '中国', '上海'], chosen: 111, marked: '上海' },
])(
  'tapping $taps chooses the last one, which is marked when the filter opens again',
  async ({ taps, chosen, marked }) => {
    const region = await open(RegionFilter)
    for (const name of taps) await region.tap(name)
    region.confirm()
    expect(zhanFilterState.region?.id).toBe(chosen)
    expect((await open(RegionFilter)).marked()).toBe(marked)
  },
)

test('opening an industry chooses all of it, and it is marked when the filter opens again', async () => {
  const industry = await open(IndustryFilter)
  await industry.tap('亚洲')
  industry.confirm()
  expect(zhanFilterState.industry).toMatchObject({ typecode1: 1, typecode2: null })
  expect((await open(IndustryFilter)).marked()).toBe('亚洲')
})

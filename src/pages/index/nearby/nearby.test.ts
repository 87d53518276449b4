/*
 * Tests the nearby overview page, its topic and activity lists, and the avatar choice for cards.
 * The API modules are replaced by spies that record what was asked, so the tests check the paging
 * limits and the order in which searches widen as well as the cards shown.
 */
import { mount, shallowMount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { activityApi } from '@/api/activity'
import { homeApi } from '@/api/home'
import { topicsApi } from '@/api/topics'
import * as navigation from '@/platform/navigation'
import { offlineCache } from '@/utils/offline/offlineCache'
import Nearby from '../nearby.vue'
import NearbyHuati from '../nearby_huati.vue'
import NearbyHuodong from '../nearby_huodong.vue'
import NearbyCardView from './NearbyCard.vue'
import { pickAvatars } from './nearbyCards'

test('neighbouring cards show different avatars if the pool is large enough', () => {
  const pool = ['a', 'b', 'c', 'd']
  // With four avatars, card 1 starts at position 3 and wraps round: d, a, b. Card 2 starts at 6 %
  // 4 = 2: c, d, a.
  expect([0, 1, 2].map((index) => pickAvatars(pool, index).join(''))).toEqual(['abc', 'dab', 'cda'])
  expect(pickAvatars([], 1)).toEqual([])
})

test.each([
  { rule: 'topics end after five pages', sizes: [10, 10, 10, 10, 10, 10], asked: 5 },
  { rule: 'topics end with an incomplete page', sizes: [10, 9], asked: 2 },
])('$rule', async ({ sizes, asked }) => {
  // Each size is the length of one page, and the ids differ between pages: page 2 starts at 200.
  const ask = vi.spyOn(topicsApi, 'getNearby').mockImplementation(async ({ page }) => {
    const data = Array.from({ length: sizes[page - 1]! }, (_, i) => ({ talkid: page * 100 + i }))
    return { code: 0, msg: '', data } as never
  })
  ask.mockClear()
  const { vm } = shallowMount(NearbyHuati)
  // Seven loads are more than either case needs, so the count shows where the list stops asking.
  for (let page = 1; page <= 7; page++) await vm.loadData()
  expect(ask).toHaveBeenCalledTimes(asked)
})

test('a topic from the cached first screen opens', async () => {
  const push = vi.spyOn(navigation, 'push').mockResolvedValue(true)
  const topics = vi.spyOn(topicsApi, 'getNearby')
  topics.mockResolvedValue({ code: 0, msg: '', data: [{ talkid: 7, talkname: '看展' }] } as never)
  await shallowMount(NearbyHuati).vm.loadData(true)

  // The card comes from the cache, not from the component, which shows that its address survives
  // being stored and still opens the topic.
  const [card] = offlineCache.read('nearby_huati_v1')!.payload.list
  await mount(NearbyCardView, { props: { card } }).trigger('click')
  expect(push).toHaveBeenCalledWith('/pages/index/index_huati_info?talkid=7&talkname=%E7%9C%8B%E5%B1%95')
})

test('a city without activities falls back to activities everywhere, also after a refresh', async () => {
  const asked: (string | undefined)[] = []
  vi.spyOn(activityApi, 'getList').mockImplementation(async ({ page, city }) => {
    asked.push(city)
    // Any city gives an empty list, and only a request without a city finds something.
    const list = city ? [] : [{ id: page }]
    return { code: 0, msg: '', data: { list, pageInfo: { hasMore: true } } } as never
  })
  const { vm } = shallowMount(NearbyHuodong)
  Object.assign(vm, { province: '西藏', latitude: 29, longitude: 91 })
  await vm.loadData(true)
  await vm.loadData()
  await vm.loadData(true)
  // The first refresh asks twice, for the city and then without it. The next page and the second
  // refresh stay with the wider search and don't try the city again.
  expect(asked).toEqual(['西藏', undefined, undefined, undefined])
  // The refresh replaces the rows of both earlier pages with those of page 1.
  expect(vm.postList.map(({ id }) => id)).toEqual([1])
})

const reply = (data: unknown) => ({ code: 0, msg: '', data }) as never

test('the search for exhibitions widens from the city to its province, and then to everywhere', async () => {
  const asked: object[] = []
  // Paging and type parameters are taken out, so only the place is compared.
  vi.spyOn(homeApi, 'getFeed').mockImplementation(async ({ p: _p, pagetype: _type, ...place }) => {
    asked.push(place)
    // The first two searches find nothing, which forces the third one.
    return reply({ list: asked.length < 3 ? [] : [{ lordid: 1 }] })
  })
  const { vm } = shallowMount(Nearby)
  const position = { latitude: 23, longitude: 114 }
  Object.assign(vm, { province: '广东', city: '惠州', ...position })
  expect(await vm.findExhibitions()).toHaveLength(1)
  expect(asked).toEqual([
    { province: '广东', city: '惠州', ...position },
    { province: '广东', ...position },
    {},
  ])
})

test('a failed section does not hide the others, and can load with the next refresh', async () => {
  vi.spyOn(homeApi, 'getRandomAvatars').mockResolvedValue(reply([]))
  // Only the exhibition request fails; topics and activities still answer.
  const getFeed = vi.spyOn(homeApi, 'getFeed').mockRejectedValue(new Error('lost'))
  vi.spyOn(topicsApi, 'getNearby').mockResolvedValue(reply([{ talkid: 1 }]))
  vi.spyOn(activityApi, 'getList').mockResolvedValue(reply({ list: [] }))
  const { vm } = shallowMount(Nearby)
  await vm.loadSections()
  // One section with results is enough to keep the offline notice away, and the failed one is
  // listed by its field name.
  expect([vm.huatiList.length, vm.failed, vm.offlineBlocked]).toEqual([1, ['zhanList'], false])

  getFeed.mockResolvedValue(reply({ list: [{ lordid: 1 }] }))
  // The same section now succeeds, so its name must leave the failed list.
  await vm.findSections()
  expect([vm.zhanList.length, vm.failed]).toEqual([1, []])
})

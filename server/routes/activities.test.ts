/*
 * Checks which activities the public list shows and in what order, by time or by distance, with
 * and without a city.
 */
import { expect, test } from 'vitest'
import { addContent } from '../db/seed/insert'
import { KIND } from '../services/content/kinds'
import { startServer } from '../testing'

const HOUR = 3_600_000

test('activities that are not over, the nearest first; a city without any has none', async () => {
  const { guest, user, context, clock } = await startServer()
  const { id: user_id } = user()
  // Each activity lasts two hours, so one that began an hour ago is still on, while one that began
  // 20 hours ago is over.
  const add = (title: string, from: number, row = {}) =>
    addContent(context, {
      kind: KIND.activity,
      user_id,
      title,
      city: '上海市',
      lat: 31.2,
      lng: 121.4,
      start_at: clock.now + from * HOUR,
      end_at: clock.now + (from + 2) * HOUR,
      ...row,
    })
  add('昨天', -20)
  add('后天', 48)
  add('现在', -1)
  add('远处', 5, { city: '杭州市', lat: 30.2, lng: 120.2 })
  add('草稿', 5, { status: 0 })

  const find = async (query = {}) =>
    (await guest.get('/open/api/activity/list', query)).data.list.map(({ title }: { title: string }) => title)
  expect(await find()).toEqual(['现在', '远处', '后天'])
  expect(await find({ city: '上海' })).toEqual(['现在', '后天'])
  // With a position, distance decides before time: the activity in Hangzhou moves ahead of the one
  // already running in Shanghai.
  expect(await find({ latitude: 30, longitude: 120 })).toEqual(['远处', '现在', '后天'])
  expect(await find({ city: '杭州', page: 2 })).toEqual([])
  expect(await find({ city: '北京' })).toEqual([])
})

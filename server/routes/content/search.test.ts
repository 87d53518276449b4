import { expect, test, vi } from 'vitest'
import { addContent, addMark } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { startServer } from '../../testing'

test('exact names come first, then names that begin with the keyword; usernames and ids must match completely', async () => {
  const { guest, user, context } = await startServer()
  for (const nickname of ['小王子', '老王', '王', '王敏', '100%']) user({ nickname })
  user({ nickname: 'Anna', username: 'wangan' })
  context.db.insert('topics', { name: '看展攻略' })
  context.db.insert('topics', { name: '攻略' })

  const people = async (keyword: string) =>
    (await guest.get('/open/api/search/users', { keyword })).data.list.map(
      (found: { nickname: string }) => found.nickname,
    )
  expect(await people('王')).toEqual(['王', '王敏', '小王子', '老王'])
  expect(await people('WANGAN')).toEqual(['Anna'])
  expect(await people('wang')).toEqual([])
  expect(await people('%')).toEqual(['100%'])
  const { id } = user({ nickname: 'Ben' })
  user({ nickname: `${id}号展位` })
  expect(await people(String(id))).toEqual(['Ben', `${id}号展位`])
  expect(await people(`${id}0`)).toEqual([])
  expect(await people(' ')).toEqual([])

  const topics = (await guest.get('/open/interaction/talks/search', { keyword: '攻略' })).data
  expect(topics.map((topic: { talkname: string }) => topic.talkname)).toEqual(['攻略', '看展攻略'])
})

test('a word that is no topic yet is offered as a new one, after those that contain it', async () => {
  const { guest, context } = await startServer()
  const offered = async (keyword: string) =>
    (await guest.get('/open/api/search/topics', { keyword, limit: 100 })).data.map(
      ({ title }: { title: string }) => title,
    )
  expect(await offered('攻略')).toEqual(['攻略'])
  context.db.insert('topics', { name: '看展攻略' })
  expect(await offered('攻略')).toEqual(['看展攻略', '攻略'])
  expect(await offered('看展攻略')).toEqual(['看展攻略'])
  for (const invalid of ['a#b', '长'.repeat(31)]) expect(await offered(invalid)).toEqual([])
  expect((await guest.get('/open/interaction/talks/search', { keyword: '攻略' })).data).toHaveLength(1)
})

test('users do not find each other if one has blocked the other', async () => {
  const { guest, user, context } = await startServer()
  const [anna, ben] = [user({ nickname: 'Anna' }), user({ nickname: 'Ben' })]
  addMark(context, anna.id, 'block', ben.id)

  const finds = async (who: typeof guest, keyword: string) =>
    (await who.get('/open/api/search/users', { keyword })).data.total
  expect([await finds(anna, 'ben'), await finds(ben, 'anna'), await finds(guest, 'anna')]).toEqual([0, 0, 1])
})

test('matches in titles come before those in texts; hidden posts and HTML tags are not found', async () => {
  const { guest, user, context } = await startServer()
  const author = user()
  const add = (title: string, row = {}) =>
    addContent(context, { kind: KIND.picturePost, user_id: author.id, title, ...row })
  const id = add('春天', { body: '<p class="灯">在上海的<b>机器</b>人展</p>' })
  add('机器人端来咖啡')
  add('机器人的问题', { kind: KIND.question })
  add('机器人草稿', { status: 0 })
  add('只给自己的机器人', { power: 2 })

  const find = async (keyword: string, query = {}, who: typeof guest = guest) =>
    (await who.get('/open/api/search', { keyword, ...query })).data.list.map(
      ({ title }: { title: string }) => title,
    )
  expect(await find('机器人')).toEqual(['机器人的问题', '机器人端来咖啡', '春天'])
  expect(await find('机器人', { type: 6 })).toEqual(['机器人端来咖啡', '春天'])
  expect(await find('机器人', { type: 1 })).toEqual([])
  expect(await find('机器人', {}, author)).toContain('只给自己的机器人')
  expect(await find('上海  机器')).toEqual(['春天'])
  expect(await find('展')).toEqual(['春天'])
  for (const keyword of ['', '灯', '"', 'title : 春', '春* OR 机']) expect(await find(keyword)).toEqual([])

  context.db.run("UPDATE content SET title = '夏天', body = '' WHERE id = ?", id)
  expect([await find('春天'), await find('夏天')]).toEqual([[], ['夏天']])
  context.db.run('UPDATE content SET status = 6 WHERE id = ?', id)
  expect(await find('夏天')).toEqual([])
})

test('a search is stored once, and becomes hot if several users search and find it', async () => {
  const { guest, user, app, context } = await startServer()
  const people = [user(), user(), user()]
  const [me] = people
  addContent(context, { kind: KIND.picturePost, user_id: me.id, title: '照明展第一天' })
  for (const keyword of ['照明展', '这里没有', '"'])
    for (const { get } of people) await get('/open/api/search', { keyword })
  for (const keyword of ['我的邻居', '照明展', '我的邻居']) await me.get('/open/api/search', { keyword })
  await me.get('/open/api/search', { keyword: '咖啡', page: 2 })

  const history = async () => (await me.get('/open/api/search/history')).data
  expect((await history()).sort()).toEqual(['"', '我的邻居', '照明展', '这里没有'])
  expect((await guest.get('/open/api/search/hot')).data).toEqual(['照明展'])

  await app.inject({
    method: 'DELETE',
    url: '/open/api/search/history',
    headers: { authorization: me.token },
  })
  expect(await history()).toEqual([])
  expect(context.db.column('SELECT word FROM search_words')).not.toContain('我的邻居') // no other user searched for it
  expect((await guest.get('/open/api/search/hot')).data).toEqual([])
  await me.get('/open/api/search', { keyword: '照明展' })
  expect(await history()).toEqual(['照明展'])
  expect((await guest.get('/open/api/search/hot')).data).toEqual(['照明展'])
})

test('exhibitions are also found by their kind and place, posts only by their text', async () => {
  const { guest, user, context, clock } = await startServer()
  const { id: user_id } = user()
  const place = { user_id, city: '上海市', place: '东岸会展中心' }
  addContent(context, { kind: KIND.exhibition, title: '照明', ...place })
  addContent(context, { kind: KIND.picturePost, title: '早安', ...place })

  const count = async (keyword: string) => (await guest.get('/open/api/search', { keyword })).data.total
  const words = ['展会', '上海', '上海 照明', '东岸会展', '展会上海']
  expect(await Promise.all(words.map(count))).toEqual([1, 1, 1, 1, 0])

  addContent(context, { kind: KIND.exhibition, title: '去年的照明', end_at: clock.now - 1, ...place })
  addContent(context, { kind: KIND.exhibition, title: '照明的最后一天', end_at: clock.now, ...place })
  const { list } = (await guest.get('/open/api/search', { keyword: '照明', type: 1 })).data
  expect(list.map(({ title }: { title: string }) => title)).toEqual(['照明的最后一天', '照明', '去年的照明'])
})

test('a long keyword finds the text that begins with it, using search phrases of limited length', async () => {
  const { guest, user, context } = await startServer()
  const body = '长江后浪推前浪'.repeat(40)
  addContent(context, { kind: KIND.picturePost, user_id: user().id, title: '潮', body })
  const querySpy = vi.spyOn(context.db, 'column')

  const { total } = (await guest.get('/open/api/search', { keyword: body.slice(0, 50) })).data
  expect(total).toBe(1)
  const phrases = querySpy.mock.calls.map(([, phrase]) => String(phrase).match(/"[^"]+"/g) ?? [])
  const lengths = phrases.flat().map((phrase) => phrase.split(' ').length)
  expect(Math.max(...lengths)).toBeLessThan(25)
  expect(lengths.length).toBeGreaterThan(0)
})

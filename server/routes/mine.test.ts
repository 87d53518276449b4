/*
 * Tests what users keep about themselves and others: stickers, profile, reports, friends and tags.
 * Each test starts its own server, acts through the HTTP clients of its users, and compares the
 * replies or the stored rows.
 */
import { expect, test } from 'vitest'
import { addFile, addMark } from '../db/seed/insert'
import { startServer } from '../testing'

test('favourite stickers are everyone’s own, the newest first', async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  // Both pictures are Ben's files, yet Anna can add them as her stickers.
  const [tea, bear] = ['tea.png', 'bear.png'].map((name) => addFile(context, ben.id, name, Buffer.from('')))
  const add = async (url: string) =>
    (await anna.post('/open/mine/sticker/add', { url, label: '自定义' })).data
  // Only the key at the end of the address counts; the host may be another one.
  const [first, second] = [await add(tea), await add(`https://a.example/files/${bear}`)]
  // An address that doesn't lead to a stored file adds nothing, so there is no id.
  expect(await add('https://a.example/pixel.gif')).toBeUndefined()

  const list = async () => (await anna.get('/open/mine/sticker/list')).data
  expect(await list()).toEqual([
    { id: second, url: expect.stringMatching(`^http.*/files/${bear}$`), label: '自定义' },
    { id: first, url: expect.stringMatching(`^http.*/files/${tea}$`), label: '自定义' },
  ])
  // Another user's sticker is answered as if it didn't exist, and stays in Anna's list.
  expect((await ben.post('/open/mine/sticker/delete', { id: first })).code).toBe(404)
  expect((await anna.post('/open/mine/sticker/delete', { id: first })).code).toBe(0)
  expect(await list()).toHaveLength(1)
})

test('a profile says what its owner hides from others', async () => {
  const { user } = await startServer()
  // The owner still sees the hidden city; the flag only says that others don't. The sign comes
  // from the birthday, 5 January being Capricorn, and the gender's name from the number 2.
  const anna = user({ province: '上海', city: '上海', birthday: '1993-01-05', gender: 2, hidden: ['city'] })
  expect((await anna.get('/open/mine/profile')).data).toMatchObject({
    city: '上海',
    cityIsPublic: 0,
    titleIsPublic: 1,
    constellation: '摩羯座',
    genderName: '女',
  })
})

test('a report needs a target and a reason', async () => {
  const { user, context } = await startServer()
  const anna = user()
  const report = async (form: object) =>
    (await anna.post('/open/mine/report', { type: 'lord', ...form })).code

  expect(await report({ targetId: 7 })).toBe(400)
  expect(await report({ reason: '垃圾广告' })).toBe(400)
  // The description may be empty, and is stored as info.
  expect(await report({ targetId: 7, reason: '垃圾广告', description: '' })).toBe(0)
  expect(context.db.all('SELECT user_id, type, target_id, reason, info FROM reports')).toEqual([
    { user_id: anna.id, type: 'lord', target_id: 7, reason: '垃圾广告', info: '' },
  ])
})

test('friends follow each other or have exchanged cards', async () => {
  const { user, context } = await startServer()
  const [me, friend, fan, partner] = ['me', 'friend', 'fan', 'partner'].map((nickname) => user({ nickname }))
  addMark(context, me.id, 'follow', friend.id)
  addMark(context, friend.id, 'follow', me.id)
  // Follows in one direction only, so the fan must not be among the friends.
  addMark(context, fan.id, 'follow', me.id)
  // This card alone makes the partner a friend, without any follow.
  context.db.insert('cards', { from_id: partner.id, to_id: me.id, status: 1, created_at: 1 })

  const { list, total } = (await me.get('/open/user/friends', { page: 1, pageSize: 50 })).data
  expect(list.map((person: { nickname: string }) => person.nickname)).toEqual(['friend', 'partner'])
  expect(total).toBe(2)
  // Naming somebody else doesn't open that person's list: the fan gets 0, although this user has
  // two friends.
  expect((await fan.get('/open/user/friends', { userId: me.id })).data.total).toBe(0)
})

test('own words are kept once each; without any, nothing is forgotten', async () => {
  const { user } = await startServer()
  const me = user()
  const tags = async () => (await me.get('/open/mine/profile')).data.tags
  // Without its space the first tag equals the third, so one remains. The empty text and the
  // number are dropped.
  await me.postJson('/open/mine/profile/update', { tags: [' 咖啡', '骑行', '咖啡', '', 7] })
  expect(await tags()).toEqual(['咖啡', '骑行'])
  // Null is refused rather than read as an empty list, which would erase the stored tags.
  expect((await me.postJson('/open/mine/profile/update', { tags: null })).code).toBe(400)
  expect(await tags()).toEqual(['咖啡', '骑行'])
})

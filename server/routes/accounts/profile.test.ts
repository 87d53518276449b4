/*
 * Exercises the signed-in user's own data (stickers, profile, reports and friends) and the public
 * lists of choices that the profile form draws on. Each test changes something through the API and
 * then reads it back, often as a second user, to show that others can't see or alter it.
 */
import { expect, test } from 'vitest'
import { addChoices } from '../../db/seed/choices'
import { addContent, addFile, addMark } from '../../db/seed/insert'
import { CHOICE } from '../../services/choices'
import { KIND } from '../../services/content/kinds'
import { openReports } from '../../services/reports'
import { startServer } from '../../testing'

test('each user has their own stickers, newest first', async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  // The images belong to Ben, yet Anna may use them: a sticker needs an uploaded file, not an own
  // one.
  const [tea, bear] = ['tea.png', 'bear.png'].map((name) => addFile(context, ben.id, name, Buffer.from('')))
  const add = async (url: string) =>
    (await anna.post('/open/mine/sticker/add', { url, label: '自定义' })).data
  // A bare file name and a full address are both accepted, and the list returns both as full
  // addresses.
  const [first, second] = [await add(tea), await add(`https://a.example/files/${bear}`)]
  // An address outside the server's own files yields no sticker, so no id comes back.
  expect(await add('https://a.example/pixel.gif')).toBeUndefined()

  const list = async () => (await anna.get('/open/mine/sticker/list')).data
  expect(await list()).toEqual([
    { id: second, url: expect.stringMatching(`^http.*/files/${bear}$`), label: '自定义' },
    { id: first, url: expect.stringMatching(`^http.*/files/${tea}$`), label: '自定义' },
  ])
  // Ben's request names Anna's sticker and must not delete it.
  await ben.post('/open/mine/sticker/delete', { id: first })
  expect(await list()).toHaveLength(2)
  // A repeated deletion also answers 0, so a client that lost the first reply can simply try
  // again.
  for (const _try of ['lost', 'again'])
    expect((await anna.post('/open/mine/sticker/delete', { id: first })).code).toBe(0)
  expect(await list()).toHaveLength(1)
})

test("a user's own profile includes hidden fields and marks them", async () => {
  const { user } = await startServer()
  const anna = user({ province: '上海', city: '上海', birthday: '1993-01-05', gender: 2, hidden: ['city'] })
  // Province and city are both 上海, and the name is shown once. 5 January falls under Capricorn,
  // 摩羯座, which is derived from the birthday.
  expect((await anna.get('/open/mine/profile')).data).toMatchObject({
    city: '上海',
    cityIsPublic: 0,
    titleIsPublic: 1,
    constellation: '摩羯座',
    genderName: '女',
  })
})

test('a report needs a target and a reason, and is listed for the operator', async () => {
  const { user, context } = await startServer()
  const anna = user({ nickname: '安娜' })
  // `form` is spread last, so a test can replace the default type.
  const report = async (form: object) =>
    (await anna.post('/open/mine/report', { type: 'lord', ...form })).code

  expect(await report({ targetId: 7 })).toBe(400)
  expect(await report({ reason: '垃圾广告' })).toBe(400)
  expect(await report({ targetId: 7, reason: '垃圾广告', description: '' })).toBe(0)
  expect(await report({ type: 'user', targetId: anna.id, reason: '其他' })).toBe(0)
  const id = addContent(context, {
    kind: KIND.question,
    user_id: anna.id,
    title: '<b>',
    body: '<p>加微信</p>',
  })
  await report({ targetId: id, reason: '诈骗行为', description: '他要先付款' })
  const by = `安娜 (${anna.id})`
  const address = `https://a.example/#/pages/info/wenda?id=${id}`
  // The title is kept literally, even though it looks like a tag, while the body loses its markup:
  // "<b>" and "<p>加微信</p>" become two lines. The array must match in length too, so an extra
  // report would fail the test.
  expect(openReports(context, 'https://a.example')).toMatchObject([
    { content: id, words: '<b>\n加微信', address, userId: anna.id, info: '他要先付款', by },
    { user: anna.id, words: '安娜', reason: '其他', by },
  ]) // content 7 doesn't exist, so its report isn't listed
})

test('friends are users who follow each other or have exchanged cards', async () => {
  const { user, context } = await startServer()
  const [me, friend, fan, partner] = ['me', 'friend', 'fan', 'partner'].map((nickname) => user({ nickname }))
  addMark(context, me.id, 'follow', friend.id)
  addMark(context, friend.id, 'follow', me.id)
  // The fan follows without being followed back, and so must not count as a friend.
  addMark(context, fan.id, 'follow', me.id)
  context.db.insert('cards', { from_id: partner.id, to_id: me.id, status: 1, created_at: 1 })

  const { list, total } = (await me.get('/open/user/friends', { page: 1, pageSize: 50 })).data
  expect(list.map((person: { nickname: string }) => person.nickname)).toEqual(['friend', 'partner'])
  expect(total).toBe(2)
  // Asking with someone else's id reveals none of that user's two friends.
  expect((await fan.get('/open/user/friends', { userId: me.id })).data.total).toBe(0)
})

test('a profile update changes only the sent fields, and can hide them from others', async () => {
  const { user, context } = await startServer()
  const [me, other] = [user({ nickname: '安娜', bio: '观展', industry: '家居' }), user()]
  const photo = addFile(context, me.id, 'a.png', Buffer.from(''))
  const change = (values: object) => me.postJson('/open/mine/profile/update', values)

  // Tags are trimmed before duplicates are dropped, so " 咖啡" and "咖啡" become one. The empty string
  // and the number 7 are left out, which leaves two tags.
  await change({ avatar: photo, gender: 2, birthday: '1993-01-05', tags: [' 咖啡', '骑行', '咖啡', '', 7] })
  await change({ business1: '设计', business1IsPublic: 0 })
  await change({ province: '浙江省', cityName: '杭州市', cityIsPublic: 1, pianhaokaiguan: 1 })
  // The three updates add up: nickname and bio were never sent and are unchanged, and the
  // profession is still shown to its owner although it is now hidden.
  expect((await me.get('/open/mine/profile')).data).toMatchObject({
    nickname: '安娜',
    bio: '观展',
    avatar: expect.stringContaining(photo),
    genderName: '女',
    birthday: '1993-01-05',
    tags: ['咖啡', '骑行'],
    business1: '设计',
    business1IsPublic: 0,
    city: '浙江省 杭州市',
    cityIsPublic: 1,
    titleIsPublic: 1,
    pianhaokaiguan: 1,
  })
  const { data } = await other.get('/open/user/info', { userId: me.id })
  expect(data).toMatchObject({ nickname: '安娜', city: '杭州市' })
  // Searches the whole reply, so the hidden value can't slip out under another field name.
  expect(JSON.stringify(data)).not.toContain('设计')

  // The value isn't sent again: hiding it had kept it stored. An empty bio, by contrast, is a real
  // value and clears the field.
  await change({ business1IsPublic: 1, bio: '' })
  expect((await other.get('/open/user/info', { userId: me.id })).data).toMatchObject({
    business1: '设计',
    signature: '',
  })
})

test('a profile update with an invalid field changes nothing', async () => {
  const { user } = await startServer()
  const me = user({ bio: '观展', username: 'anna_1' })
  user({ username: 'Taken' })
  // Among these, "taken" collides with "Taken" because case is ignored, and 2001 was not a leap
  // year, so it had no 29 February.
  for (const invalid of [
    {},
    { nickname: '  ' },
    { username: 'taken' },
    { username: '安娜安娜' },
    { email: 'anna@home' },
    { avatar: 'https://a.example/pixel.gif' },
    { birthday: '2001-02-29' },
    { birthday: '2999-01-01' },
    { gender: 3 },
    { tags: null },
  ]) {
    // Adds a valid bio to each invalid field, so that a partial update would show up below. The
    // empty form stays empty, since it has to be refused as such.
    const { code } = await me.postJson('/open/mine/profile/update', {
      ...invalid,
      ...(Object.keys(invalid).length && { bio: 'x' }),
    })
    expect(code, JSON.stringify(invalid)).toBeGreaterThan(0)
  }
  expect((await me.get('/open/mine/profile')).data).toMatchObject({
    bio: '观展',
    username: 'anna_1',
    tags: [],
  })
  // A user's own name in another case isn't taken by someone else, so it is allowed.
  expect((await me.postJson('/open/mine/profile/update', { username: 'Anna_1' })).code).toBe(0)
})

test('cities are listed by province, and professions by field', async () => {
  const { guest, context } = await startServer()
  addChoices(context)
  const get = async (path: string, query = {}) => (await guest.get(path, query)).data
  const provinces = await get('/open/china-region/provinces')
  // Provinces come grouped by initial letter, hence the flattening before they are counted and the
  // access by Z for 浙江省.
  expect(Object.values(provinces).flat()).toHaveLength(34)
  const [zhejiang] = provinces.Z
  expect(zhejiang.name).toBe('浙江省')
  expect(await get('/open/china-region/cities', { provinceId: zhejiang.id })).toContainEqual({
    id: expect.any(Number),
    name: '杭州市',
    initial: 'H',
  })

  // Professions have two levels: the list gives the fields, and the children of a field point back
  // to it by parentId.
  const [field] = await get('/open/dics/list', { type: CHOICE.profession })
  expect((await get('/open/dics/children', { parentId: field.id }))[0]).toEqual({
    id: expect.any(Number),
    name: '展会策划',
    parentId: field.id,
  })
})

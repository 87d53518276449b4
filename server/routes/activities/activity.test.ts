/*
 * Tests activities through the API, from saving and publishing to signing up, listing and the
 * personal activity page. Most tests place activities directly in the database with `addActivity`,
 * relative to the server's clock, and then compare what the organiser, participants, strangers and
 * guests get to see. Tests of saving use the form route instead, since its checks are their
 * subject. The clock starts at noon on 2026-03-10, which the dates written out in filters and
 * messages rely on.
 */
import { expect, test } from 'vitest'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { addContent, addFile, addMark, type NewContent } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { type Client, startServer, type TestServer } from '../../testing'

/**
 * Complete and valid; the tests of refused sign-ups spoil one field of it at a time.
 */
const registrant = { name: '林小舟', certType: '护照', certNo: 'E1', phone: '13800000001' }

/** Adds an activity of two hours. */
function addActivity(
  { context, clock }: TestServer,
  user_id: number,
  startsInHours: number,
  row: Partial<NewContent>,
) {
  // The start can be negative: -1 is an activity that still runs for an hour, -3 one that ended an
  // hour ago.
  const start_at = clock.now + startsInHours * HOUR_MS
  return addContent(context, {
    kind: KIND.activity,
    user_id,
    city: '上海市',
    lat: 31.2,
    lng: 121.4,
    start_at,
    end_at: start_at + 2 * HOUR_MS,
    ...row,
  })
}

const titles = ({ data }: { data: { list: { title: string }[] } }) => data.list.map(({ title }) => title)

test('upcoming activities are listed by city or by time, and filtered by city', async () => {
  const server = await startServer()
  const { id } = server.user()
  addActivity(server, id, -20, { title: '昨天' })
  addActivity(server, id, 48, { title: '后天' })
  // A little west of the others in Shanghai, so that sorting by distance from longitude 120 has no
  // tie between this one and 后天.
  addActivity(server, id, -1, { title: '现在', lng: 121.1 })
  addActivity(server, id, 5, { title: '远处', city: '杭州市', lat: 30.2, lng: 120.2 })
  addActivity(server, id, 5, { title: '草稿', status: 0 })

  const search = async (query = {}) => titles(await server.guest.get('/open/api/activity/list', query))
  expect(await search()).toEqual(['现在', '远处', '后天'])
  expect(await search({ city: '上海' })).toEqual(['现在', '后天'])
  expect(await search({ latitude: 30, longitude: 120 })).toEqual(['远处', '现在', '后天'])
  // Even with a position, `sort: 'time'` goes back to the order of the start times: -1, 5 and 48
  // hours.
  expect(await search({ latitude: 30, longitude: 120, sort: 'time' })).toEqual(['现在', '远处', '后天'])
  expect(await search({ city: '杭州', page: 2 })).toEqual([])
  expect(await search({ city: '北京' })).toEqual([])
})

test('an activity without a place comes after those with a distance, and a province includes its cities', async () => {
  const server = await startServer()
  const { id } = server.user()
  // It starts first, so it leads the list by time. Once a position is given it has no distance to
  // compare and moves to the end instead of dropping out.
  addActivity(server, id, 1, { title: '线上', city: null, lat: null, lng: null })
  addActivity(server, id, 2, { title: '杭州', city: '杭州市', lat: 30.2, lng: 120.2 })
  // The activity stores just its city, which doesn't contain the name of the province. The filter
  // has to find 杭州市 through its parent entry.
  const province = server.context.db.insert('dics', { type: 3, name: '浙江省' })
  server.context.db.insert('dics', { type: 3, name: '杭州市', parent_id: province })

  const search = async (query = {}) => titles(await server.guest.get('/open/api/activity/list', query))
  expect(await search()).toEqual(['线上', '杭州'])
  expect(await search({ latitude: 30, longitude: 120 })).toEqual(['杭州', '线上'])
  expect(await search({ city: '浙江' })).toEqual(['杭州'])
})

test('activities are filtered by tab, type, tag and date', async () => {
  const server = await startServer()
  const { user, guest, context } = server
  const { db } = context
  const me = user()
  const type = db.insert('dics', { type: 8, name: '去见', ename: 'meet' })
  const tag = db.insert('dics', { type: 8, parent_id: type, name: '咖啡局' })
  const data = { tags: String(tag), tagNames: '咖啡局' }
  // At noon plus 1, 2, 30 and -40 hours, these fall on March 10 at 13:00 and 14:00, March 11 at
  // 18:00 and March 8 at 20:00. The date filters below depend on this.
  addActivity(server, me.id, 1, { title: '晨跑' })
  const wanted = addActivity(server, me.id, 2, { title: '三点钟', cat_id: type, data })
  addActivity(server, me.id, 30, { title: '咖啡豆课', cat_id: type })
  addActivity(server, me.id, -40, { title: '前天' })
  addMark(context, me.id, 'collect', wanted)

  const search = async (query: object) =>
    titles(await guest.get('/open/api/activity/list', { sort: 'time', ...query }))
  // The one collected activity leads; the others, without any mark, follow by time.
  expect(await search({ tab: 'hot' })).toEqual(['三点钟', '晨跑', '咖啡豆课'])
  // Without a `tagId` the tab is searched as text, so it finds 咖啡 in a tag name and in a title.
  // With a `tagId`, the course that merely has the word in its title is left out.
  expect(await search({ tab: '咖啡' })).toEqual(['三点钟', '咖啡豆课'])
  expect(await search({ tab: '咖啡局', tagId: tag })).toEqual(['三点钟'])
  expect(await search({ typeId: type, tab: 'all' })).toEqual(['三点钟', '咖啡豆课'])
  // An end date alone still leaves out what is over. A start date in the past, as in the next
  // line, brings past activities back.
  expect(await search({ dateEnd: '2026-03-10' })).toEqual(['晨跑', '三点钟'])
  expect(await search({ dateStart: '2026-03-08', dateEnd: '2026-03-09' })).toEqual(['前天'])

  expect((await guest.get('/open/api/activity/tabs', { typeId: type })).data).toEqual([
    { key: '咖啡局', label: '咖啡局', dicsid: tag },
  ])
})

test('a sign-up checks the shown price and time, free places and earlier sign-ups', async () => {
  const server = await startServer()
  const { user, context } = server
  const [organiser, me, other] = [user(), user({ nickname: '小林' }), user()]
  // Prices are stored in hundredths: 1990 is the 19.9 that the form shows. Four places are free.
  const id = addActivity(server, organiser.id, 5, { title: '骑行', price: 1990, data: { maxPeople: 4 } })
  // Sends `feeAmount` and `startTime` as they are at the moment of the call. Both are declared
  // below, which works because nothing calls this before then.
  const signUp = (who: typeof me, count: number, clientId = '') =>
    who.post('/open/api/activity/signup', {
      activityId: id,
      quantity: count,
      registrants: JSON.stringify(Array(count).fill(registrant)),
      clientId,
      feeAmount,
      startTime,
    })

  let [feeAmount, startTime] = [15, '2026-03-10 17:00']
  // The form still shows 15. The refusal protects users from paying a price or coming at a time
  // they haven't seen.
  expect((await signUp(me, 3, 'tap')).msg).toBe('价格已变为¥19.9，请确认后重新提交')
  startTime = '2026-03-09 17:00'
  expect((await signUp(me, 3, 'tap')).msg).toBe('时间已改为2026-03-10 17:00，请确认后重新提交')
  startTime = '2026-03-10 17:00'
  feeAmount = 19.9
  // The same `clientId` twice gives one order. The two refusals before it used "tap" as well, so a
  // failed attempt must not be remembered as the answer.
  const [first, again] = [await signUp(me, 3, 'tap'), await signUp(me, 3, 'tap')]
  expect(first.data).toMatch(/^\d{15}$/)
  expect(again.data).toBe(first.data)
  // Three people at 1990 make 5970; a second order would have doubled it.
  expect(context.db.value('SELECT sum(total) FROM orders')).toBe(5970)
  expect(await signUp(me, 1)).toMatchObject({ code: 409, msg: '您已报名该活动' })
  expect(await signUp(other, 2)).toMatchObject({ msg: '仅剩1个名额' })

  // Two people want the last place at the same moment. The codes are sorted because the test
  // doesn't care who wins, only that exactly one does.
  const last = await Promise.all([signUp(other, 1), signUp(organiser, 1)])
  expect(last.map(({ code }) => code).sort()).toEqual([0, 409])
  expect((await signUp(user(), 1)).msg).toBe('名额已满')

  // The list has a line for each person, not for each order: the three places of one sign-up
  // become the buyer and two companions. `slice(1)` skips the latest sign-up, which belongs to the
  // winner of the last place.
  const { data } = await other.get('/open/api/activity/users', { activityId: id, type: 'joined' })
  expect(data.total).toBe(4)
  expect(data.list.slice(1).map(({ nickName }: { nickName: string }) => nickName)).toEqual([
    '小林',
    '小林的同伴',
    '小林的同伴',
  ])
  // Names of companions and document numbers are for the organisation, not for other participants.
  expect(JSON.stringify(data)).not.toContain(registrant.certNo)
  const detail = (who: typeof me) => who.get(`/open/api/activity/detail/${id}`)
  expect((await detail(me)).data).toMatchObject({ joinedCount: 4, isJoined: true, feeAmount: 19.9 })
})

// The second activity starts in five hours, but its deadline passed an hour before the clock's
// noon, so the deadline has to be checked on its own.
test.each([
  { rule: 'that is over', startsInHours: -3, data: {}, msg: '活动已结束，无法报名' },
  { rule: 'after its deadline', startsInHours: 5, data: { deadline: '2026-03-10 11:00' }, msg: '报名已截止' },
])('signing up for an activity $rule is refused', async ({ startsInHours, data, msg }) => {
  const server = await startServer()
  const id = addActivity(server, server.user().id, startsInHours, { title: '茶会', data })
  const form = { activityId: id, quantity: 1, registrants: JSON.stringify([registrant]) }
  expect((await server.user().post('/open/api/activity/signup', form)).msg).toBe(msg)
})

// An empty list is refused even though it agrees with the quantity of 0. A name of spaces counts
// as missing, and messages count people from 1, so the second registrant's short phone number is
// reported as 报名人2.
test.each([
  [[], '报名人数与报名人信息不符'],
  [[{ ...registrant, name: ' ' }], '请填写报名人1的姓名'],
  [[{ ...registrant, certNo: null }], '请填写报名人1的证件号码'],
  [[registrant, { ...registrant, phone: '1380000000' }], '请填写报名人2的正确手机号'],
])('a sign-up with %j is refused', async (registrants, msg) => {
  const server = await startServer()
  const id = addActivity(server, server.user().id, 5, { title: '茶会' })
  const form = { activityId: id, quantity: registrants.length, registrants: JSON.stringify(registrants) }
  expect((await server.user().post('/open/api/activity/signup', form)).msg).toBe(msg)
})

test('only its organiser can open a draft or an activity taken offline, others get the reason', async () => {
  const server = await startServer()
  const [organiser, me] = [server.user(), server.user()]
  // Each call creates an activity of its own with the given status: 0 is a draft, 2 one taken
  // offline.
  const detail = async (who: typeof me, status: number) =>
    who.get(`/open/api/activity/detail/${addActivity(server, organiser.id, 5, { title: '茶会', status })}`)
  expect((await detail(me, 0)).msg).toBe('活动尚未公开')
  expect((await detail(me, 2)).msg).toBe('活动已下架')
  expect((await detail(organiser, 0)).data).toMatchObject({ title: '茶会', statusId: 0 })
  expect((await me.get('/open/api/activity/detail/999')).code).toBe(404)
})

test('a host with several activities is listed once as a buddy, at the place of the next one', async () => {
  const server = await startServer()
  const { user, guest, context } = server
  const cat_id = context.db.insert('dics', { type: 8, name: '去见', ename: 'meet' })
  const host = user({ nickname: '小林', city: '杭州市', hidden: '["city"]', birthday: '1990-03-21' })
  const past = addActivity(server, host.id, -9, { title: '上次' })
  // Two sign-ups from two buyers for the past activity make the `playCount` of 2 that is expected
  // below.
  for (const buyer_id of [user().id, user().id])
    context.db.insert('orders', {
      no: String(buyer_id),
      kind: 'signup',
      buyer_id,
      seller_id: host.id,
      content_id: past,
      qty: 1,
      status: 'open',
      created_at: 0,
    })
  // The first of these is sooner than the other host's in five hours and the second later. Listed
  // once at the sooner one, the host comes first.
  for (const startsInHours of [3, 8])
    addActivity(server, host.id, startsInHours, { cat_id, data: { tags: '1', tagNames: '饭搭子' } })
  const other = user()
  addActivity(server, other.id, 5, { cat_id })
  // The activity of a deleted user must appear in neither list.
  addActivity(server, user({ deleted_at: context.now() }).id, 5, { cat_id })

  expect((await guest.get('/open/api/activity/buddies')).data).toMatchObject([
    { id: host.id, nickname: '小林', catName: '饭搭子', playCount: 2 },
    { id: other.id },
  ])
  // This list shows offers, not hosts, so the same host appears for both activities: two plus one
  // makes three.
  const { data } = await guest.get('/open/api/activity/dazi-list')
  expect(data.list).toHaveLength(3)
  // The city is blank because the host hides it. The birthday is on the first day of Aries, a
  // boundary that an error of one day would miss.
  expect(data.list[0]).toMatchObject({ user: { city: '', constellation: '白羊座' }, playCount: 2 })
})

test('an activity with invalid coordinates has no distance and no place on the map', async () => {
  const { user } = await startServer()
  const form = { title: '茶会', statusId: 1, startTime: '2026-03-11 15:00' }
  const detailAt = async (locationLat: number, locationLng: number) => {
    const { data: id } = await user().post('/open/api/activity/save', { ...form, locationLat, locationLng })
    const here = { latitude: 31.2, longitude: 121.4 }
    return (await user().get(`/open/api/activity/detail/${id}`, here)).data
  }
  // One wrong coordinate discards both: -181 is beyond the range of longitudes, and the valid
  // latitude beside it is dropped too, since half a position can't be shown.
  const nowhere = { locationLat: null, locationLng: null, distance: '' }
  expect(await detailAt(1e9, 121.4)).toMatchObject(nowhere)
  expect(await detailAt(31.2, -181)).toMatchObject(nowhere)
  expect(await detailAt(31.2, 121.4)).toMatchObject({ locationLat: 31.2, locationLng: 121.4 })
})

test('an activity is drafted, published with a group chat, taken offline and deleted by its organiser', async () => {
  const server = await startServer()
  const { user, context } = server
  const [me, other] = [user(), user()]
  const type = context.db.insert('dics', { type: 8, name: '去见' })
  const picture = addFile(context, me.id, 'tea.jpg', Buffer.from(''))
  // The content mixes what must survive (text, a lone "<", the organiser's own picture) with what
  // must not: event handlers, a script and an image from another host.
  const form = {
    title: '茶会',
    content: `<p onclick="x()">三点 <script>x()</script>< 四点</p><img src='${picture}' onerror=x()><img src="https://a.example/1.png">`,
    imgs: picture,
    categoryId: type,
    tagNames: '只给我看',
    startTime: '2026-03-11 15:00',
    endTime: '2026-03-11 17:00',
    feeType: 1,
    feeAmount: 19.9,
  }
  const save = async (more: object) => (await me.post('/open/api/activity/save', { ...form, ...more })).data
  // Saving twice with the same `clientId` gives the same draft, so a repeated request doesn't
  // leave two.
  const id = await save({ statusId: 0, clientId: 'tap' })
  expect(await save({ statusId: 0, clientId: 'tap' })).toBe(id)
  const detail = async (who: typeof me) => who.get(`/open/api/activity/detail/${id}`)
  expect((await detail(other)).msg).toBe('活动尚未公开')
  expect(await save({ statusId: 1, clientId: 'tap', title: '晚茶会' })).toBe(id) // the reply to the draft was lost
  expect((await detail(other)).data.title).toBe('晚茶会')

  expect(await save({ id, statusId: 1 })).toBe(id)
  // The typed tag isn't a known one, so others get the name of the type in its place and an empty
  // `tagNames`, while the organiser still sees what they typed.
  const { data } = await detail(other)
  expect(data).toMatchObject({
    tags: ['去见'],
    tagNames: '',
    feeAmount: 19.9,
    chatGroupId: expect.any(Number),
  })
  // Handlers, script and foreign image are gone, the lone "<" is escaped, and the picture has
  // become an address under /files/.
  expect(data.content).toMatch(/^<p>三点 &lt; 四点<\/p><img src="[^"]*\/files\/\w+\.jpg">$/)
  expect((await detail(me)).data.tags).toEqual(['只给我看'])

  // `feeType` 1 means there is a fee, so both an empty amount and 0 are refused.
  for (const feeAmount of ['', 0])
    expect((await me.post('/open/api/activity/save', { ...form, statusId: 1, feeAmount })).msg).toBe(
      '请填写活动费用',
    )
  const moment = { ...form, statusId: 1, endTime: form.startTime } // the form allows equal times
  expect((await me.post('/open/api/activity/save', moment)).code).toBe(0)

  // 404 rather than a refusal: for anyone else, there is no such activity to take offline.
  expect((await other.post('/open/api/activity/offline', { id })).code).toBe(404)
  await me.post('/open/api/activity/offline', { id })
  expect((await detail(other)).msg).toBe('活动已下架')
  server.clock.now += 9 * DAY_MS
  expect(await save({ id, statusId: 1 })).toBe(id) // past activities can be corrected
  // The same past time is refused for a new activity, though the line above accepts it for an
  // existing one.
  const late = await me.post('/open/api/activity/save', { ...form, statusId: 1 })
  expect(late.msg).toBe('活动时间已过，请重新选择')
  await me.post('/open/api/activity/delete', { id })
  expect((await detail(me)).code).toBe(404)
})

test('only verified enterprises are offered the type of official activities, and can publish them', async () => {
  const { context, clock, user } = await startServer()
  const [me, company] = [user(), user()]
  const official = context.db.insert('dics', { type: 8, name: '官方活动', ename: 'official' })
  const opening = context.db.insert('dics', { type: 8, name: '开幕式', parent_id: official })
  context.db.insert('dics', { type: 8, name: '去见', ename: 'meet' })
  // An approved enterprise application (kind qy, status 2), inserted directly to skip the review.
  const application = { kind: 'qy', status: 2, data: { companyName: '一苇会展' }, created_at: clock.now }
  context.db.insert('applications', { ...application, user_id: company.id })
  const offered = async (who: Client) =>
    (await who.get('/open/dics/tree', { type: 8 })).data.map(({ name }: { name: string }) => name)
  // 开幕式 is missing from both results because only the names at the top of the tree are read.
  expect([await offered(me), await offered(company)]).toEqual([['去见'], ['官方活动', '去见']])

  const form = { title: '开幕', startTime: '2026-03-11 15:00' }
  const save = (who: Client, more: object) => who.post('/open/api/activity/save', { ...form, ...more })
  // The child type has to be refused as well, or the rule could be passed by by choosing it
  // instead of its parent.
  for (const categoryId of [official, opening]) {
    expect(await save(me, { categoryId, statusId: 1 })).toMatchObject({ code: 460, field: 'type' })
    expect(await save(company, { categoryId, statusId: 1 })).toMatchObject({ code: 0 })
  }
  // The type is checked on publishing, not on saving a draft.
  const { data: draft } = await save(me, { categoryId: official, statusId: 0 })
  expect(await save(me, { id: draft, categoryId: official, statusId: 1 })).toMatchObject({ field: 'type' })
  context.db.run('UPDATE content SET status = 1 WHERE id = ?', draft) // published by an earlier version
  // Already public with this type, so its author can still correct the title.
  expect(await save(me, { id: draft, categoryId: official, statusId: 1, title: '开幕式' })).toMatchObject({
    code: 0,
  })
})

test('an activity keeps its link to an exhibition that became hidden, but a new link to one is refused', async () => {
  const server = await startServer()
  const { user, guest, context } = server
  const [me, other] = [user(), user()]
  const expo = addContent(context, { kind: KIND.exhibition, user_id: other.id, title: '茶业展' })
  // The values are bound by position, so `row` must name `status` before `power`.
  const hide = (row: object) =>
    context.db.run('UPDATE content SET (status, power) = (?, ?) WHERE id = ?', ...Object.values(row), expo)
  const form = { title: '茶会', startTime: '2026-03-11 15:00', statusId: 1 }
  const save = (more: object) => me.post('/open/api/activity/save', { ...form, ...more })
  const { data: id } = await save({ exhibitionId: expo })
  const linked = async (who: { get: typeof me.get }) => {
    const { exhibitionId, exhibitionName } = (await who.get(`/open/api/activity/detail/${id}`)).data
    return [exhibitionId, exhibitionName]
  }

  // Two independent ways to be hidden: by a status other than 5, or by `power` while the status
  // stays at 5.
  for (const hidden of [
    { status: 6, power: 0 },
    { status: 5, power: 2 },
  ]) {
    hide(hidden)
    // The author still gets the id, without a name, so that their form can send it back; guests
    // get neither.
    expect([await linked(me), await linked(guest)]).toEqual([
      [expo, ''],
      [null, ''],
    ])
    const [exhibitionId] = await linked(me)
    expect((await save({ id, exhibitionId, title: '晚茶会' })).data).toBe(id)
    // The same exhibition is refused in a new activity, so keeping a link depends on the activity
    // having had it before.
    expect(await save({ exhibitionId: expo })).toMatchObject({ code: 400, field: 'exhibition' })
    // The link comes back for guests with its name, which proves that saving in between hasn't
    // erased it.
    hide({ status: 5, power: 0 })
    expect(await linked(guest)).toEqual([expo, '茶业展'])
  }
  context.db.run('UPDATE content SET deleted_at = 1 WHERE id = ?', expo)
  expect(await linked(me)).toEqual([null, ''])
})

test('a public activity can only become a draft if its author got no reply and nobody signed up', async () => {
  const server = await startServer()
  const [me, guest] = [server.user(), server.user()]
  const form = { title: '茶会', startTime: '2026-03-11 15:00' }
  const save = (more: object) => me.post('/open/api/activity/save', { ...form, ...more })
  const { data: id } = await save({ statusId: 0, clientId: 'begun' })
  // Publishing uses the `clientId` "sent". A later save with the same one means that its author
  // never saw this reply and may still believe it is a draft.
  await save({ id, statusId: 1, clientId: 'sent' })
  const isVisible = async () => (await guest.get(`/open/api/activity/detail/${id}`)).code === 0

  // From another window the id differs, so neither a draft (0) nor offline (2) can be reached by
  // saving; taking it offline has a route of its own.
  for (const statusId of [0, 2])
    expect(await save({ id, statusId, clientId: 'other window' })).toMatchObject({
      code: 409,
      msg: '活动已发布，如需修改请先下架',
    })
  const signUp = { activityId: id, quantity: 1, registrants: JSON.stringify([registrant]) }
  await guest.post('/open/api/activity/signup', signUp)
  // Even the matching `clientId` doesn't help once someone has signed up, as the activity would
  // vanish for them.
  expect((await save({ id, statusId: 0, clientId: 'sent' })).code).toBe(409)
  expect(await isVisible()).toBe(true)

  // Refunding the single order removes the obstacle, and the same request succeeds.
  server.context.db.run("UPDATE orders SET status = 'refunded'")
  expect((await save({ id, statusId: 0, clientId: 'sent' })).code).toBe(0)
  expect(await isVisible()).toBe(false)
})

test('a type counts each viewer of its coming activities once, without the organisers', async () => {
  const server = await startServer()
  const { context, guest, user } = server
  const [host, reader] = [user(), user()]
  const cat_id = context.db.insert('dics', { type: 8, name: '去见' })
  const activities = [1, 2, 3].map((hours) => addActivity(server, host.id, hours, { cat_id }))
  const past = addActivity(server, host.id, -9, { cat_id })
  // Six views in all: two people on three activities. Leaving out the host and counting the reader
  // once gives 1; the viewer of the past activity doesn't count either.
  for (const id of activities) for (const who of [host, reader]) addMark(context, who.id, 'view', id)
  addMark(context, user().id, 'view', past)
  const [type] = (await guest.get('/open/api/activity/categories')).data
  expect(type).toMatchObject({ name: '去见', viewerCount: 1 })
})

test('guests of past activities have done something together, but not of cancelled ones', async () => {
  const server = await startServer()
  const { clock, user } = server
  const [host, ...guests] = [user(), user(), user()]
  const signUp = async (who: (typeof guests)[0], activityId: number) =>
    who.post('/open/api/activity/signup', {
      activityId,
      quantity: 1,
      registrants: JSON.stringify([registrant]),
    })
  const [cancelled, held] = [5, 6].map((hours) => addActivity(server, host.id, hours, {}))
  await signUp(guests[0], cancelled)
  await signUp(guests[1], held)
  // Deleted before it begins, so it never takes place, although its sign-up exists and its time
  // has passed a day later.
  await host.post('/open/api/activity/delete', { id: cancelled })
  clock.now += DAY_MS
  const companions = async (who: { id: number }) =>
    (await host.get(`/open/api/activity/page/${who.id}`)).data.activityInfo.playedWithCount
  // The host has done something with the guest of the held activity, and nothing with the one
  // whose activity was cancelled.
  expect([await companions(host), await companions(guests[0])]).toEqual([1, 0])
  // Deleting it afterwards doesn't undo the meeting, so the count stays at 1.
  await host.post('/open/api/activity/delete', { id: held }) // it had taken place
  expect(await companions(host)).toBe(1)
})

test("a user's activity page shows what they organise and, unless hidden, their preferences and history", async () => {
  const server = await startServer()
  const { user, context } = server
  const [me, other] = [user(), user()]
  const cat_id = context.db.insert('dics', { type: 8, name: '去见' })
  const next = addActivity(server, me.id, 5, { title: '明天', cat_id })
  const joined = addActivity(server, other.id, 2, { title: '茶会', cat_id })
  const form = { activityId: joined, quantity: 1, registrants: JSON.stringify([registrant]) }
  await me.post('/open/api/activity/signup', form)

  // Published a millisecond later but starting last, it separates the two fields: `latestActivity`
  // goes by publication, `currentActivity` by the nearest start.
  const later = addActivity(server, me.id, 9, { published_at: server.clock.now + 1 })
  const pageOf = async () => (await other.get(`/open/api/activity/page/${me.id}`)).data
  expect(await pageOf()).toMatchObject({
    currentActivity: { id: next },
    latestActivity: { id: later },
    activityPrefs: { top1: '去见', top2: '' },
    activityHistory: [{ id: later }, { title: '明天' }],
  })
  // This history holds what the user joined, whereas `activityHistory` on the page holds what they
  // organise.
  const historyFor = async (viewer: Client) =>
    (await viewer.get(`/open/api/activity/history/${me.id}`)).data.map(
      ({ title }: { title: string }) => title,
    )
  const blocked = user()
  addMark(context, me.id, 'block', blocked.id)
  // Before it is over, it would tell where to find them.
  expect([await historyFor(server.guest), await historyFor(other), await historyFor(me)]).toEqual([
    [],
    [],
    ['茶会'],
  ])
  // The activity started after two hours and lasted two, so after five it is over and can be
  // shown.
  server.clock.now += 5 * HOUR_MS
  expect([await historyFor(server.guest), await historyFor(blocked)]).toEqual([['茶会'], []])
  // A blocked user gets the same reply as for hidden preferences, so it doesn't tell them that
  // they are blocked.
  expect((await blocked.get(`/open/api/activity/page/${me.id}`)).data).toMatchObject({
    activityPrefs: null,
    activityInfo: { activityPrefPublic: 0 },
  })

  await me.postJson('/open/api/activity/profile/save', { isPublic: 0 })
  expect((await me.get('/open/api/activity/profile')).data).toMatchObject({ isPublic: 0 })
  expect(await pageOf()).toMatchObject({ activityPrefs: null, activityInfo: { activityPrefPublic: 0 } })
  // Hiding applies to others; the user keeps seeing their own history.
  expect([await historyFor(other), await historyFor(me)]).toEqual([[], ['茶会']])
})

test('the lists of an activity name participants who hide their trail only to the organiser and each other', async () => {
  const server = await startServer()
  const { context, user, guest } = server
  const [organiser, open, stranger] = [user(), user({ nickname: '开朗', avatar: 'a.jpg' }), user()]
  const hidden = user({ nickname: '低调', avatar: 'b.jpg', company: '禾木', hidden: '["trail"]' })
  const id = addActivity(server, organiser.id, 5, { title: '茶会' })
  // Both sign up for two people and collect the activity, so each appears among the joined and
  // among the wishes.
  for (const { post } of [open, hidden]) {
    const registrants = JSON.stringify([registrant, registrant])
    await post('/open/api/activity/signup', { activityId: id, quantity: 2, registrants })
    await post('/open/interaction/collect', { lordid: id, state: 1 })
  }
  // Combines names from the participants list with the number of avatars in the detail, since a
  // name hidden in one could still be given away by the other.
  const seenBy = async (viewer: Client, type: string) => {
    const { data } = await viewer.get('/open/api/activity/users', { activityId: id, type })
    const { joinedAvatars, wishAvatars } = (await viewer.get(`/open/api/activity/detail/${id}`)).data
    const avatars = type === 'joined' ? joinedAvatars : wishAvatars
    return [data.list.map(({ nickName }: { nickName: string }) => nickName), avatars.length]
  }

  // The hidden participant and companion stay in the list as anonymous lines, and the total
  // remains 4, but their avatar is left out everywhere.
  for (const viewer of [guest, stranger]) {
    expect(await seenBy(viewer, 'joined')).toEqual([['匿名用户', '匿名用户的同伴', '开朗', '开朗的同伴'], 1])
    expect((await seenBy(viewer, 'wish'))[1]).toBe(1)
    const listed = (await viewer.get('/open/api/activity/list')).data.list[0]
    const { data } = await viewer.get('/open/api/activity/users', { activityId: id })
    expect([listed.joinedAvatars.length, listed.wishAvatars.length, data.total]).toEqual([1, 1, 4])
    // `toEqual` allows no further field, so neither the company nor an id can slip through.
    expect(data.list[0]).toEqual({ userId: null, nickName: '匿名用户', avatar: '' })
  }
  // Those who will meet there see each other by name, with both avatars.
  for (const viewer of [organiser, open, hidden])
    expect(await seenBy(viewer, 'joined')).toEqual([['低调', '低调的同伴', '开朗', '开朗的同伴'], 2])

  // A block outweighs taking part together: the blocked participant is treated like a stranger
  // again.
  addMark(context, hidden.id, 'block', open.id)
  expect(await seenBy(open, 'joined')).toEqual([['匿名用户', '匿名用户的同伴', '开朗', '开朗的同伴'], 1])
  // After the refund they are no longer a participant, so their lines disappear instead of
  // becoming anonymous.
  context.db.run("UPDATE orders SET status = 'refunded' WHERE buyer_id = ?", hidden.id)
  expect(await seenBy(organiser, 'joined')).toEqual([['开朗', '开朗的同伴'], 1])
  // Offline, the organiser still needs the list of who signed up, while a participant gets 404.
  await organiser.post('/open/api/activity/offline', { id })
  expect(await seenBy(organiser, 'joined')).toEqual([['开朗', '开朗的同伴'], 1])
  expect((await open.get('/open/api/activity/users', { activityId: id })).code).toBe(404)
})

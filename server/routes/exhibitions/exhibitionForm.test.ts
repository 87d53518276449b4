/*
 * Tests the form with which an organiser writes, publishes and changes an exhibition, along with
 * the city lookup that the form uses. `startWithOrganiser` prepares regions, categories, two users
 * and a complete form, and each test saves variations of it. In these tests status 0 is a draft, 5
 * is online and 6 is offline. Results are read back through the public lists, the detail, the
 * notices and the database.
 */
import { expect, test } from 'vitest'
import { MINUTE_MS } from '#shared/durations'
import { addFile } from '../../db/seed/insert'
import { startServer, type TestUser } from '../../testing'

const PHONE = '13800000001'

/**
 * Builds a region tree of continent, country, province and city, and a category tree of two
 * levels. Shanghai appears twice, as a province and as the city inside it, which is what the
 * address matching has to cope with.
 */
async function startWithOrganiser() {
  const server = await startServer()
  const { db } = server.context
  const dic = (type: number, name: string, parent_id = 0) => db.insert('dics', { type, name, parent_id })
  const asia = dic(3, '亚洲')
  const china = dic(3, '中国', asia)
  const [jiangsu, shanghai] = [dic(3, '江苏省', china), dic(3, '上海市', china)]
  const cities = { nanjing: dic(3, '南京市', jiangsu), shanghai: dic(3, '上海市', shanghai) }
  const furniture = dic(2, '家具', dic(2, '消费品'))

  const [organiser, reader] = [server.user({ nickname: '衡木会展' }), server.user()]
  const exhibition = {
    typeid: 2,
    statusid: 5,
    title: '华东家具展',
    title2: 'East China Furniture Expo',
    content: '<p>每年九月</p>',
    imgs: addFile(server.context, organiser.id, 'hall.jpg', Buffer.from('x')),
    longitude: 121.3,
    latitude: 31.19,
    shows: {
      showtime: '2099-09-10 至 2099-09-13',
      addr: '上海市崧泽大道 333 号',
      addrName: '东岸会展中心',
      area1: String(asia),
      area2: china,
      cityid: cities.shanghai,
      typecode1: furniture,
      listener: '85000',
    },
  }
  // The merge is shallow: passing `shows` replaces the whole object. Tests that change one field
  // in it therefore spread `exhibition.shows` first.
  const save = (more: object) => organiser.postJson('/open/home/txtadd', { ...exhibition, ...more })
  // The type "zhan" goes with every action because the online route refuses requests without it.
  const runAction = (action: string, productId: number, who: TestUser = organiser) =>
    who.post(`/open/qiyehao/products/${action}`, { productId, type: 'zhan' })
  return { ...server, asia, china, cities, furniture, organiser, reader, exhibition, save, runAction }
}

test('an exhibition can be found only while it is online, and its visitors are notified of changes', async () => {
  const { reader, organiser, china, furniture, exhibition, save, runAction } = await startWithOrganiser()
  const { data: id } = await save({ statusid: 0, clientId: 'one' })
  // Filters by the country although the exhibition is saved with a city, so it is found only if
  // regions below the country count too.
  const listed = async () =>
    (await reader.get('/open/durad/zhan/list', { regionId: china, typecode2: furniture })).data.list
  const search = async () =>
    (await reader.get('/open/api/search/exhibitions', { keyword: '东岸会展' })).data.list
  const noticeTexts = async () =>
    (await reader.get('/open/message/system')).data.map((notice: { content: string }) => notice.content)
  expect(await listed()).toEqual([])

  // Naming the draft's id updates it: the reply must carry the same id, and the status changes
  // from 0 to 5.
  expect((await save({ lordid: id })).data).toBe(id)
  expect(await listed()).toMatchObject([
    {
      ...{ id, title: '华东家具展', title2: 'East China Furniture Expo', location: '上海 · 东岸会展中心' },
      ...{ startDate: '2099-09-10', endDate: '2099-09-13', typename1: '消费品', typename2: '家具' },
    },
  ])
  expect(await search()).toMatchObject([{ title: '华东家具展' }])
  expect((await save({ lordid: id, title: '改' })).msg).toBe('已上架的展会不可编辑，请先下架')

  // Someone else's exhibition is reported as not found, and the organiser can still take it
  // offline afterwards.
  expect((await runAction('offline', id, reader)).code).toBe(404)
  await runAction('offline', id)
  expect(await listed()).toEqual([])
  // Saving with status 6 edits the text without putting the exhibition back online. That takes the
  // separate action below.
  await save({ lordid: id, statusid: 6, title: '华东家具与家居展' })
  expect((await organiser.get('/open/home/detail', { lordid: id })).data).toMatchObject({
    ...{ statusid: 6, title: '华东家具与家居展', locationName: '东岸会展中心' },
    startdatastj: { listener: '85000', area2: String(china) },
  })
  expect((await runAction('online', id)).code).toBe(0)
  expect(await listed()).toMatchObject([{ id, title: '华东家具与家居展' }])
  expect((await runAction('online', id)).msg).toBe('展会已上架')

  const visitor = { comname: '一苇', lxrname: '林', lxrphone: PHONE, cardtype: '护照', cardno: 'E1' }
  // From here on there is a booking, which makes past dates unacceptable and makes the visitor a
  // receiver of notices.
  await reader.postJson('/open/exhibition/book/ticket', { lordid: id, visitors: [visitor] })
  await runAction('offline', id)
  const tryDates = (showtime: string, statusid = 6) =>
    save({ lordid: id, statusid, shows: { ...exhibition.shows, showtime } })
  // The dates are refused even though the exhibition stays offline, because somebody has already
  // booked.
  expect((await tryDates('2020-10-10 至 2020-10-13')).msg).toBe(
    '已有人预订，展会时间不能早于现在，请重新选择',
  )
  await tryDates('2099-11-10 至 2099-11-13') // visitors only hear of the dates that are published
  await tryDates('2099-10-10 至 2099-10-13', 5)
  await runAction('delete', id)
  // The newest notice comes first. Two date changes were saved, but only the published one is
  // announced. The booking notice has the edited title, while later ones have the original,
  // because `tryDates` saves the original title again.
  expect(await noticeTexts()).toEqual([
    '《华东家具展》已取消',
    '《华东家具展》的发布者“衡木会展”将时间改为2099-10-10至2099-10-13，如不便参加，展会结束前未验票的都可以退票',
    '《华东家具与家居展》预订成功，1张门票已放入“我的票夹”，入场时请出示二维码',
  ])
  expect((await organiser.get('/open/home/detail', { lordid: id })).code).toBe(404)
})

test('publishing a draft again after a lost reply stores the latest text once', async () => {
  const { context, save } = await startWithOrganiser()
  const { data: lordid } = await save({ statusid: 0, clientId: 'first' })
  // Publishes the draft. The test then acts as if this reply never reached the client.
  await save({ lordid, clientId: 'lost' })
  // The same `clientId` with a changed title must not be refused as an edit of an online
  // exhibition. It returns the same id and stores the new title.
  expect((await save({ lordid, clientId: 'lost', title: '华东家居展' })).data).toBe(lordid)
  expect(context.db.all('SELECT title, status FROM content')).toEqual([{ title: '华东家居展', status: 5 }])
})

test.each([
  { before: 'a draft', previousStatus: 0 },
  { before: 'offline', previousStatus: 6 },
])(
  'a form that got no reply to its publishing can return the exhibition to its earlier state: $before',
  async ({ previousStatus }) => {
    const { context, runAction, save } = await startWithOrganiser()
    const { data: lordid } = await save({ clientId: 'first' })
    await runAction('offline', lordid)
    // Sets the earlier status directly, so that one test body covers both a draft and an offline
    // exhibition. The table has a single row, so no condition is needed.
    context.db.run('UPDATE content SET status = ?', previousStatus)
    const status = () => context.db.value('SELECT status FROM content')

    await save({ lordid, clientId: 'lost' })
    // A different `clientId` means a different form, which may not undo the publishing. It gets
    // 409 and the exhibition stays online.
    expect((await save({ lordid, clientId: 'another form', statusid: previousStatus })).code).toBe(409)
    expect(status()).toBe(5)
    // The form that published is recognised by its `clientId` and may go back to the earlier
    // status.
    expect((await save({ lordid, clientId: 'lost', statusid: previousStatus })).data).toBe(lordid)
    expect(status()).toBe(previousStatus)
  },
)

test('data that the form does not contain is kept', async () => {
  const { context, save } = await startWithOrganiser()
  const { data: id } = await save({ statusid: 0 })
  // Writes a ticket price that the form never sends, then saves the form again. The price survives
  // only if saving merges into the stored data instead of replacing it.
  context.db.run(`UPDATE content SET data = json_set(data, '$.shows.feemenpiao', '50') WHERE id = ?`, id)
  await save({ lordid: id })
  expect(context.db.value(`SELECT data ->> '$.shows.feemenpiao' FROM content`)).toBe('50')
})

// Each case spoils one field of an otherwise complete form. The first has dates that are valid on
// their own, but the end lies before the start.
test.each([
  { missing: 'a valid time', shows: { showtime: '2099-09-13 至 2099-09-10' }, msg: '请选择展会时间' },
  { missing: 'a category', shows: { typecode1: '' }, msg: '请选择展会类别' },
  { missing: 'a valid price', shows: { goodprice: '2000000' }, msg: '标摊单价不能超过100万' },
])('an exhibition without $missing is refused', async ({ shows, msg }) => {
  const { exhibition, save } = await startWithOrganiser()
  expect(await save({ shows: { ...exhibition.shows, ...shows } })).toMatchObject({ code: 400, msg })
})

test('a city is recognised in an address, and added if the country has none of that name', async () => {
  const { context, china, cities, organiser, reader } = await startWithOrganiser()
  const match = async (addr: string, who = reader) =>
    (await who.get('/open/durad/region/city/match', { countryId: china, addr })).data.cityId
  // The road is named after Nanjing, but the address begins with Shanghai, which must win.
  expect(await match('上海市南京路 1 号')).toBe(cities.shanghai)
  // Province and city are recognised with or without their suffixes "省" and "市".
  for (const addr of ['江苏南京奥体大街', '江苏省南京市建邺区', '江苏省南京奥体大街'])
    expect(await match(addr)).toBe(cities.nanjing)
  // Neither address names a known city of the province: one has a road called Shanghai, the other
  // a city missing from the tree followed by a road called Nanjing. The province is the best
  // answer.
  for (const addr of ['江苏省上海路 1 号', '江苏省张家港市南京中路'])
    expect(await match(addr)).toBe(context.db.value("SELECT id FROM dics WHERE name = '江苏省'"))
  // A road name alone must not be taken for a city, so the result is 0.
  expect(await match('南京路 1 号')).toBe(0)

  const resolve = (name: string, countryId = china) =>
    organiser.postJson('/open/durad/region/city/resolve', { countryId, name })
  expect((await resolve('南京')).data).toEqual({ cityId: cities.nanjing, name: '南京市' })
  const { data: added } = await resolve('义乌')
  // The name with its suffix leads to the entry just added, so no second one is created.
  expect((await resolve('义乌市')).data).toEqual(added)
  // An added city is matched for the user who added it, but not yet for others.
  expect([await match('义乌宗泽路', organiser), await match('义乌宗泽路')]).toEqual([added.cityId, 0])
  expect((await resolve('<b>')).code).toBe(400)
  // The parent has to be a country, so the id of a city is refused.
  expect((await resolve('义乌', cities.nanjing)).code).toBe(404)
})

test('a user can only add a limited number of cities', async () => {
  const { china, clock, organiser, reader } = await startWithOrganiser()
  const add = async (who: TestUser, name: string) => {
    clock.now += MINUTE_MS // stays within the rate limit
    return (await who.postJson('/open/durad/region/city/resolve', { countryId: china, name })).code
  }
  const letters = [...'甲乙丙丁戊己庚辛壬癸']
  // Ten characters combined with ten give 100 different names, which are all accepted.
  const names = letters.flatMap((one) => letters.map((other) => `${one}${other}城`))
  for (const name of names) expect(await add(organiser, name)).toBe(0)

  // The 101st new name is refused, but a name that exists still resolves, and another user has an
  // allowance of their own.
  expect([await add(organiser, '子城'), await add(organiser, names[0]), await add(reader, '子城')]).toEqual([
    429, 0, 0,
  ])
})

test('an exhibition without coordinates shows its address in place of the hall', async () => {
  const { reader, exhibition, save } = await startWithOrganiser()
  const shows = { ...exhibition.shows, addr: '国家会展中心5.1H馆', addrName: '' }
  const hallName = async (point: object) => {
    const { data: id } = await save({ shows, ...point })
    return (await reader.get('/open/exhibition/detail', { id })).data.show.showname
  }
  // With empty coordinates, the address stands in for the missing hall name. With the coordinates
  // from the default form, the name stays empty.
  expect(await hallName({ longitude: '', latitude: '' })).toBe('国家会展中心5.1H馆')
  expect(await hallName({})).toBe('')
})

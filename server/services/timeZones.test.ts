/*
 * Checks that dates and times entered without a zone are taken as local time at the place of an
 * activity, exhibition or tour, and that China's time applies where `zone` is null. Most tests
 * start a server, set its clock to a moment written with an explicit UTC offset, and look at both
 * sides of a limit. Others call `timeZoneAt` or `usedUntil` directly. The migration tests put a
 * database back into an earlier state and open its file a second time, which runs the removed
 * migrations again.
 */
import fs from 'node:fs'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Database } from '../db/database'
import { addContent } from '../db/seed/insert'
import { timeZoneAt } from '../db/timeZoneAt'
import { startServer, type TestServer } from '../testing'
import { CHOICE } from './choices'
import { KIND, type Kind } from './content/kinds'
import { applyTransition } from './orders/transitions'
import { usedUntil } from './orders/admission'
import { approveProduct } from './products/publishing'

const FRANKFURT = { locationLat: 50.11, locationLng: 8.65 }
/**
 * Sign-ups send their participants as JSON text within the form.
 */
const registrants = JSON.stringify([{ name: '林小舟', certType: '护照', certNo: 'E1', phone: '13800000001' }])

/** Continent, country and city, as organisers choose them. */
function addRegions({ db }: TestServer['context']) {
  // `row` adds coordinates. Regions without them have to get their zone from elsewhere, such as
  // their country.
  const region = (name: string, parent_id = 0, row = {}) =>
    db.insert('dics', { type: CHOICE.region, name, parent_id, ...row })
  const america = region('北美洲')
  const usa = region('美国', america)
  const lasVegas = region('拉斯维加斯', usa, { lat: 36.17, lng: -115.14 })
  // `added` is a city without coordinates, unlike `lasVegas`.
  return { usa, lasVegas, added: region('里诺', usa), china: region('中国', region('亚洲')) }
}

// Start and end are 14:00 and 15:00 in Frankfurt. Read as China's time they would be 07:00 and
// 08:00 there, and the steps in the afternoon would fail.
test('an activity abroad starts, checks tickets and ends in the time zone of its place', async () => {
  const { user, guest, clock } = await startServer()
  // The offset is that of Frankfurt in winter.
  const at = (time: string): void => void (clock.now = Date.parse(`${time}:00+01:00`))
  at('2026-12-29T08:00')
  const [host, buyer] = [user(), user()]
  const form = {
    ...{ title: '展前早餐', statusId: 1, startTime: '2026-12-30 14:00', endTime: '2026-12-30 15:00' },
    ...{ deadline: '2026-12-30 12:00', locationName: '美因河畔', ...FRANKFURT },
  }
  const { data: activityId } = await host.post('/open/api/activity/save', form)
  const signUp = { activityId, quantity: 1, registrants, startTime: form.startTime }
  const { data: no } = await buyer.post('/open/api/activity/signup', signUp)
  // A new user for each attempt, so that an earlier sign-up can't be the reason for a refusal.
  const late = async () => (await user().post('/open/api/activity/signup', signUp)).msg
  const checkIn = async () => (await host.post('/open/mine/ticket/checkin', { id: no })).msg
  const listed = async (query = {}) =>
    (await guest.get('/open/api/activity/list', query)).data.list.map(({ id }: { id: number }) => id)

  expect((await buyer.get('/open/mine/ticket/list')).data.list).toMatchObject([
    { startTime: form.startTime, endTime: form.endTime },
  ])
  // At 08:00 on the day before, the start is 30 hours away: too early for a check-in, but early
  // enough for a refund.
  expect(await checkIn()).toBe('《展前早餐》将于 2026-12-30 举行，开始前24小时内可验票')
  expect((await buyer.post('/open/mine/ticket/refund', { id: no })).code).toBe(0)

  // The deadline is exclusive: 11:59 still works, 12:00 doesn't. Two hours before the start, the
  // second ticket can't be refunded any more.
  at('2026-12-30T11:59')
  const { data: second } = await buyer.post('/open/api/activity/signup', signUp)
  at('2026-12-30T12:00')
  expect(await late()).toBe('报名已截止')
  expect((await buyer.post('/open/mine/ticket/refund', { id: second })).msg).toBe(
    '距活动开始不足24小时，不能退票',
  )
  // The date filter goes by the local day of the activity.
  expect(await listed({ dateStart: '2026-12-30', dateEnd: '2026-12-30' })).toEqual([activityId])
  expect(await listed({ dateStart: '2026-12-31' })).toEqual([])

  // One minute before the end the activity is still listed and admits guests. The repeated
  // check-in names the time as shown on a clock in Frankfurt.
  at('2026-12-30T14:59')
  expect(await listed()).toEqual([activityId])
  expect((await host.post('/open/mine/ticket/checkin', { id: second })).code).toBe(0)
  expect((await host.post('/open/mine/ticket/checkin', { id: second })).msg).toBe('已于 14:59 验票')
  at('2026-12-30T15:01')
  expect(await listed()).toEqual([])
  // The deadline has passed too, but the end of the activity takes precedence in the message.
  expect(await late()).toBe('活动已结束，无法报名')
})

test('guests are notified of a new place, and of a new time only if the displayed time changes', async () => {
  const { user, clock, context } = await startServer()
  clock.now = Date.parse('2026-12-01T12:00:00+08:00')
  const [host, buyer] = [user(), user()]
  const form = { title: '茶会', statusId: 1, startTime: '2026-12-30 14:00', locationName: '河畔' }
  const { data: activityId } = await host.post('/open/api/activity/save', { ...form, ...FRANKFURT })
  await buyer.post('/open/api/activity/signup', { activityId, quantity: 1, registrants })
  // Takes the activity offline, saves it with the changes and returns the change notices so far,
  // so a later call would include earlier ones.
  const change = async (more: object) => {
    await host.post('/open/api/activity/offline', { id: activityId })
    expect((await host.post('/open/api/activity/save', { ...form, ...more, id: activityId })).code).toBe(0)
    return context.db.column("SELECT content FROM notices WHERE content GLOB '*改为*' ORDER BY id")
  }

  expect(await change(FRANKFURT)).toEqual([])
  // 14:00 in Shanghai is seven hours before 14:00 in Frankfurt, so the timestamp changes. The
  // guests still read 14:00, so they are told of the place only.
  expect(await change({ locationName: '外滩', locationLat: 31.24, locationLng: 121.49 })).toEqual([
    '《茶会》的发布者“小舟”将地点改为“外滩”，如不便参加，活动结束前未验票的都可以退票',
  ])
  // Null stands for China's time zone.
  expect(context.db.get('SELECT start_at, zone FROM content')).toEqual({
    start_at: Date.parse('2026-12-30T14:00:00+08:00'),
    zone: null,
  })
})

test('an exhibition is open until midnight local time, by its map point, city or country', async () => {
  const { user, guest, clock, context } = await startServer()
  const { usa, lasVegas, added, china } = addRegions(context)
  // The offset is that of Las Vegas in winter. China is 16 hours ahead of it.
  const at = (time: string): void => void (clock.now = Date.parse(`${time}:00-08:00`))
  at('2026-12-20T12:00')
  const save = async (place: object, area2: number, cityid = 0): Promise<number> => {
    const shows = { showtime: '2026-12-28 至 2026-12-30', area2, cityid }
    const { data } = await user().postJson('/open/home/txtadd', { typeid: 2, title: '展', shows, ...place })
    context.db.run('UPDATE content SET status = 5 WHERE id = ?', data)
    return data
  }
  // The ways to find the zone: a map point, which outweighs the country chosen with it (here
  // China), a city with coordinates, a city without them, and the country alone.
  const there = [
    await save({ latitude: 36.13, longitude: -115.15 }, china),
    await save({}, usa, lasVegas),
    await save({}, usa, added),
    await save({}, usa),
  ]
  const inChina = await save({}, china)
  // Sorted by id, so the expected lists can follow the order of creation.
  const listed = async (path: string, query = {}): Promise<number[]> =>
    (await guest.get(`/open/durad/zhan/${path}`, { pageSize: 20, ...query })).data.list
      .map(({ id }: { id: number }) => id)
      .sort()

  // In China it is 15:59 on the 28th already, so only the Chinese exhibition has opened.
  at('2026-12-27T23:59')
  expect(await listed('ongoing')).toEqual([inChina])
  // The first minute of the American exhibitions and the last one of the Chinese one, for which it
  // is 23:59 on the 30th.
  for (const time of ['2026-12-28T00:00', '2026-12-30T07:59']) {
    at(time)
    expect(await listed('ongoing')).toEqual([...there, inChina])
  }
  at('2026-12-30T23:59')
  expect(await listed('ongoing')).toEqual(there)
  // Filtering by date compares the local days of each exhibition. The Chinese one is included
  // although it has closed by now.
  expect(await listed('list', { startDate: '2026-12-30', endDate: '2026-12-30' })).toEqual([
    ...there,
    inChina,
  ])
  expect(await listed('list', { startDate: '2026-12-31' })).toEqual([])
  // Local midnight after the last day closes the American ones.
  at('2026-12-31T00:00')
  expect(await listed('ongoing')).toEqual([])
})

test("a time zone that this Node version doesn't know falls back to China's", () => {
  const { DateTimeFormat } = Intl
  // Registered before the replacement, so the real class returns even if the test fails.
  onTestFinished(() => void (Intl.DateTimeFormat = DateTimeFormat))
  // An arrow function can't be called with `new`. The object returned from this one takes the
  // place of the new instance.
  Intl.DateTimeFormat = function (locale: string, options: Intl.DateTimeFormatOptions) {
    if (options.timeZone === 'America/Coyhaique') throw new RangeError('Invalid time zone specified')
    return new DateTimeFormat(locale, options)
  } as never
  // Null means China's time. The second place shows that other zones still work with the replaced
  // class.
  expect([timeZoneAt(-45.57, -72.07), timeZoneAt(-33.45, -70.67)]).toEqual([null, 'America/Santiago'])
})

// The Chinese towns must give null although foreign zones are close by. El Paso and Ciudad Juárez
// lie 0.07 degrees apart and still need different zones.
test('a town next to a border has the time zone of its own country', () => {
  const towns = {
    林芝: [29.65, 94.36],
    霍尔果斯: [44.21, 80.42],
    凭祥: [22.1, 106.77],
    嘉荫: [48.89, 130.4],
    怒江: [25.82, 98.86],
    三沙: [16.83, 112.33],
    喀什: [39.47, 75.99],
    El_Paso: [31.76, -106.49],
    Ciudad_Juárez: [31.69, -106.42],
  }
  const zones = Object.entries(towns).map(([name, [lat, lng]]) => [name, timeZoneAt(lat!, lng!)])
  // Leaves just the towns with a zone, so a Chinese town that got one would show up here by name.
  expect(zones.filter(([, zone]) => zone)).toEqual([
    ['El_Paso', 'America/Denver'],
    ['Ciudad_Juárez', 'America/Ciudad_Juarez'],
  ])
})

// A check-in counts until 04:00 local time the next morning. From 23:30 that is usually 4.5 hours,
// but 3.5 when the clocks go forward and 5.5 when they go back, so adding a fixed duration would
// fail.
test.each([
  ['2027-03-27T23:30+01:00', '2027-03-28T04:00+02:00'],
  ['2026-10-24T23:30+02:00', '2026-10-25T04:00+01:00'],
])('when the clocks change, a check-in at %s counts until %s', (checkIn, until) => {
  const fair = { kind: 'ticket', end_at: Date.parse('2027-04-09'), zone: 'Europe/Berlin' }
  expect(usedUntil({ ...fair, used_at: Date.parse(checkIn) })).toBe(Date.parse(until))
})

test('time zones next to a border are found while an update replaces the installed packages', () => {
  // Simulates missing files: the lookup must manage without opening one through `fs.openSync` at
  // this moment.
  const open = vi.spyOn(fs, 'openSync').mockImplementation(() => {
    throw new Error('ENOENT')
  })
  onTestFinished(() => open.mockRestore())
  expect(timeZoneAt(36.17, -115.14)).toBe('America/Los_Angeles')
})

test('a tour departs in the time zone of its departure city, also for existing orders', async () => {
  const { user, guest, clock, context } = await startServer()
  const { usa } = addRegions(context)
  // Takes day and time in December, at the offset of Las Vegas.
  const at = (time: string): void => void (clock.now = Date.parse(`2026-12-${time}:00-08:00`))
  at('20T12:00')
  const [seller, buyer] = [user(), user()]
  const form = {
    name: '西部七日',
    statusid: 1,
    guojia: usa,
    groupchuxingtime: '2026-12-30至2027-01-05',
    maxnum: 9,
  }
  // Creates the tour, or takes an existing one offline and saves it with another departure, then
  // approves it so that it can be booked. The place of departure is part of the specs, not of the
  // tour's own fields.
  const save = async (departure: string, id?: number): Promise<number> => {
    if (id) await seller.post('/open/group/offline', { id })
    const specs = JSON.stringify([{ departure, roomType: '双床房', price: 99, quantity: 9 }])
    const { data } = await seller.post('/open/group/save', { ...form, id, specs })
    approveProduct(context, data.id)
    return data.id
  }
  // The city is recognised within a longer name, here that of its airport.
  const productid = await save('拉斯维加斯机场')
  const order = async () => {
    // Read anew for each order, since saving the tour may have replaced its SKUs.
    const skuid = context.db.value('SELECT id FROM skus WHERE gone = 0')
    const traveler = { name: '林小舟', cardtype: '护照', cardno: 'E1', phone: '13800000001', email: '' }
    const who = { yudingname: '林小舟', yudingphone: '13800000001', chuxingrenList: [traveler] }
    return buyer.postJson('/open/durad/pro/order/create', { productid, skuid, rennum: 1, ...who })
  }
  const seats = async () => (await guest.get(`/open/durad/pro/detail/${productid}`)).data.groupRegistered
  const { orderId } = (await order()).data
  applyTransition(context, orderId, 'pay')
  // Another departure city moves `start_at`. Seats are counted by orders whose `leaves_at` equals
  // it, so the count stays 1 only if the paid order moves along, both to Shanghai and back.
  await save('上海', productid)
  expect(await seats()).toBe(1)
  await save('拉斯维加斯', productid)
  expect(await seats()).toBe(1)

  // The tour departs at 00:00 on the 30th. At 00:01 on the 29th 23 hours and 59 minutes are left,
  // which is too late for a refund; two minutes earlier it is possible. The refusal is tested
  // first, as a successful refund would use up the order.
  at('29T00:01')
  expect((await buyer.post('/open/mine/order/refund', { orderId })).msg).toBe('出行前24小时内不可取消')
  at('28T23:59')
  expect((await buyer.post('/open/mine/order/refund', { orderId })).code).toBe(0)
  // Booking is possible until the day of departure ends in the departure city.
  at('30T23:59')
  expect((await order()).code).toBe(0)
  expect((await guest.get('/open/durad/pro/group')).data.list).toHaveLength(1)
  at('31T00:00')
  expect((await order()).msg).toBe('该展团已出发，无法预订')
  expect((await guest.get('/open/durad/pro/group')).data.list).toEqual([])
})

test('the migration keeps stored local times and corrects their timestamps by the time zone of the place', async () => {
  const { context, user } = await startServer()
  const { db } = context
  const { lasVegas } = addRegions(context)
  // Before the migration, local times were stored as if they were China's.
  const [user_id, china] = [user().id, (time: string) => Date.parse(`${time}+08:00`)]
  const times = { start_at: china('2026-12-28T00:00'), end_at: china('2026-12-30T00:00') }
  const activity = { start_at: china('2026-12-30T14:00'), end_at: china('2026-12-30T15:00') }
  // Becomes a comma-separated list when put into the SQL below.
  const columns = ['title', 'start_at', 'data', 'end_at']
  db.insert('config', { key: 'demo', value: { columns: { content: columns } } })
  // One row for each case: an activity with a map point, an exhibition with a city, an exhibition
  // and an activity without a place, and a tour. The quotation marks in the title test that the
  // JSON snapshots still match.
  const ids = [
    addContent(context, {
      kind: KIND.activity,
      user_id,
      lat: 50.11,
      lng: 8.65,
      title: '"早餐"',
      ...activity,
    }),
    addContent(context, { kind: KIND.exhibition, user_id, region_id: lasVegas, ...times }),
    addContent(context, { kind: KIND.exhibition, user_id, ...times }),
    addContent(context, { kind: KIND.activity, user_id, ...activity }),
    addContent(context, { kind: KIND.groupTour, user_id, ...times }),
  ]
  // The tour has no region of its own: its zone has to come from the name of this SKU.
  db.insert('skus', { content_id: ids[4], name: '拉斯维加斯', price: 1, stock: 1 })
  const booked = { kind: 'product', buyer_id: user_id, seller_id: user_id, content_id: ids[4], qty: 1 }
  db.insert('orders', { ...booked, no: '1', status: 'open', created_at: 1 })
  // Keeps a snapshot of each row, by which unchanged demo content can be told from edited content.
  db.run(`INSERT INTO demo SELECT 'content', id, json_array(${columns}) FROM content`)
  // One millisecond is enough to differ from the snapshot, and too little to show in the times
  // compared below.
  db.run('UPDATE content SET start_at = start_at + 1 WHERE id = ?', ids[3]) // changed by a user
  // SQLite refuses to drop a column that an index uses, so the indexes go first. Others with the
  // same names follow, so that the names exist when the migrations run.
  for (const index of ['content_ahead', 'activities_ahead']) db.run(`DROP INDEX ${index}`)
  db.run('ALTER TABLE content DROP COLUMN zone')
  for (const index of ['content_ahead', 'activities_ahead'])
    db.run(`CREATE INDEX ${index} ON content(end_at)`)
  // Without these records the migrations count as not yet applied.
  db.run("DELETE FROM migrations WHERE name IN('125_zones.sql', '126_departures.sql')")

  // Opening the same file again runs them. The path is asked from SQLite.
  const later = new Database(db.value<string>("SELECT file FROM pragma_database_list WHERE name = 'main'")!)
  const moments = later.all<{ zone: string | null; start_at: number; end_at: number }>(
    'SELECT zone, start_at, end_at FROM content ORDER BY id',
  )
  const iso = (ms: number) => new Date(ms).toISOString().slice(0, 19)
  // Midnight in Las Vegas is 08:00 UTC. Exhibitions now end with the last second of their last
  // day, thus 07:59:59 UTC on the 31st, whereas the tour keeps midnight as its end. Rows without a
  // place keep their start.
  expect(moments.map(({ zone, start_at, end_at }) => [zone, iso(start_at), iso(end_at)])).toEqual([
    ['Europe/Berlin', '2026-12-30T13:00:00', '2026-12-30T14:00:00'],
    ['America/Los_Angeles', '2026-12-28T08:00:00', '2026-12-31T07:59:59'],
    [null, '2026-12-27T16:00:00', '2026-12-30T15:59:59'],
    [null, '2026-12-30T06:00:00', '2026-12-30T07:00:00'],
    ['America/Los_Angeles', '2026-12-28T08:00:00', '2026-12-30T08:00:00'],
  ])
  // The order was inserted without dates and must now have those of its tour.
  expect(later.get('SELECT leaves_at AS start_at, returns_at AS end_at FROM orders')).toEqual({
    start_at: moments[4]!.start_at,
    end_at: moments[4]!.end_at,
  })
  // The corrected rows still equal their snapshots, so these were updated too. The activity that a
  // user changed isn't among them.
  expect(
    later.column(
      `SELECT c.id FROM demo JOIN content c ON c.id = demo.id WHERE row = json_array(${columns}) ORDER BY 1`,
    ),
  ).toEqual(ids.slice(0, 3))
  later.close()
})

// Places near a border had got the zone of the neighbouring country. The local time, midnight, has
// to stay, so the timestamp moves: from +05:30 to +08:00 it becomes 2.5 hours earlier, from +05:00
// three hours.
test('the migration for border towns keeps stored local times and corrects their timestamps', async () => {
  const { context, user } = await startServer()
  const { db } = context
  const nyingchi = db.insert('dics', { type: CHOICE.region, name: '林芝市', lat: 29.65, lng: 94.36 })
  const user_id = user().id
  const india = { start_at: Date.parse('2026-12-28T00:00+05:30'), zone: 'Asia/Kolkata' }
  const add = (kind: Kind, row: object) => addContent(context, { kind, user_id, ...row })
  // Again one row for each source of the zone: the region here, a map point next, then the name of
  // a tour's SKU.
  add(KIND.exhibition, { ...india, region_id: nyingchi })
  add(KIND.activity, {
    start_at: Date.parse('2026-12-28T00:00+05:00'),
    zone: 'Asia/Almaty',
    lat: 44.21,
    lng: 80.42,
  })
  const tour = add(KIND.groupTour, india)
  db.insert('skus', { content_id: tour, name: '林芝市', price: 1, stock: 1 })
  const booked = { kind: 'product', buyer_id: user_id, seller_id: user_id, content_id: tour, qty: 1 }
  db.insert('orders', { ...booked, no: '1', status: 'open', created_at: 1 })
  // This zone is right, so the row must come through unchanged.
  add(KIND.activity, {
    start_at: Date.parse('2026-12-28T00:00+01:00'),
    zone: 'Europe/Berlin',
    lat: 50.11,
    lng: 8.65,
  })
  db.run("DELETE FROM migrations WHERE name = '127_borders.sql'")

  const later = new Database(db.value<string>("SELECT file FROM pragma_database_list WHERE name = 'main'")!)
  const midnight = Date.parse('2026-12-28T00:00+08:00')
  expect(later.all('SELECT start_at, zone FROM content ORDER BY id')).toEqual([
    ...Array.from({ length: 3 }, () => ({ start_at: midnight, zone: null })),
    { start_at: Date.parse('2026-12-28T00:00+01:00'), zone: 'Europe/Berlin' },
  ])
  // The order follows its tour to the corrected departure.
  expect(later.value('SELECT leaves_at FROM orders')).toBe(midnight)
  later.close()
})

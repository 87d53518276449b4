/*
 * Tests the life of an exhibition ticket, from booking through check-in, refund and cancellation
 * to the migration of old orders. Most steps go through the HTTP routes as buyer or organiser, and
 * a few call the moderation and order services directly. Each test calls startFair for a server of
 * its own with two booked tickets, then sets the clock by hand, because the rules depend on how
 * far away the start is. An empty `msg` in a reply means success, so many expectations compare
 * with ''.
 */
import { expect, test } from 'vitest'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import { Database } from '../../db/database'
import { addContent } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { restoreUser, suspendUser, takeDownContent } from '../../services/moderation'
import { checkInTicket } from '../../services/orders/tickets'
import { refundByOperator } from '../../services/orders/transitions'
import { startServer, type TestUser } from '../../testing'

const ID_CARD = '310101199003074514'
/**
 * Both visitors get the same card number, so a booking must not insist on different ones.
 */
const visitor = (lxrname: string) => ({
  ...{ comname: '一苇', lxrname, lxrphone: '13800000001', cardtype: '身份证', cardno: ID_CARD },
})

/** An exhibition of three days, from tomorrow on, with tickets for two visitors. */
async function startFair() {
  const server = await startServer()
  const { context, clock, user } = server
  const [organiser, buyer] = [user(), user()]
  // The offset is written out, so that midnight at the venue doesn't depend on the time zone of
  // the machine that runs the tests.
  const start_at = Date.parse('2026-03-12T00:00:00+08:00')
  // Ends one second before midnight, at 23:59:59 on 14 March, so the three days are the 12th, 13th
  // and 14th.
  const lordid = addContent(context, {
    ...{ kind: KIND.exhibition, user_id: organiser.id, title: '茶展' },
    ...{ start_at, end_at: start_at + 3 * DAY_MS - 1000 },
  })
  // One request books for both visitors, but the wallet then holds a separate ticket for each, in
  // the order of the names.
  await buyer.postJson('/open/exhibition/book/ticket', { lordid, visitors: ['林小舟', '陈屿'].map(visitor) })
  const wallet = async () => (await buyer.get('/open/mine/ticket/list')).data.list
  const [{ id: first }, { id: second }] = await wallet()
  // With the default '' the request has no clientId at all, as spreading an empty string adds no
  // field.
  const checkIn = async (id: string, clientId = '') =>
    (await organiser.post('/open/mine/ticket/checkin', { id, ...(clientId && { clientId }) })).msg
  const refund = async (id: string) => (await buyer.post('/open/mine/ticket/refund', { id })).msg
  const sold = () => context.db.value('SELECT sold FROM content WHERE id = ?', lordid)
  return {
    ...server,
    organiser,
    buyer,
    lordid,
    start_at,
    wallet,
    first,
    second,
    checkIn,
    refund,
    sold,
    clock,
  }
}

test('a ticket for an exhibition admits its holder once on each day, by the clock of the venue', async () => {
  const { clock, start_at, wallet, first, second, checkIn, refund, buyer, organiser } = await startFair()
  expect((await wallet()).map((ticket: { visitors: object[] }) => ticket.visitors)).toEqual([
    [{ name: '林小舟' }],
    [{ name: '陈屿' }],
  ])
  // One minute more than 24 hours before the start, so just too early to be checked in.
  clock.now = start_at - DAY_MS - MINUTE_MS
  expect(await checkIn(first)).toBe('《茶展》将于 2026-03-12 举行，开始前24小时内可验票')

  clock.now = start_at + 9 * HOUR_MS
  // The elements are awaited one after another, so the first call uses the ticket. The second has
  // the same clientId and counts as a repetition, while the third has none and is told when the
  // ticket was used.
  expect([await checkIn(first, 'a'), await checkIn(first, 'a'), await checkIn(first)]).toEqual([
    '',
    '', // repeated after a lost reply
    '已于 09:00 验票',
  ])
  // The use lasts until 04:00 of the next day and not until midnight: 12 March 00:00 plus 24 and 4
  // hours.
  expect((await wallet())[0]).toMatchObject({ status: 2, usedUntil: start_at + DAY_MS + 4 * HOUR_MS })
  // At 10:00, blocking and unblocking the buyer must not make the used ticket valid again. By now
  // even the clientId of the first check-in is refused.
  clock.now += HOUR_MS
  await organiser.post('/open/mine/blacklist/add', { blockedUserId: buyer.id })
  await organiser.post('/open/mine/blacklist/remove', {
    id: (await organiser.get('/open/mine/blacklist')).data.list[0].id,
  })
  expect(await checkIn(first, 'a')).toBe('已于 09:00 验票') // a copy of the ticket
  expect(await refund(first)).toBe('票券已验票，不能退票')
  expect((await buyer.post('/open/mine/ticket/delete', { id: first })).code).toBe(409)

  // 09:00 on the second day is past usedUntil, so the ticket is back at status 1 and admits its
  // holder again. The other ticket is used for the first time today.
  clock.now = start_at + DAY_MS + 9 * HOUR_MS
  expect((await wallet())[0].status).toBe(1)
  expect([await checkIn(first, 'a'), await checkIn(second)]).toEqual(['', ''])
  // Midnight after the last day. The message now names the date as well, because the last check-in
  // was on another day.
  clock.now = start_at + 3 * DAY_MS
  expect(await checkIn(first)).toBe('已于 03-13 09:00 验票')
})

test('one of two tickets can be returned, and the organiser reads both names, with masked numbers', async () => {
  const { context, organiser, buyer, start_at, clock, wallet, first, second, refund, sold } =
    await startFair()
  expect(await refund(second)).toBe('')
  // The refund lowers `sold` from 2 to 1, but the returned ticket stays in the wallet with status
  // 3.
  expect([sold(), (await wallet()).map(({ status }: { status: number }) => status)]).toEqual([1, [1, 3]])
  // One hour before the start lies within the last 24 hours, and a day after it the exhibition is
  // running: both refuse the refund, with different reasons.
  clock.now = start_at - HOUR_MS
  expect(await refund(first)).toBe('距展会开始不足24小时，不能退票')
  clock.now = start_at + DAY_MS
  expect(await refund(first)).toBe('展会已开始，不能退票')

  // Type 2 stands for tickets, type 1 for booths.
  const { list } = (await organiser.get('/open/qiyehao/orders/book', { typeId: 2 })).data
  const details = await Promise.all(
    list.map(
      async ({ id }: { id: number }) => (await organiser.get('/open/mine/book/detail', { bookId: id })).data,
    ),
  )
  expect(details.map(({ statusName, visitors }) => [statusName, visitors[0].lxrName])).toEqual([
    ['已预定', '林小舟'],
    ['已退票', '陈屿'],
  ])
  // Searches the whole reply as text, so the full number may not turn up in any other field
  // either.
  expect(JSON.stringify(details)).not.toContain(ID_CARD)
  expect(details[0].visitors[0].cardNo).toBe('3*************4514')

  // Hiding a booking in the list of orders keeps its ticket.
  const [{ id: bookId }] = (await buyer.get('/open/mine/book/list', { typeId: 2 })).data.list
  await buyer.post('/open/mine/book/delete', { bookId })
  expect(await wallet()).toHaveLength(2)
  // The sum stays 0, so hiding a booking must not set the mark that belongs to the ticket.
  expect(context.db.value('SELECT sum(ticket_hid) FROM orders')).toBe(0)
})

test('guests with a booth and tickets hear when the organiser is suspended or restored, or cancels', async () => {
  const { context, clock, organiser, buyer, lordid, start_at, first, second } = await startFair()
  // A booth is booked with the fields of one person at the top level, not with a list of visitors.
  const booth = { ...visitor('林小舟'), zhantype: '标准展位', zhanmianji: '9' }
  expect((await buyer.post('/open/exhibition/book/booth', { lordid, ...booth })).msg).toBe('')
  const newest = async () => (await buyer.get('/open/message/system')).data[0]

  // The services are called directly, as no route for operators is needed to see what the guests
  // are told.
  suspendUser(context, organiser.id)
  const link = '/pages/mine/piaojia'
  expect(await newest()).toMatchObject({ content: '《茶展》的发布者已被平台停用，可随时退票', link })
  restoreUser(context, organiser.id)
  expect(await newest()).toMatchObject({ content: expect.stringContaining('您的预订继续有效'), link })

  // Both tickets are used before the exhibition is cancelled, and their buyer must still hear of
  // it.
  clock.now = start_at
  // The ids in the wallet are the order numbers that checkInTicket expects.
  for (const no of [first, second]) checkInTicket(context, organiser.id, no)
  await takeDownContent(context, lordid)
  expect(await newest()).toMatchObject({ content: '《茶展》已取消，如已付费请联系主办方退款', link })
})

test('a running exhibition admits its guests while its organiser saves a wrong start offline, who can put it back', async () => {
  const { organiser, clock, lordid, start_at, first, checkIn } = await startFair()
  clock.now = start_at + 9 * HOUR_MS
  await organiser.post('/open/qiyehao/products/offline', { productId: lordid, type: 'zhan' })
  const save = (showtime: string) =>
    organiser.postJson('/open/home/txtadd', {
      ...{ lordid, typeid: 2, title: '茶展', statusid: 0, shows: { showtime } },
    })
  // By the saved start, 14 March, check-in on the 12th would be more than 24 hours too early. The
  // guest must be admitted all the same.
  expect((await save('2026-03-14至2026-03-14')).msg).toBe('')
  expect(await checkIn(first)).toBe('')
  // It is now 09:00 on the 13th, so the right start is 33 hours past, and the organiser must still
  // be able to save it.
  clock.now += DAY_MS
  expect((await save('2026-03-12至2026-03-14')).msg).toBe('')
})

test('tickets and booths are only booked for the dates that the visitor has seen, and show the present ones', async () => {
  const { context, buyer, lordid } = await startFair()
  const showtime = '2026-11-05至2026-11-07'
  const [start_at, end_at] = ['2026-11-05T00:00:00+08:00', '2026-11-07T23:59:59+08:00'].map(Date.parse)
  const data = JSON.stringify({ shows: { showtime } })
  // Changes the times and the text in `data` together, since the start is compared as a number
  // while the visitor is shown the text.
  context.db.run(
    "UPDATE content SET start_at = ?, end_at = ?, data = ?, place = '二号馆' WHERE id = ?",
    ...[start_at, end_at, data, lordid],
  )
  const forms = {
    ticket: { visitors: [visitor('林小舟')] },
    booth: { ...visitor('林小舟'), zhantype: '标准展位', zhanmianji: '9' },
  }
  for (const [kind, form] of Object.entries(forms)) {
    const book = async (shown: string) =>
      (await buyer.postJson(`/open/exhibition/book/${kind}`, { lordid, ...form, showtime: shown })).msg
    // The visitor still has the old dates on the screen, so nothing is booked and the reply names
    // the new ones. Sending those goes through.
    expect(await book('2026-03-12至2026-03-14')).toBe(`时间已改为${showtime}，请确认后重新提交`)
    expect(await book(showtime)).toBe('')
    const typeId = kind === 'ticket' ? 2 : 1
    // For tickets this list also has the two from startFair, which were booked for the old dates.
    // Whichever comes first must show the new dates and place.
    const [{ id }] = (await buyer.get('/open/mine/book/list', { typeId })).data.list
    expect((await buyer.get('/open/mine/book/detail', { bookId: id })).data).toMatchObject({
      ...{ statusName: '已预定', eventTime: showtime, place: '二号馆', fee: 0 },
    })
  }
})

test('after an exhibition its organiser reads who came, and a cancelled one takes no reviews', async () => {
  const { context, clock, organiser, buyer, lordid, start_at, first, checkIn } = await startFair()
  clock.now = start_at + 9 * HOUR_MS
  await checkIn(first)
  clock.now = start_at + 3 * DAY_MS
  const booked = async (who: TestUser, path: string) => (await who.get(path, { typeId: 2 })).data.list
  const sold = await booked(organiser, '/open/qiyehao/orders/book')
  // After the end, a ticket that was never checked in is called unused, where it was called booked
  // before.
  expect(sold.map(({ statusName }: { statusName: string }) => statusName)).toEqual(['已验票', '未验票'])

  await takeDownContent(context, lordid)
  const [{ id, canReview }] = await booked(buyer, '/open/mine/book/list')
  const review = { bookId: id, score: 5, content: '很好' }
  // The app is told by canReview to offer no review, and the route refuses one that is sent
  // anyway.
  expect([canReview, (await buyer.post('/open/mine/book/review', review)).msg]).toEqual([
    false,
    '展会已取消，无法评价',
  ])

  // sold[0] is the ticket that was checked in. Its buyer could no longer return it, but an
  // operator can.
  refundByOperator(context, sold[0].id)
  expect((await booked(organiser, '/open/qiyehao/orders/book'))[0].statusName).toBe('已退票')
})

test('an update splits bookings by visitor, and leaves past exhibitions out of the wallet', async () => {
  const { context, buyer, organiser, lordid, first, second } = await startFair()
  const { db } = context
  // Three people in one order of 3 × 100 = 300, the old form that the migration has to split into
  // three orders.
  const people = JSON.stringify([{ lxrName: '甲' }, { lxrName: '乙' }, { lxrName: '丙' }])
  const past = addContent(context, { kind: KIND.exhibition, user_id: organiser.id, end_at: 1 })
  // Inserts order 7 for the running exhibition and order 8 for the one that ended long ago.
  for (const [no, content_id] of Object.entries({ 7: lordid, 8: past }))
    db.insert('orders', {
      ...{ no, content_id, kind: 'ticket', buyer_id: buyer.id, seller_id: organiser.id, created_at: 1 },
      ...{ qty: 3, unit: 100, total: 300, status: 'open', people },
    })
  db.run('UPDATE content SET end_at = 9e12 WHERE id = ?', lordid) // migrations go by the real time
  const updates = ['140_exhibition_tickets.sql', '143_refund_rights.sql', '149_fewer_order_rules.sql']
  // Once their names are forgotten, the three migrations run again when the database is next
  // opened.
  for (const name of updates) db.run('DELETE FROM migrations WHERE name = ?', name)
  // From here to the trigger, the tables are put back into the shape that those migrations start
  // from. Adding a column that exists or dropping one that doesn't is an error in SQLite, so this
  // has to match them.
  for (const column of ['moved', 'suspended'])
    db.run(`ALTER TABLE orders ADD COLUMN ${column} INT NOT NULL DEFAULT 0`)
  for (const column of ['used_at', 'ticket_hid', 'refund_until', 'first_departure', 'owed'])
    db.run(`ALTER TABLE orders DROP COLUMN ${column}`)
  db.run('ALTER TABLE closed_sellers DROP COLUMN until')
  db.run('CREATE INDEX orders_visas ON orders(id)')
  db.run('CREATE TRIGGER orders_settled AFTER INSERT ON closed_sellers BEGIN SELECT 1; END')
  // Splitting may not change these sums. There are 8 people: 2 from startFair and 3 in each of the
  // two inserted orders.
  const facts =
    'SELECT sum(qty) AS people, sum(total) AS fen, (SELECT sum(sold) FROM content) AS sold FROM orders'
  const before = db.get(facts)

  // Opening the same file a second time runs the pending migrations. The server's own connection
  // then reads the result.
  new Database(db.value<string>("SELECT file FROM pragma_database_list WHERE name = 'main'")!).close()
  expect(db.get(facts)).toEqual(before)
  expect(db.column('SELECT DISTINCT qty FROM orders')).toEqual([1])
  const { list } = (await buyer.get('/open/mine/ticket/list')).data
  const names = list.map(({ visitors }: { visitors: { name: string }[] }) => visitors[0].name)
  // Two names from startFair and three from order 7; the three from order 8 are left out, as their
  // exhibition is over.
  expect(names.sort()).toEqual(['丙', '乙', '林小舟', '甲', '陈屿'].sort())
  const ids: string[] = list.map(({ id }: { id: string }) => id)
  // One of the three split tickets keeps number 7, so a code that was already handed out stays
  // valid. The others get new numbers, which makes five different ones.
  expect(ids).toEqual(expect.arrayContaining([first, second, '7']))
  expect(new Set(ids).size).toBe(5)
})

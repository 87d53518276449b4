/*
 * Tests the life of an order from booking to payment, refund, expiry and finish, for tours and
 * visa services, along with bookings of exhibitions. startShop sets up a seller with one tour; the
 * tests then act through HTTP routes as buyer or seller, or call the services directly. A test
 * that moves clock.now usually calls processDueOrders afterwards, so that overdue and ended orders
 * change. Stock, seats, notices and status texts are then read back to see that they agree.
 * Refusals arrive in two ways: routes answer with code and msg, whereas service calls throw.
 */
import { expect, test } from 'vitest'
import { maskCardNo } from '#shared/cardNumbers'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { addContent, addFile, fileKey } from '../../db/seed/insert'
import { forgetClosedSellers } from '../../services/accounts/closedSellers'
import { queueFrame } from '../../services/outbox'
import { KIND, type Kind } from '../../services/content/kinds'
import { countBookedPeople } from '../../services/orders/bookedPeople'
import { askRefund, orderDetail } from '../../services/orders/bought'
import { finishOrder, processDueOrders } from '../../services/orders/dueOrders'
import { payOrder } from '../../services/orders/payments'
import { restoreUser, suspendUser, takeDownContent } from '../../services/moderation'
import { maskDocumentNumbers } from '../../services/orders/personalData'
import { openOrders } from '../../services/orders/openOrders'
import { answerRefund } from '../../services/orders/sold'
import { applyTransition, refundByOperator } from '../../services/orders/transitions'
import { approveProduct } from '../../services/products/publishing'
import { describeOrder } from '../../services/recordDescriptions'
import { startServer, type TestServer, type TestUser } from '../../testing'
import { timeText } from '../../time'

/**
 * The exact reply when a seller may not refuse a refund. Routes return it as msg and answerRefund
 * throws it, so it is compared with both toBe and toThrow.
 */
const OWED = '服务未能按订单提供，需要退款，不能拒绝'

const traveler = { name: '林小舟', cardtype: '护照', cardno: 'E1', phone: '13800000001', email: '' }

/**
 * The tour starts ten days after the clock's time and ends after twelve, and the day counts in the
 * tests rely on that. seats are the firm places, waitlist the extra ones, and stock limits both
 * together. The dates in groupchuxingtime are independent of start_at until the tour is saved
 * through the form.
 */
async function startShop(server: TestServer, { seats = 60, stock = 60, waitlist = 0 } = {}) {
  const { context, user } = server
  // systemNotify is off, yet the seller's notices still appear in the message list, where some
  // tests read them.
  const seller = user({ nickname: '海棠', settings: '{"systemNotify":false}' })
  const id = addContent(context, {
    kind: KIND.groupTour,
    user_id: seller.id,
    title: '柏林七日',
    start_at: context.now() + 10 * DAY_MS,
    end_at: context.now() + 12 * DAY_MS,
    data: { maxnum: seats, addnum: waitlist, groupchuxingtime: '2026-04-09至2026-04-16' },
  })
  // The price is in cents: 9990 appears as 99.9 in the replies.
  const sku = context.db.insert('skus', { content_id: id, name: '上海', item: '双床房', price: 9990, stock })
  // rennum and the length of chuxingrenList both come from people, so they can't differ. The whole
  // reply is returned, because some tests need code or msg instead of the order id.
  const order = async (buyer: TestUser, people = 1) =>
    buyer.postJson('/open/durad/pro/order/create', {
      productid: id,
      skuid: sku,
      rennum: people,
      yudingname: '林小舟',
      yudingphone: '13800000001',
      chuxingrenList: Array(people).fill(traveler),
    })
  const currentStock = () => context.db.value('SELECT stock FROM skus WHERE id = ?', sku)
  return { seller, id, sku, order, currentStock }
}

/**
 * Relies on the list starting with the newest notice, and throws if the user has none.
 */
const newestNotice = async (who: TestUser): Promise<string> =>
  (await who.get('/open/message/system')).data[0].content

/**
 * The reply is returned unchecked, since many tests expect a refusal. An accepted action has code
 * 0 and an empty msg.
 */
const actAsBuyer = (who: TestUser, orderId: number, action: string) =>
  who.post(`/open/mine/order/${action}`, { orderId })
const actAsSeller = (who: TestUser, orderId: number, action: string) =>
  who.post(`/open/qiyehao/orders/${action}`, { orderId })

test('after 200 random actions of several users, stock and sold places still add up', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  const { seller, id, order, currentStock } = await startShop(server)
  const buyers = [user(), user(), user()]
  // The fixed seed gives the same sequence of numbers in each run. The first is 7 * 48271 =
  // 337897, and the products stay far below 2^53, so no digits are lost.
  let seed = 7
  const random = (below: number) => (seed = (seed * 48_271) % 2_147_483_647) % below

  // Many of these actions won't fit the order they hit. The routes then answer with a refusal,
  // which must leave the sums unchanged.
  const steps = [
    (buyer: TestUser) => order(buyer, 1 + random(4)),
    (buyer: TestUser, orderId: number) => actAsBuyer(buyer, orderId, 'cancel'),
    (buyer: TestUser, orderId: number) => actAsBuyer(buyer, orderId, 'refund'),
    (_: TestUser, orderId: number) => actAsSeller(seller, orderId, 'aftersale/confirm'),
    (_: TestUser, orderId: number) => actAsSeller(seller, orderId, 'aftersale/reject'),
    async (_: TestUser, orderId: number) => {
      // applyTransition throws if the status doesn't fit, which would end the test. There is no
      // await between the check and the call, so a step running at the same time can't change the
      // order in between.
      if (context.db.value<string>('SELECT status FROM orders WHERE id = ?', orderId) === 'unpaid')
        applyTransition(context, orderId, 'pay')
    },
    async () => {
      // Moves on by zero, one or two hours, so unpaid orders run out in the middle of other
      // actions.
      clock.now += random(3) * HOUR_MS
      processDueOrders(context)
    },
  ]
  const reached = new Set<string>()
  for (let i = 0; i < 200; i++) {
    // Picks one of the newest five ids. In the first round there is no order: ifnull gives 1,
    // random(5) gives 337897 % 5 = 2, and Math.max lifts -1 to 1.
    const orderId = Math.max(1, context.db.value('SELECT ifnull(max(id), 1) FROM orders')! - random(5))
    // When random(3) gives 0, this step runs a second time for the same order before the first run
    // has ended, for example two cancellations that might both return the places.
    const step = steps[random(steps.length)]
    // Sometimes twice at once, by one buyer or by two.
    await Promise.all([
      step(buyers[random(3)], orderId),
      ...(random(3) ? [] : [step(buyers[random(3)], orderId)]),
    ])
    // Unpaid orders count too, because places leave the stock at booking: one order for 3 people
    // gives 57 in stock and 3 held.
    const held = context.db.value(
      "SELECT ifnull(sum(qty), 0) FROM orders WHERE status NOT IN('cancelled', 'refunded')",
    )!
    // Checked after every round, so that an error can't be hidden by a later one that happens to
    // balance it.
    expect(currentStock()! + held).toBe(60)
    for (const status of context.db.column<string>('SELECT DISTINCT status FROM orders')) reached.add(status)
  }
  // Guards the test itself: if the random actions missed one of these states, the sums would prove
  // less. The Set keeps the order in which the states turned up, hence the sorting.
  expect([...reached].sort()).toEqual(['cancelled', 'open', 'refunded', 'refunding', 'unpaid'])
  // sold rises with the payment and not with the booking, so unpaid orders are left out here,
  // unlike in held.
  const paid = "SELECT ifnull(sum(qty), 0) FROM orders WHERE status IN('open', 'refunding')"
  expect(context.db.value('SELECT sold FROM content WHERE id = ?', id)).toBe(context.db.value(paid))
  // In contrast to sold, groupRegistered includes the places of unpaid orders and therefore
  // mirrors the stock.
  const { groupRegistered } = (await server.guest.get(`/open/durad/pro/detail/${id}`)).data
  expect(groupRegistered).toBe(60 - currentStock()!)
})

test('buyer and seller see the status of an order, each with their own text', async () => {
  const server = await startServer()
  const { seller, order } = await startShop(server)
  const buyer = server.user()
  const { orderId } = (await order(buyer, 2)).data
  // Reads the same order from three lists: the buyer's orders, the seller's sales and the seller's
  // refund requests. The last is spread, so there are two texts without a request and three with
  // one.
  const statusTexts = async () => {
    const [mine] = (await buyer.get('/open/mine/order', { typeId: 1, status: 'all' })).data.list
    const [theirs] = (await seller.get('/open/qiyehao/orders/sold', { typeId: 1 })).data.list
    const claims = (await seller.get('/open/qiyehao/orders/aftersale', { status: 'all' })).data.list
    return [mine, theirs, ...claims].map(({ statusId, statusName }) => `${statusId} ${statusName}`)
  }

  expect(await statusTexts()).toEqual(['0 待支付', '0 待支付'])
  applyTransition(server.context, orderId, 'pay')
  expect(await statusTexts()).toEqual(['1 待出行', '1 待出行'])
  await actAsBuyer(buyer, orderId, 'refund')
  // The seller can't hide a request that is still undecided.
  expect((await actAsSeller(seller, orderId, 'aftersale/delete')).code).toBe(409)
  // One state with two views: the buyer reads 7, and the seller 4 in both lists.
  expect(await statusTexts()).toEqual(['7 退款审核中', '4 买家申请退款', '4 买家申请退款'])
  expect((await actAsBuyer(buyer, orderId, 'delete')).code).toBe(0) // listed again if the refund is refused
  await actAsSeller(seller, orderId, 'aftersale/reject')
  expect(await statusTexts()).toEqual(['1 待出行', '1 待出行', '1 已拒绝退款'])
  // 9990 cents for 2 people make 199.8. toMatchObject also compares the length of arrays, so {}
  // stands for a second traveller with any content.
  expect((await buyer.get('/open/mine/order/detail', { orderId })).data).toMatchObject({
    isRefundRefused: true,
    chuxingTime: '2026-04-09至2026-04-16',
    orderFee: 199.8,
    skuFee: 99.9,
    renNum: 2,
    travelers: [{ name: '林小舟', cardNo: 'E1' }, {}],
  })

  // A refund request that the seller has hidden is listed again when the buyer repeats it.
  await actAsSeller(seller, orderId, 'aftersale/delete')
  // The hidden request has left the third list, so two texts remain.
  expect(await statusTexts()).toEqual(['1 待出行', '1 待出行'])
  await actAsBuyer(buyer, orderId, 'refund')
  await actAsSeller(seller, orderId, 'aftersale/confirm')
  expect(await statusTexts()).toEqual(['4 已退款', '5 已退款', '5 已退款'])
  expect((await buyer.get('/open/message/unread')).data.system).toBe(4)
  expect((await buyer.get('/open/mine/order', { typeId: 2 })).data.list).toEqual([])
  expect((await buyer.get('/open/mine/ticket/list')).data.list).toEqual([])
})

test("actions that do not fit an order's state or owner are refused", async () => {
  const server = await startServer()
  const { seller, order, currentStock } = await startShop(server)
  const [buyer, stranger] = [server.user(), server.user()]
  const { orderId } = (await order(buyer)).data
  // An empty msg would mean that the action was accepted.
  const refusal = async (reply: ReturnType<typeof actAsBuyer>) => (await reply).msg

  // The seller is refused on the buyer's route as well, with the same text as a stranger.
  for (const who of [stranger, seller])
    expect(await refusal(actAsBuyer(who, orderId, 'cancel'))).toBe('订单不存在')
  expect(await refusal(actAsSeller(buyer, orderId, 'aftersale/confirm'))).toBe('订单不存在')
  expect((await stranger.get('/open/mine/order/detail', { orderId })).code).toBe(404)
  // Reading is a different matter: the seller may open the order through this route, though not
  // act on it there.
  expect((await seller.get('/open/mine/order/detail', { orderId })).data.statusId).toBe(0)
  expect(await refusal(actAsBuyer(buyer, orderId, 'refund'))).toBe('仅待出行的订单可以申请退款')
  expect(await refusal(actAsBuyer(buyer, orderId, 'delete'))).toBe('请先取消订单或申请退款')
  expect(await refusal(actAsSeller(seller, orderId, 'sold/delete'))).toBe('仅已取消的订单可以删除')

  applyTransition(server.context, orderId, 'pay')
  expect(await refusal(actAsBuyer(buyer, orderId, 'delete'))).toBe('请先取消订单或申请退款')
  // 23 hours before the departure on day ten, so within the last 24.
  server.clock.now += 9 * DAY_MS + HOUR_MS
  expect(await refusal(actAsBuyer(buyer, orderId, 'refund'))).toBe('出行前24小时内不可取消')
  // Now 13 days and an hour after the booking, past the end on day twelve.
  server.clock.now += 4 * DAY_MS
  processDueOrders(server.context)
  expect((await buyer.get('/open/mine/order/detail', { orderId })).data.statusName).toBe('已完成')
  // Finishing returns no place: 60 - 1 stays 59.
  expect(currentStock()).toBe(59)

  expect(await refusal(actAsBuyer(buyer, orderId, 'delete'))).toBe('')
  // Deleting hides the order from the buyer's list alone; the seller's list still has it.
  expect((await buyer.get('/open/mine/order', { typeId: 1 })).data.list).toEqual([])
  expect((await seller.get('/open/qiyehao/orders/sold', { typeId: 1 })).data.list).toHaveLength(1)
})

test('an order keeps its travel dates when the tour changes, and new dates start with all places free', async () => {
  const server = await startServer()
  const { context, clock } = server
  const { seller, id, order, currentStock } = await startShop(server, { seats: 6, stock: 6 })
  const [buyer, friend, other] = [server.user(), server.user(), server.user()]
  // 2 and 3 of the six places are sold for the April dates, which leaves 1.
  const [mine, friendsOrder] = [(await order(buyer, 2)).data.orderId, (await order(friend, 3)).data.orderId]
  for (const paid of [mine, friendsOrder]) applyTransition(context, paid, 'pay')

  // New dates take three steps, here and in the tests below: take the tour offline, save the form,
  // approve the tour again.
  await seller.post('/open/qiyehao/products/offline', { productId: id })
  await seller.post('/open/group/save', {
    ...{ id, statusid: 1, name: '柏林七日', info: '', imgs: '', maxnum: 6 },
    groupchuxingtime: '2026-09-03至2026-09-09',
    specs: JSON.stringify([{ departure: '上海', roomType: '双床房', price: 9990, quantity: 6 }]),
  })
  approveProduct(context, id)
  const seats = async () => (await server.guest.get(`/open/durad/pro/detail/${id}`)).data.groupRegistered
  // The five places sold for April don't count for September.
  expect(await seats()).toBe(0)
  // Three people would not have fitted into the one place that was left before the change.
  expect((await order(other, 3)).code).toBe(0)
  expect(await seats()).toBe(3)

  const loadOrder = async () => (await buyer.get('/open/mine/order/detail', { orderId: mine })).data
  expect(await loadOrder()).toMatchObject({ chuxingTime: '2026-04-09至2026-04-16', statusName: '待出行' })
  await actAsBuyer(friend, friendsOrder, 'refund')
  await actAsSeller(seller, friendsOrder, 'aftersale/confirm')
  expect(currentStock()).toBe(3) // places of the old dates are not added to the new ones

  expect((await buyer.get('/open/message/system')).data[0]).toMatchObject({
    title: '变更通知',
    content: expect.stringContaining('《柏林七日》的出行日期改为2026-09-03至2026-09-09。您的订单仍为原日期'),
  })
  expect((await other.get('/open/message/system')).data).toHaveLength(1) // only about the own order
  // Day twelve, the old end, has passed, yet the order isn't finished, because the tour now runs
  // in September.
  clock.now += 13 * DAY_MS + HOUR_MS
  processDueOrders(context)
  expect(await loadOrder()).toMatchObject({ statusName: '待出行', canRefundLate: true }) // both may agree on the new dates
  expect((await actAsBuyer(buyer, mine, 'refund')).msg).toBe('')
  expect((await actAsSeller(seller, mine, 'aftersale/reject')).msg).toBe('') // the buyer may have travelled
  // The day after the new end, in the +08:00 zone. Now the order does finish, and the late right
  // to a refund ends with it.
  clock.now = Date.parse('2026-09-10T00:00:00+08:00')
  processDueOrders(context)
  expect(orderDetail(context, buyer.id, mine)).toMatchObject({ statusName: '已完成', canRefundLate: false })
})

test('a refund requested while the tour has other dates can not be refused, also after it is moved back', async () => {
  const server = await startServer()
  const { seller, id, order } = await startShop(server)
  const specs = JSON.stringify([{ departure: '上海', roomType: '双床房', price: 99.9, quantity: 6 }])
  // Puts the tour on other dates. Existing orders keep the dates on which they were booked, which
  // is what creates the mismatch tested here.
  const publish = async (groupchuxingtime: string) => {
    await seller.post('/open/qiyehao/products/offline', { productId: id })
    await seller.post('/open/group/save', { id, statusid: 1, name: '柏林七日', groupchuxingtime, specs })
    approveProduct(server.context, id)
  }
  const first = '2026-04-09至2026-04-16'
  // Saves the original dates through the form before anyone books, so the orders and the later
  // return to first carry dates set in the same way.
  await publish(first)
  const [buyer, late, patient] = [server.user(), server.user(), server.user()]
  const [mine, theirs] = [(await order(buyer)).data.orderId, (await order(late)).data.orderId]
  const { orderId: moved } = (await order(patient)).data
  // The orders must be paid, since a refund can only be requested for an order that waits for its
  // departure.
  for (const paid of [mine, theirs, moved]) payOrder(server.context, paid)
  await publish('2027-04-09至2027-04-16')
  // Requested while the tour was set to 2027. Moving it back doesn't end the claim, so the refusal
  // below is blocked.
  await actAsBuyer(buyer, mine, 'refund')
  await publish(first)
  expect((await actAsSeller(seller, mine, 'aftersale/reject')).msg).toBe(OWED)
  // This request is made while the dates match, so the seller may refuse it.
  await actAsBuyer(late, theirs, 'refund')
  expect((await actAsSeller(seller, theirs, 'aftersale/reject')).msg).toBe('')
  // The dates match at the request again, but the next move changes them before the answer. A
  // mismatch at either moment is enough.
  await actAsBuyer(late, theirs, 'refund')
  await publish('2026-03-01至2026-03-08') // nobody can have travelled on these days
  expect((await actAsSeller(seller, theirs, 'aftersale/reject')).msg).toBe(OWED)
  // The direct transition skips the check that has just stopped the seller's route. It reopens the
  // order, so the refund can be requested once more.
  applyTransition(server.context, theirs, 'refuseRefund')
  await actAsBuyer(late, theirs, 'refund')
  expect((await actAsSeller(seller, theirs, 'aftersale/reject')).msg).toBe(OWED)

  // Two moves of 16 days make 32 and pass the agreed departure, while the tour is set to a later
  // year each time.
  for (const year of [2027, 2028]) {
    server.clock.now += 16 * DAY_MS // at last after the first departure
    await publish(`${year}-04-09至${year}-04-16`)
  }
  // This buyer asks for the first time after the agreed departure, and still has the claim because
  // the tour had been moved away before it.
  askRefund(server.context, patient.id, moved)
  expect((await actAsSeller(seller, moved, 'aftersale/reject')).msg).toBe(OWED)
})

test('buyers are told when a tour gets other dates, and when it gets theirs back', async () => {
  const server = await startServer()
  const { context } = server
  const { seller, id, order } = await startShop(server)
  const specs = JSON.stringify([{ departure: '上海', roomType: '双床房', price: 99.9, quantity: 6 }])
  const publish = async (groupchuxingtime: string) => {
    await seller.post('/open/qiyehao/products/offline', { productId: id })
    await seller.post('/open/group/save', { id, statusid: 1, name: '柏林七日', groupchuxingtime, specs })
    approveProduct(context, id)
  }
  const [first, other] = ['2026-03-19至2026-03-21', '2026-04-09至2026-04-11']
  await publish(first)
  const buyer = server.user()
  // Left unpaid at first, so the notice about the new dates offers cancelling the order.
  await order(buyer)
  await publish(other)
  expect(await newestNotice(buyer)).toMatch(
    `改为${other}。您的订单仍为原日期，请与商家确认行程；如不便参加，可取消订单`,
  )
  // Compared as a whole, to show that the advice to talk to the seller or cancel is gone once the
  // dates agree again.
  await publish(first)
  expect(await newestNotice(buyer)).toBe(`《柏林七日》的出行日期改回${first}，与您的订单一致`)

  // There is just one order in the database, so the query needs no condition.
  payOrder(context, context.db.value('SELECT id FROM orders')!)
  await publish(other)
  server.clock.now = Date.parse('2026-03-25T00:00:00+08:00') // the first departure has passed, the agreed one is ahead
  const [last, nextSeason] = ['2026-04-19至2026-04-21', '2026-05-09至2026-05-11']
  await publish(last)
  expect(await newestNotice(buyer)).toContain(`改为${last}`)
  // The tour of 19 to 21 April is under way. Moving it to May sends this buyer nothing new, so the
  // newest notice still names the April dates.
  server.clock.now = Date.parse('2026-04-20T12:00:00+08:00')
  await publish(nextSeason)
  expect(await newestNotice(buyer)).toContain(`改为${last}`)
})

/**
 * A row holds the end of the test's name, the status text that the buyer of a paid order reads
 * afterwards, and the action. The first two actions end the tour itself, the last two close the
 * account of its seller.
 */
const callOffs: [string, string, (server: TestServer, seller: TestUser, id: number) => Promise<unknown>][] = [
  [
    'is deleted',
    '已取消，待退款',
    (_, seller, productId) => seller.post('/open/qiyehao/products/delete', { productId }),
  ],
  [
    'is removed by the operator',
    '已取消，待退款',
    ({ context }, _, id) => takeDownContent(context, id, '虚假宣传'),
  ],
  [
    'loses its seller',
    '商家已注销',
    (_, seller) => seller.postJson('/open/auth/deleteAccount', { keepContent: true }),
  ],
  [
    'has a suspended seller',
    '商家已停用',
    async ({ context }, { id }) => suspendUser(context, id, '涉嫌诈骗'),
  ],
]

// The name is used by %s alone, but it must stay in the parameter list because test.each passes
// the row by position.
test.each(callOffs)(
  'if a tour %s, its buyers are notified, unpaid orders end, and paid ones stay refundable',
  async (_name, statusName, callOff) => {
    const server = await startServer()
    const { context, clock, user } = server
    const { seller, id, order } = await startShop(server)
    const [payer, debtor, late] = [user(), user(), user()]
    const orderOf = async (buyer: TestUser): Promise<number> => (await order(buyer)).data.orderId
    const paid = await orderOf(payer)
    applyTransition(context, paid, 'pay')
    // Never paid, so this order expires during the nine days. debtor books after them and is still
    // within the 24 hours when the tour is called off.
    const expired = await orderOf(late)
    clock.now += 9 * DAY_MS + HOUR_MS // the tour leaves in less than a day
    processDueOrders(context)
    const unpaid = await orderOf(debtor)

    await callOff(server, seller, id)
    // The two kinds of order need opposite advice: who has paid may ask for the money back at any
    // time, who hasn't should not pay any more.
    expect(await newestNotice(payer)).toMatch(/^《柏林七日》.*已付款的可随时在订单中申请退款/)
    expect(await newestNotice(debtor)).toMatch(
      /^《柏林七日》.*请勿付款。如果您已付款，请联系(商家|平台)退款$/,
    )
    // The reason for the refusal may differ from case to case, so any code other than 0 will do.
    expect((await order(user())).code).not.toBe(0)
    // A late payment can normally revive an expired order. After a call-off, neither the expired
    // nor the just cancelled order may come back.
    for (const orderId of [unpaid, expired]) expect(() => payOrder(context, orderId)).toThrow("can't be paid")

    // 19 days after the first booking the tour would be over, but the order stays in status 1
    // instead of finishing, and the refund stays open.
    clock.now += 10 * DAY_MS
    processDueOrders(context)
    const loadOrder = async () => (await payer.get('/open/mine/order/detail', { orderId: paid })).data
    expect(await loadOrder()).toMatchObject({
      statusId: 1,
      statusName,
      isCalledOff: true,
      canRefundLate: true,
    })
    // The request comes through the buyer's route, but the approval is a direct transition,
    // because in some cases there is no active seller to confirm it.
    expect((await actAsBuyer(payer, paid, 'refund')).code).toBe(0)
    applyTransition(context, paid, 'refund')
    expect((await loadOrder()).statusName).toBe('已退款')
  },
)

test('a suspended seller can neither be found nor booked, until the account is restored', async () => {
  const server = await startServer()
  const { context, user, guest } = server
  const { seller, id, order } = await startShop(server)
  const buyer = user()
  const { orderId } = (await order(buyer)).data
  payOrder(context, orderId)
  const add = (kind: Kind) => addContent(context, { kind, user_id: seller.id, title: '海棠' })
  // map also passes an index, which add ignores.
  const [activity, exhibition, post] = [KIND.activity, KIND.exhibition, KIND.picturePost].map(add)
  await seller.postJson('/open/chat/group/create', { name: '海棠群', isPublic: 1 })

  // The replies for the seller's profile, activity, exhibition and post, in the order of the
  // arrays compared below.
  const codes = async () => [
    (await guest.get('/open/user/info', { userId: seller.id })).code,
    (await guest.get(`/open/api/activity/detail/${activity}`)).code,
    (await guest.get('/open/exhibition/detail', { id: exhibition })).code,
    (await guest.get('/open/home/detail', { lordid: post })).code,
  ]
  // Three counts of search results, then the status of the tour's page. That page is still served
  // during the suspension, but shows 4 instead of 2.
  const found = async () => [
    (await guest.get('/open/durad/pro/group')).data.list.length,
    (await guest.get('/open/api/search', { keyword: '海棠', type: 0 })).data.list.length,
    (await buyer.get('/open/api/search/users', { keyword: '海棠' })).data.list.length,
    (await guest.get(`/open/durad/pro/detail/${id}`)).data.statusid,
  ]
  // Kept for comparison with the state after the restoration. The fixed numbers are checked as
  // well, since searches that find nothing would otherwise agree with each other too.
  const before = [await codes(), await found()]
  expect(before).toEqual([
    [0, 0, 0, 0],
    [1, 2, 1, 2],
  ])

  suspendUser(context, seller.id, '涉嫌诈骗')
  // The account itself answers 404, its content 460.
  expect(await codes()).toEqual([404, 460, 460, 460])
  expect(await found()).toEqual([0, 0, 0, 4])
  restoreUser(context, seller.id)
  expect([await codes(), await found()]).toEqual(before)
  // The paid order outlives the suspension: the buyer hears that it remains valid and sees the
  // usual status.
  expect((await buyer.get('/open/message/system')).data[0].content).toContain('您的订单继续有效')
  expect((await buyer.get('/open/mine/order/detail', { orderId })).data.statusName).toBe('待出行')
})

test('a late payment revives an expired order while there are places', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  const { order, currentStock } = await startShop(server, { seats: 3, stock: 3 })
  const buyer = user()
  // 2 + 1 places use up the stock of 3.
  const [first, second] = [(await order(buyer, 2)).data.orderId, (await order(user())).data.orderId]
  const payBy = async () => (await buyer.get('/open/mine/order/detail', { orderId: first })).data.payBy
  expect(await payBy()).toBe(timeText(clock.now + DAY_MS))
  // Exactly 24 hours are enough, so payBy is the first moment at which the order can expire.
  clock.now += DAY_MS
  processDueOrders(context)
  expect(currentStock()).toBe(3)
  payOrder(context, first)
  // A paid order has no deadline any more. Its two places are taken again, which leaves 3 - 2 = 1.
  expect(await payBy()).toBe('')
  expect(currentStock()).toBe(1)
  // Takes that last place, so the payment for second finds none.
  expect((await order(user())).code).toBe(0)
  expect(() => payOrder(context, second)).toThrow('its places are taken')
  // Paying twice is refused and can't take the places a second time.
  expect(() => payOrder(context, first)).toThrow('订单状态已变')
  // Eleven days after the booking and a full day after the departure.
  clock.now += 10 * DAY_MS
  expect(() => payOrder(context, second)).toThrow('its tour has left')
})

test('a restored seller goes on with the tours, except with cancelled ones, and missed ones can be refunded', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  const { seller, id, order } = await startShop(server)
  const [buyer, debtor, leaver] = [user(), user(), user()]
  // The suspension meets three states: leaver has asked for a refund, buyer has paid, debtor
  // hasn't.
  const { orderId } = (await order(leaver)).data
  const [paid, unpaid] = [(await order(buyer)).data.orderId, (await order(debtor)).data.orderId]
  payOrder(context, orderId)
  payOrder(context, paid)
  await actAsBuyer(leaver, orderId, 'refund')

  suspendUser(context, seller.id, '涉嫌诈骗')
  restoreUser(context, seller.id)
  // Refusing works although the request is older than the suspension, because the trip can still
  // take place.
  answerRefund(context, seller.id, orderId, 'refuseRefund') // the tour is still ahead
  payOrder(context, unpaid) // the payment was on its way when the order was closed
  expect(await newestNotice(debtor)).toContain('已支付成功')

  suspendUser(context, seller.id, '涉嫌诈骗')
  // The whole tour, days ten to twelve, passes while the account is suspended. The buyer therefore
  // gets a week to claim that it didn't take place.
  clock.now += 14 * DAY_MS
  restoreUser(context, seller.id)
  processDueOrders(context)
  expect(await newestNotice(buyer)).toContain('如未成行，可在一周内申请退款')
  expect((await actAsBuyer(buyer, paid, 'refund')).msg).toBe('')
  answerRefund(context, seller.id, paid, 'refuseRefund')
  expect((await actAsBuyer(buyer, paid, 'refund')).msg).not.toBe('') // after the end, one refusal is final

  // Puts the tour in the future so that it can be booked again. :start fills both columns, which
  // makes it a tour of one day.
  context.db.run('UPDATE content SET start_at = :start, end_at = :start WHERE id = :id', {
    id,
    start: clock.now + 5 * DAY_MS,
  })
  const later = (await order(debtor)).data.orderId
  payOrder(context, later)
  // Taken down while its seller is suspended, so the notice refers the buyer to the platform.
  suspendUser(context, seller.id, '涉嫌诈骗')
  await takeDownContent(context, id, '虚假宣传')
  expect(await newestNotice(debtor)).toMatch(/已取消.*由平台处理/)
  // The account comes back but the cancelled tour doesn't, so the newest notice must not say that
  // the order goes on.
  restoreUser(context, seller.id)
  expect(await newestNotice(debtor)).toMatch(/已取消/)
})

// days counts from the suspension to the restoration, with the tour on days 10 to 12. refund is
// the reply to the last request, empty if accepted. isOwed tells whether the seller is barred from
// refusing the request made before the suspension.
test.each([
  { restored: 'a week before the departure', days: 3, refund: '仅待出行的订单可以申请退款', isOwed: false },
  { restored: 'on its second day', days: 11, refund: '', isOwed: true },
  { restored: 'after the tour', days: 14, refund: '', isOwed: true },
  { restored: 'after the end of a visa service', days: 14, refund: '', isOwed: true, departure: 'NULL' },
])(
  'the seller is restored $restored: a refund can be requested until the end, but at least for a week',
  async ({ days, refund, isOwed, departure = 'leaves_at' }) => {
    const server = await startServer()
    const { context, clock, user } = server
    const { seller, order } = await startShop(server)
    const [buyer, late, early] = [user(), user(), user()]
    const orders: number[] = []
    // Booked one after another, so orders[0], orders[1] and orders[2] belong to buyer, late and
    // early.
    for (const who of [buyer, late, early]) orders.push((await order(who)).data.orderId)
    for (const id of orders) payOrder(context, id)
    // By default the column is set to itself and nothing changes; 'NULL' removes the departure, as
    // for a visa service. It is put into the SQL as an expression, since a bound parameter could
    // not name a column.
    context.db.run(`UPDATE orders SET leaves_at = ${departure}`)
    // Requested before the suspension and answered after it.
    await actAsBuyer(early, orders[2], 'refund')
    suspendUser(context, seller.id)
    const begin = clock.now
    clock.now = begin + days * DAY_MS
    restoreUser(context, seller.id)
    const refuse = () => answerRefund(context, seller.id, orders[2], 'refuseRefund')
    // Restored on day 3, the seller can still run the tour and may refuse. From day 11 on, the
    // departure was missed and the refund is owed.
    if (isOwed) expect(refuse).toThrow(OWED)
    else refuse()
    // For 3 and 11 days this is day 12.9, still within the last day of the tour. For 14 it is the
    // moment of the restoration.
    clock.now = begin + Math.max(days, 12.9) * DAY_MS
    processDueOrders(context)
    expect((await actAsBuyer(buyer, orders[0], 'refund')).msg).toBe('')
    // For 3 days this is max(9, 13) = 13: the tour is over and so is its right to a refund. For 11
    // and 14 it is day 17 and 20, six days after the restoration and within the week.
    clock.now = begin + Math.max(days + 6, 13) * DAY_MS
    processDueOrders(context)
    expect((await actAsBuyer(late, orders[1], 'refund')).msg).toBe(refund)
  },
)

test('a refused refund can be requested again until the end of the tour, and later only from the operator', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  const { seller, order } = await startShop(server)
  const buyer = user()
  const { orderId } = (await order(buyer)).data
  payOrder(context, orderId)
  // Both return msg, so an empty text means that the step was accepted.
  const [ask, refuse] = [
    async () => (await actAsBuyer(buyer, orderId, 'refund')).msg,
    async () => (await actAsSeller(seller, orderId, 'aftersale/reject')).msg,
  ]
  // The requests fall on days 0, 9.5 and 12.5. The second is within 24 hours of the departure,
  // when a first request would be refused, but repeating a refused one is allowed.
  for (const days of [0, 9.5, 3]) {
    clock.now += days * DAY_MS // at last shortly before the end
    expect([await ask(), await refuse()]).toEqual(['', ''])
  }
  expect(await ask()).toBe('')
  // Day 13.5: the tour has ended while the last request is still unanswered.
  clock.now += DAY_MS
  suspendUser(context, seller.id)
  // A seller who is gone and a tour that is called off are told apart: a tour that has already
  // ended isn't called off by the suspension.
  expect(orderDetail(context, buyer.id, orderId)).toMatchObject({ isCalledOff: false, isSellerGone: true })
  restoreUser(context, seller.id)
  applyTransition(context, orderId, 'refuseRefund')
  processDueOrders(context)
  // The order stays in the operator's list as refused, because a refund can still come from there.
  expect(openOrders(context)).toMatchObject([{ id: orderId, status: 'refused' }])
  expect(await ask()).toBe('仅待出行的订单可以申请退款')
  // Needs no expect: a transition that doesn't fit would throw and fail the test.
  refundByOperator(context, orderId)
})

test('free seats are not given out while a tour is called off, nor after it has left', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  // first takes the single seat without paying, and the other three go on the waiting list.
  const { seller, order } = await startShop(server, { seats: 1, waitlist: 3 })
  const [first, second, third, leaver] = [user(), user(), user(), user()]
  const unpaid = (await order(first)).data.orderId
  // Booked one after another, these orders get the ids unpaid + 1, + 2 and + 3, which are used
  // below.
  for (const buyer of [second, third, leaver]) payOrder(context, (await order(buyer)).data.orderId)
  expect(await newestNotice(second)).toContain('已支付成功，其中1人补位中')
  askRefund(context, leaver.id, unpaid + 3)

  suspendUser(context, seller.id, '涉嫌诈骗')
  // The cancelled order has freed the seat, but the newest notice is about the suspension: nobody
  // moves up while the tour is called off.
  expect(await newestNotice(second)).toContain('停用')
  expect(context.db.value('SELECT status FROM orders WHERE id = ?', unpaid)).toBe('cancelled')
  // The restoration makes up for it and hands out the seat that was freed in the meantime.
  restoreUser(context, seller.id)
  expect(await newestNotice(second)).toContain('1人由补位转为正式名额')
  expect(() => answerRefund(context, seller.id, unpaid + 3, 'refuseRefund')).toThrow(OWED) // still without a seat

  clock.now += 14 * DAY_MS
  processDueOrders(context)
  // Frees the seat of second after the tour. The newest notice of third is still about the end, so
  // the seat isn't offered any more.
  applyTransition(context, unpaid + 1, 'refund')
  expect(await newestNotice(third)).toContain('行程已结束')
})

test('free seats go to the waiting list until the day of departure, and on its eve with the right to a refund on that day', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  // The first two buyers fill the seats; seatedLate is first on the waiting list and waiting is
  // second.
  const { seller, order } = await startShop(server, { seats: 2, waitlist: 2 })
  const buyers = [user(), user(), user(), user()]
  const [, , seatedLate, waiting] = buyers
  const orders: number[] = []
  for (const buyer of buyers) orders.push((await order(buyer)).data.orderId)
  for (const orderId of orders) payOrder(context, orderId)

  // One hour before the departure. The freed seat still goes to seatedLate, together with a right
  // to a refund until the end of the departure day.
  clock.now += 10 * DAY_MS - HOUR_MS
  refundByOperator(context, orders[0])
  expect(await newestNotice(seatedLate)).toMatch(/转为正式名额。如不便参加，可在出行当天结束前申请退款$/)
  // 23 hours after the start it is still the day of departure. The seat freed now isn't handed
  // out, so waiting remains without one.
  clock.now += 24 * HOUR_MS
  refundByOperator(context, orders[1])
  expect(orderDetail(context, seatedLate.id, orders[2]).canRefundLate).toBe(true)
  // 24 hours after the start the day of departure is over, and the extra right ends.
  clock.now += HOUR_MS
  expect(orderDetail(context, seatedLate.id, orders[2]).canRefundLate).toBe(false)
  // This buyer never got a seat, so the request is accepted even now and the seller can't refuse
  // it.
  expect((await actAsBuyer(waiting, orders[3], 'refund')).msg).toBe('')
  expect((await actAsSeller(seller, orders[3], 'aftersale/reject')).msg).toContain('不能拒绝')
})

test('travellers who never got a seat can be refunded, also shortly before the tour and after it', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  const { seller, order } = await startShop(server, { seats: 1, waitlist: 2 })
  const [seated, early, late] = [user(), user(), user()]
  const orders: number[] = []
  for (const buyer of [seated, early, late]) orders.push((await order(buyer)).data.orderId)
  for (const orderId of orders) payOrder(context, orderId)

  // 23 hours before the departure. The rule that stops a buyer with a seat doesn't apply to one on
  // the waiting list.
  clock.now += 9 * DAY_MS + HOUR_MS
  expect((await actAsBuyer(seated, orders[0], 'refund')).msg).toBe('出行前24小时内不可取消')
  expect((await actAsBuyer(early, orders[1], 'refund')).msg).toBe('')
  // Day 13 and an hour, after the end. The order finishes even without a seat, and canRefundLate
  // keeps the claim open.
  clock.now += 4 * DAY_MS
  processDueOrders(context)
  expect((await late.get('/open/mine/order/detail', { orderId: orders[2] })).data).toMatchObject({
    statusName: '已完成',
    canRefundLate: true,
  })
  expect(await newestNotice(late)).toContain('如未成行，可在结束后一周内申请退款')
  expect((await actAsBuyer(late, orders[2], 'refund')).msg).toBe('')
  expect((await actAsSeller(seller, orders[2], 'aftersale/reject')).msg).toContain('不能拒绝')
  // At the same moment the buyer with a seat is refused: a finished order alone gives no right to
  // a refund.
  expect((await actAsBuyer(seated, orders[0], 'refund')).code).toBe(409)
})

test('a late payment only gets the places that are left, and both sides see the order again', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  const { seller, id, order, currentStock } = await startShop(server, { seats: 2, waitlist: 2, stock: 4 })
  const [late, next] = [user(), user()]
  // Holds both seats without paying, so next lands on the waiting list an hour later.
  const { orderId } = (await order(late, 2)).data
  clock.now += HOUR_MS
  payOrder(context, (await order(next)).data.orderId)
  // The order of late is now 25 hours old and expires, which passes a seat to next, whose order is
  // paid.
  clock.now += DAY_MS
  processDueOrders(context)
  expect(await newestNotice(next)).toContain('1人由补位转为正式名额')
  // Both sides hide the cancelled order. The payment below must bring it back into both lists.
  await actAsBuyer(late, orderId, 'delete')
  await actAsSeller(seller, orderId, 'sold/delete')

  await seller.post('/open/qiyehao/products/offline', { productId: id })
  // The form is read while 4 - 1 = 3 places are in stock; stockAt is sent back with it when it is
  // saved.
  const { stockAt } = (await seller.get('/open/group/detail', { id })).data
  clock.now += HOUR_MS
  // next holds one of the two seats, so one person of late gets the other and one waits, hence
  // waitingNum 1.
  payOrder(context, orderId)
  const [mine] = (await late.get('/open/mine/order', { typeId: 1 })).data.list
  expect(mine).toMatchObject({ statusName: '补位中', waitingNum: 1 })
  expect((await seller.get('/open/qiyehao/orders/sold')).data.list).toHaveLength(2)

  // The seller's form was opened before the payment.
  const specs = [{ departure: '上海', roomType: '双床房', price: 99.9, quantity: 3 }]
  const form = { id, stockAt, name: '柏林七日', maxnum: 2, groupchuxingtime: '2026-03-20至2026-03-22' }
  expect((await seller.post('/open/group/save', { ...form, specs: JSON.stringify(specs) })).code).toBe(0)
  // The form says 3, but 2 places were sold after it was opened, so the stock becomes 1.
  expect(currentStock()).toBe(1)
})

test('a form that is open while an order expires and is paid late saves the right stock', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  const { seller, id, order, currentStock } = await startShop(server, { stock: 10 })
  // Five of the ten places are booked, so a form opened now shows 5.
  const [paid, refunded] = [(await order(user(), 2)).data.orderId, (await order(user(), 3)).data.orderId]
  await seller.post('/open/qiyehao/products/offline', { productId: id })
  const open = async () => (await seller.get('/open/group/detail', { id })).data.stockAt
  // Saves a form as a seller would who opened it at stockAt and typed quantity, and returns the
  // stock that results.
  const save = async (stockAt: number, quantity: number) => {
    const specs = JSON.stringify([{ departure: '上海', roomType: '双床房', price: 99.9, quantity }])
    const form = { id, stockAt, name: '柏林七日', groupchuxingtime: '2026-03-20至2026-03-22', specs }
    expect((await seller.post('/open/group/save', form)).code).toBe(0)
    return currentStock()
  }
  const beforeExpiry = await open()
  clock.now += DAY_MS
  // Both orders expire and return their places, so a form opened now shows 10.
  processDueOrders(context)
  const afterExpiry = await open()
  clock.now += HOUR_MS
  // The late payment takes 2 places again. The refund concerns an order that has already returned
  // its places, and must not add 3 more.
  payOrder(context, paid)
  refundByOperator(context, refunded)
  // The first form gives 5 + 5 expired - 2 paid = 8, the second 10 - 2 = 8. The first save must
  // not count as a change for the second.
  expect([await save(beforeExpiry, 5), await save(afterExpiry, 10)]).toEqual([8, 8])
})

test('a late payment is accepted on the day of departure, and can only be refunded afterwards', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  const { order, currentStock } = await startShop(server)
  const [buyer, late] = [user(), user()]
  const [first, second] = [(await order(buyer)).data.orderId, (await order(late)).data.orderId]
  // One hour after the start. Both orders have expired, but a payment on the day of departure
  // still revives one.
  clock.now += 10 * DAY_MS + HOUR_MS
  processDueOrders(context)
  payOrder(context, first)
  clock.now += DAY_MS
  expect(() => payOrder(context, second)).toThrow('its tour has left')
  // 59 at this point: both places came back at the expiry and first took one again. The refund of
  // second, which holds none, must not raise it.
  const stock = currentStock()
  refundByOperator(context, second)
  expect([await newestNotice(late), currentStock()]).toEqual([
    expect.stringContaining('¥99.9应由商家退还给您'),
    stock,
  ])
  expect(describeOrder(context, second)).toMatch(/refunded$/)
})

test('buyers waiting for a refund are notified when the seller deletes the account', async () => {
  const server = await startServer()
  const { seller, order } = await startShop(server)
  const buyer = server.user()
  const { orderId } = (await order(buyer)).data
  applyTransition(server.context, orderId, 'pay')
  await actAsBuyer(buyer, orderId, 'refund')
  // The request is still unanswered, so the buyer has to learn that the seller is gone.
  await seller.postJson('/open/auth/deleteAccount', { keepContent: true })
  expect((await buyer.get('/open/message/system')).data[0].content).toContain('的发布者已注销账号')
})

test('a command can refund paid orders of a deleted account, and the seller is notified', async () => {
  const server = await startServer()
  const { context, user } = server
  const { seller, order } = await startShop(server)
  const buyer = user()
  const [unpaid, paid] = [(await order(buyer)).data.orderId, (await order(buyer)).data.orderId]
  applyTransition(context, paid, 'pay')
  // Counts the paid order alone; the unpaid one has nothing paid ahead.
  expect((await buyer.get('/open/auth/paidAhead')).data).toMatchObject({ tours: 1, visas: 0, tickets: 0 })

  await buyer.postJson('/open/auth/deleteAccount', { keepContent: true })
  // The orders outlive the account of their buyer and keep their rules: an unpaid one can't be
  // refunded, a paid one just once.
  expect(() => applyTransition(context, unpaid, 'refund')).toThrow('未支付')
  applyTransition(context, paid, 'refund')
  expect(() => applyTransition(context, paid, 'refund')).toThrow('已退款')
  // Newest first: the refund, which the seller still has to pay out, and before it the buyer's
  // departure.
  const notices: { content: string }[] = (await seller.get('/open/message/system')).data.slice(0, 2)
  expect(notices.map(({ content }) => content)).toEqual([
    '《柏林七日》平台已同意买家退款，请尽快将¥99.9退还给买家',
    expect.stringContaining('《柏林七日》的买家已注销账号'),
  ])
})

test('unpaid places are limited per user, and released when the payment is overdue', async () => {
  const server = await startServer()
  const { id, order, currentStock } = await startShop(server, { seats: 15, stock: 15 })
  const [hoarder, other] = [server.user(), server.user()]
  const limit = async () => (await hoarder.get(`/open/durad/pro/sku/list/${id}`)).data[0].limit
  // 10 although 15 places are free, because the limit is about the unpaid places of one user.
  expect(await limit()).toBe(10)
  expect((await order(hoarder, 11)).msg).toBe('本次最多可预订10个名额，请减少数量')
  const { orderId } = (await order(hoarder, 10)).data
  expect(await limit()).toBe(0)
  expect((await order(hoarder, 1)).msg).toBe('您有未支付的订单，请先支付再预订')
  // Once the ten places are paid they no longer count towards the limit, so the same user can book
  // again.
  applyTransition(server.context, orderId, 'pay')
  expect((await order(hoarder, 3)).code).toBe(0)
  // 15 - 10 - 3 leaves 2.
  expect((await order(other, 3)).msg).toBe('该规格仅剩2份，请减少数量')

  // This test doesn't call processDueOrders, and still the three overdue places are free for the
  // next booking: 2 + 3 - 3 gives 2 again.
  server.clock.now += DAY_MS
  expect((await order(other, 3)).code).toBe(0)
  expect(currentStock()).toBe(2)
  expect((await hoarder.get('/open/mine/order', { typeId: 1, status: '3' })).data.list).toHaveLength(1)
})

test('a buyer can review each paid order once, and each booked exhibition except their own', async () => {
  const server = await startServer()
  const { context, user } = server
  const { id, order } = await startShop(server)
  const [buyer, organiser] = [user(), user()]
  const { orderId } = (await order(buyer)).data
  // This picture belongs to the buyer and can be used in a review; 'gone.png' below gets a key but
  // no file.
  const photo = addFile(context, buyer.id, 'a.png', Buffer.from(''))
  // more comes last in the object, so it can replace the score or add pictures. path switches from
  // the review of an order to that of an exhibition booking. The result is empty on success.
  const review = async (more: object = {}, path = 'order') =>
    (await buyer.post(`/open/mine/${path}/review`, { orderId, score: 4, content: '很好', ...more })).msg
  const isOffered = async () => (await buyer.get('/open/mine/order/detail', { orderId })).data.canReview

  expect(await isOffered()).toBe(false)
  expect(await review()).toBe('该订单未完成支付，无法评价')
  applyTransition(context, orderId, 'pay')
  expect(await isOffered()).toBe(true)
  expect(await review({ score: 6 })).toBe('请选择1至5星')
  expect(await review({ imgs: `${photo};${fileKey('gone.png')}` })).toContain('第2张图片已失效')
  // The same clientId marks a repeated sending, so the second call succeeds without a second
  // review, as reviewnum 1 shows below. Without the clientId it is refused.
  expect(await review({ clientId: 'a', imgs: `${photo};https://a.example/pixel.gif` })).toBe('')
  expect(await review({ clientId: 'a', imgs: `${photo};https://a.example/pixel.gif` })).toBe('')
  expect(await review()).toBe('您已评价过该订单')
  expect(await isOffered()).toBe(false)

  const { reviewList, reviewnum, reviewscore } = (await server.guest.get(`/open/durad/pro/detail/${id}`)).data
  expect([reviewnum, reviewscore]).toEqual([1, 4])
  // The pattern ends with the uploaded photo, so the picture address from another site must have
  // been dropped.
  expect(reviewList[0]).toMatchObject({ content: '很好', imgs: expect.stringMatching(`/files/${photo}$`) })

  const lordid = addContent(context, { kind: KIND.exhibition, user_id: organiser.id, title: '茶展' })
  const visitor = {
    comname: '一苇',
    lxrname: '林小舟',
    lxrphone: '13800000001',
    cardtype: '护照',
    cardno: 'E1',
  }
  await buyer.post('/open/exhibition/book/ticket', { lordid, visitors: JSON.stringify([visitor]) })
  const [booking] = (await buyer.get('/open/mine/book/list', { typeId: 2 })).data.list
  expect(booking).toMatchObject({ title: '茶展', lxrName: '林小舟', comName: '一苇', canReview: true })
  expect((await buyer.get('/open/mine/book/detail', { bookId: booking.id })).data.visitors).toHaveLength(1)
  // The booking contains personal data of its visitors and isn't found for another user.
  expect((await server.user().get('/open/mine/book/detail', { bookId: booking.id })).code).toBe(404)
  expect((await organiser.get('/open/api/activity/publisher-orders')).data.list).toEqual([])
  expect((await organiser.get('/open/qiyehao/orders/book', { typeId: 2 })).data.list).toMatchObject([
    { lordId: lordid, userId: buyer.id, comname: '一苇' },
  ])

  // Visitors can book an exhibition several times, and organisers can book their own.
  await buyer.post('/open/exhibition/book/ticket', { lordid, visitors: JSON.stringify([visitor]) })
  await organiser.post('/open/exhibition/book/ticket', { lordid, visitors: JSON.stringify([visitor]) })
  const canReview = async (who: TestUser) =>
    (await who.get('/open/mine/book/list', { typeId: 2 })).data.list.map(
      (booking: { canReview: boolean }) => booking.canReview,
    )
  // Both bookings of the buyer offer a review as long as none is written, but the organiser's own
  // booking offers none.
  expect([await canReview(buyer), await canReview(organiser)]).toEqual([[true, true], [false]])
  expect(await review({ bookId: booking.id }, 'book')).toBe('')
  // The ids follow the order of booking: + 1 is the buyer's second booking, + 2 the organiser's
  // own. One review covers the exhibition, so the second booking is refused.
  expect(await review({ bookId: booking.id + 1 }, 'book')).toBe('您已评价过该展会')
  expect((await organiser.post('/open/mine/book/review', { bookId: booking.id + 2, score: 5 })).code).toBe(
    460,
  )
  expect(await canReview(buyer)).toEqual([false, false])
  // The booking of an exhibition isn't an order for this route, although its id is valid
  // elsewhere.
  expect((await buyer.post('/open/mine/order/cancel', { orderId: booking.id })).code).toBe(404)
})

test('the last places go to a waiting list, which moves up when a seat gets free', async () => {
  const server = await startServer()
  const { context, user } = server
  const { seller, id, order } = await startShop(server, { seats: 3, waitlist: 4 })
  const [first, family, last] = [user(), user(), user()]
  // Awaited one by one, because the order of booking decides about the 3 seats: first gets 2,
  // family 1 of 2, and last none.
  const orders = [await order(first, 2), await order(family, 2), await order(last)].map(
    ({ data }) => data.orderId,
  )
  // The buyer learns of the waiting list at the booking, before paying.
  expect(await newestNotice(last)).toContain('其中1人补位，未补上可申请退款')
  for (const orderId of orders) payOrder(context, orderId)
  const read = async () =>
    Promise.all(
      [first, family, last].map(async (buyer) => {
        const { statusName, waitingNum } = (await buyer.get('/open/mine/order', { typeId: 1 })).data.list[0]
        return `${statusName} ${waitingNum}`
      }),
    )
  // waitingNum counts people, but the status covers the whole order: one waiting person puts the
  // family's order on the waiting list.
  expect(await read()).toEqual(['待出行 0', '补位中 1', '补位中 1'])
  // No seat is free, although 60 - 5 = 55 places are still in stock.
  expect((await first.get(`/open/durad/pro/sku/list/${id}`)).data[0]).toMatchObject({ seats: 0 })
  expect((await seller.get('/open/qiyehao/orders/sold')).data.list[0].statusName).toBe('补位中')

  await actAsBuyer(first, orders[0], 'refund')
  await actAsSeller(seller, orders[0], 'aftersale/confirm')
  // The refund frees two seats, enough for one person of family and for last.
  expect(await read()).toEqual(['已退款 0', '待出行 0', '待出行 0'])
  for (const buyer of [family, last])
    expect((await buyer.get('/open/message/system')).data[0].content).toContain('1人由补位转为正式名额')
})

test('buyer and seller read whom to pay, until when, and by which number', async () => {
  const server = await startServer()
  const { seller, id, order } = await startShop(server)
  const buyer = server.user()
  const { orderno } = (await order(buyer, 2)).data
  // Both sides must read the same facts: the order number, the sum of 2 * 99.9, and the time limit
  // for the payment.
  for (const who of [buyer, seller]) {
    const [{ content }] = (await who.get('/open/message/system')).data
    for (const fact of [orderno, '¥199.8', '24小时内']) expect(content).toContain(fact)
  }
  const unbooked = addContent(server.context, { kind: KIND.visa, user_id: seller.id })
  // Counts people and not orders: one order for two gives 2, and a product that nobody booked
  // gives 0.
  const booked = async (productId: number) =>
    (await seller.get('/open/qiyehao/products/booked', { productId })).data
  expect([await booked(id), await booked(unbooked)]).toEqual([2, 0])
  expect((await seller.get('/open/auth/paidAhead')).data.customers).toBe(2)
})

test('an order for a visa service ends half a year after its payment, for good', async () => {
  const { context, clock, user } = await startServer()
  const [seller, buyer] = [user(), user()]
  // Has no start_at or end_at, so the end of its orders is counted from the payment.
  const id = addContent(context, { kind: KIND.visa, user_id: seller.id, title: '德国商务签' })
  const skuid = context.db.insert('skus', { content_id: id, name: '加急', price: 9990, stock: 9 })
  const form = { productid: id, skuid, rennum: 1, yudingname: '林小舟', yudingphone: '13800000001' }
  const buy = async (): Promise<number> => {
    const order = { ...form, chuxingrenList: [traveler] }
    const { orderId } = (await buyer.postJson('/open/durad/pro/order/create', order)).data
    payOrder(context, orderId)
    return orderId
  }
  const [delivered, running] = [await buy(), await buy()]
  finishOrder(context, delivered)
  // When the seller is suspended, delivered is finished, running is open, and asked waits for an
  // answer about its refund.
  const asked = await buy()
  askRefund(context, buyer.id, asked)
  suspendUser(context, seller.id)
  // A service that was already finished gives no claim because of a later suspension.
  expect(orderDetail(context, buyer.id, delivered).canRefundLate).toBe(false)
  restoreUser(context, seller.id)
  // The clock hasn't moved during the suspension, so nothing was missed and the seller may refuse.
  answerRefund(context, seller.id, asked, 'refuseRefund')
  expect(orderDetail(context, buyer.id, running).canRefundLate).toBe(true) // as the notice says

  // Bought after the suspension, so unlike running it has no claim from it.
  const orderId = await buy()
  await takeDownContent(context, id) // ends the sale, not the order
  expect(countBookedPeople(context, seller.id, id)).toBe(0)
  // The days add up over the calls: 181, then 183, then 184.
  const afterDays = (days: number) => {
    clock.now += days * DAY_MS
    processDueOrders(context)
    return orderDetail(context, buyer.id, orderId)
  }
  const newest = ({ id: userId }: TestUser) =>
    context.db.value('SELECT content FROM notices WHERE user_id = ? ORDER BY id DESC', userId)
  // Day 181 is before the end of the half year and day 183 after it. The order goes on until then
  // although the service was taken down.
  expect(afterDays(181)).toMatchObject({ statusName: '待出行', isCalledOff: false })
  expect(afterDays(2).statusName).toBe('已完成')
  for (const who of [buyer, seller]) expect(newest(who)).toContain('付款已满半年')

  // Suspending the seller again neither notifies the buyer of the finished order nor opens a
  // refund for it.
  suspendUser(context, seller.id)
  expect(newest(buyer)).toContain('付款已满半年')
  expect(afterDays(1)).toMatchObject({ statusName: '已完成', isCalledOff: false, canRefundLate: false })
})

test('30 days after the end of an order, the numbers of documents in it are masked', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  const { order } = await startShop(server)
  const { orderId } = (await order(user())).data
  payOrder(context, orderId)
  const refunded = (await order(user())).data.orderId
  payOrder(context, refunded)
  refundByOperator(context, refunded)
  const passport = 'E12345678'
  // Puts a longer number into both orders, wherever 'E1' is stored in people.
  context.db.run("UPDATE orders SET people = replace(people, 'E1', ?)", passport)
  const stored = () => context.db.value<string>('SELECT people FROM orders WHERE id = ?', orderId)!
  const before = stored()
  expect(before).toContain(passport)
  // The order finishes on day 13, and day 42 is just 29 days later, so both runs must leave its
  // text unchanged.
  for (const days of [13, 29]) {
    clock.now += days * DAY_MS
    processDueOrders(context)
    await maskDocumentNumbers(context)
    expect(stored()).toBe(before)
  }
  // Refunded on day 0, this order ended earlier, so its 30 days are over by now.
  expect(context.db.value('SELECT masked FROM orders WHERE id = ?', refunded)).toBe(1)
  clock.now += 2 * DAY_MS
  await maskDocumentNumbers(context)
  // Day 44 is 31 days after the end. Comparing the whole text shows that nothing but the number
  // has changed.
  expect(stored()).toBe(before.replace(passport, maskCardNo(passport)))
})

test('the operator can reach a merchant who has left, until half a year after the end of the last order', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  const { seller, order } = await startShop(server)
  const [first, second] = [user(), user()]
  const paid = [(await order(first)).data.orderId, (await order(second)).data.orderId]
  for (const id of paid) payOrder(context, id)
  const application = { companyName: '一苇会展', creditCode: '91310000MA1FL0000X', licenseImg: 'a.jpg' }
  context.db.insert('applications', {
    ...{ user_id: seller.id, kind: 'qy', status: 2, data: application, created_at: 1 },
  })
  // Must be set before the account is deleted, because the contact below is kept from the data of
  // that time.
  const phone = '13800000009'
  context.db.run('UPDATE users SET phone = ? WHERE id = ?', phone, seller.id)
  expect((await seller.get('/open/auth/paidAhead')).data.unsettledSales).toBe(2)

  await seller.postJson('/open/auth/deleteAccount', { keepContent: false })
  const merchants = () => openOrders(context).map(({ merchant }) => merchant)
  // What is kept of a merchant who has left: id and phone of the account, then company name and
  // code from the application.
  const contact = `已注销用户 (${seller.id}) ${phone} 一苇会展 91310000MA1FL0000X`
  expect(merchants()).toEqual([contact, contact])
  for (const id of paid) applyTransition(context, id, 'refund')
  // The half year counts from the end of the tour and not from the refund on day 0: day 190 is
  // still within it, day 196 isn't.
  clock.now += 190 * DAY_MS // the tour ends in 13 days
  forgetClosedSellers(context)
  expect(describeOrder(context, paid[0])).toContain(`${phone} 一苇会展`)
  clock.now += 6 * DAY_MS
  forgetClosedSellers(context)
  expect(describeOrder(context, paid[0])).not.toContain(phone)
})

test('the list of open orders contains unpaid and paid ones, but no finished ones', async () => {
  const server = await startServer()
  const { context, clock } = server
  const { order } = await startShop(server)
  const buyer = server.user({ nickname: '安娜' })
  // The first order is for two people, hence 2 * 99.9 below.
  const [unpaid, paid, done] = [await order(buyer, 2), await order(buyer), await order(buyer)].map(
    ({ data }) => data.orderId,
  )
  for (const id of [paid, done]) applyTransition(context, id, 'pay')
  applyTransition(context, done, 'finish')

  // toMatchObject compares the length too, so this also shows that the finished order is missing.
  expect(openOrders(context)).toMatchObject([
    { id: paid, status: 'open' },
    { id: unpaid, status: 'unpaid', booker: '林小舟 13800000001', title: '柏林七日', yuan: 2 * 99.9 },
  ])

  // The unpaid order expires here, and the wait for the refund starts right after, which gives '2
  // days' below.
  clock.now += DAY_MS
  processDueOrders(context)
  await actAsBuyer(buyer, paid, 'refund')
  clock.now += 2 * DAY_MS
  expect(openOrders(context)).toMatchObject([
    { id: paid, status: 'refunding', waits: '2 days' },
    { id: unpaid, status: 'expired' },
  ])
  // Eight days after its expiry the unpaid order has left the list, while the unanswered refund
  // request remains.
  clock.now += 6 * DAY_MS
  expect(openOrders(context)).toHaveLength(1)
})

test('a frame queued by a command is sent to the open apps once', async () => {
  const { context, user } = await startServer()
  const frames: unknown[] = []
  // Replaced before the frame is queued, so the frame ends up in this array.
  context.pushFrame = (userId, frame) => frames.push([userId, frame])
  const { id } = user()
  queueFrame(context, id, { type: 'order' })
  // The frame isn't sent at once by queueFrame, so the test polls for up to 5 seconds.
  await expect.poll(() => frames, { timeout: 5000 }).toEqual([[id, { type: 'order' }]])
  // The table is empty, so no later round can send the frame again.
  expect(context.db.value('SELECT count(*) FROM frames')).toBe(0)
})

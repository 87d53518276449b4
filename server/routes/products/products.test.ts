/*
 * Exercises the product lists, details and orders over HTTP against a server started anew in each
 * test. Products and SKUs are inserted straight into the database, so a test can set up states
 * such as departed, hidden or gone without going through the publishing forms. Orders go through
 * the real endpoint, and the tests then check the reply as well as the stored order and the
 * remaining stock. Prices are stored in hundredths of the amount in replies: 9990 is shown as
 * 99.9.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { VERIFICATION } from '#shared/states'
import { addContent, addMark, type NewContent } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { startServer, type TestServer } from '../../testing'

/**
 * Uses the field names of the request; the stored order has cardType and cardNo instead.
 */
const traveler = { name: '林小舟', cardtype: '护照', cardno: 'E1', phone: '13800000001', email: '' }

/**
 * Defaults to a group tour without a start date or SKUs; row overrides any of the defaults.
 */
function addProduct({ context }: TestServer, user_id: number, row: Partial<NewContent> = {}): number {
  return addContent(context, { kind: KIND.groupTour, user_id, title: '柏林七日', ...row })
}

/**
 * Starts with a stock of 5 at 9990 each, the numbers that the sums in the tests below build on.
 */
const addSku = ({ context }: TestServer, content_id: number, row: object = {}): number =>
  context.db.insert('skus', { content_id, name: '上海', item: '双床房', price: 9990, stock: 5, ...row })

/**
 * Builds a valid order body with one traveler per person. Since more is spread last, it can
 * replace any field, which the tests use to make the list of travelers disagree with the number of
 * people.
 */
const orderOf = (productid: number, skuid: number, people = 1, more = {}) => ({
  productid,
  skuid,
  rennum: people,
  yudingname: '林小舟',
  yudingphone: '13800000001',
  chuxingrenList: Array(people).fill(traveler),
  ...more,
})

test('recommended tours and visa services are sorted by sales, with their lowest price', async () => {
  const server = await startServer()
  const seller = server.user()
  // Has the highest sales of all, so it would lead the list if departed tours weren't left out.
  addProduct(server, seller.id, { sold: 99, start_at: server.context.now() - 2 * DAY_MS }) // departed
  const tour = addProduct(server, seller.id)
  const visa = addProduct(server, seller.id, { kind: KIND.visa, sold: 7 })
  addProduct(server, seller.id, { status: 1 })
  // The lowest price wins whatever the order of insertion: 9990 becomes the fee of 99.9. The SKU
  // at price 1 is marked gone and must not count.
  for (const price of [20_000, 9990]) addSku(server, tour, { price })
  addSku(server, tour, { price: 1, gone: 1 })

  const { data } = await server.guest.get('/open/durad/pro/recommend')
  expect(data.list).toMatchObject([
    { id: visa, typeid: 2, yishou: 7 },
    { id: tour, typeid: 1, fee: 99.9 },
  ])
  expect(data.pageInfo.hasMore).toBe(false)
  expect((await server.guest.get('/open/durad/pro/visa')).data.list).toMatchObject([{ id: visa }])
  expect((await server.guest.get('/open/durad/pro/group')).data.list).toMatchObject([{ id: tour }])
})

test('a tour shows its participants, its waiting list and the verified name of its merchant', async () => {
  const server = await startServer()
  // The company given here is the seller's own claim; the detail has to show the name from the
  // verified application instead.
  const [seller, me] = [server.user({ nickname: '海棠', company: '自称的公司' }), server.user()]
  server.context.db.insert('applications', {
    user_id: seller.id,
    kind: 'qy',
    status: VERIFICATION.verified,
    data: { companyName: '海棠商旅' },
    created_at: 1,
  })
  // There are 2 regular places and 2 on the waiting list. The order for 3 people fills both
  // regular places and puts 1 person on the waiting list.
  const data = { maxnum: 2, addnum: 2, feein: '机票', feenotin: '签证费' }
  const id = addProduct(server, seller.id, { data })
  const sku = addSku(server, id)
  await me.postJson('/open/durad/pro/order/create', orderOf(id, sku, 3))

  expect((await server.guest.get(`/open/durad/pro/detail/${id}`)).data).toMatchObject({
    groupRegistered: 2,
    groupTotal: 2,
    groupWaitlist: 1,
    groupWaitlistTotal: 2,
    costIncludes: [{ label: '', content: '机票' }],
    costExcludes: '签证费',
    merchant: { userid: seller.id, nickname: '海棠', company: '海棠商旅', renzhengQy: 2 },
  })
  // Of 2 + 2 places 3 are taken, so 1 is left. The SKU itself still has 5 - 3 = 2 in stock, which
  // shows that the places limit the order here, not the stock.
  const refused = await me.postJson('/open/durad/pro/order/create', orderOf(id, sku, 2))
  expect(refused.msg).toBe('该规格仅剩1份，请减少数量')
})

test('a product that is not on sale is visible only to its publisher', async () => {
  const server = await startServer()
  const seller = server.user()
  const id = addProduct(server, seller.id, { status: 3, remark: '缺少行程' })
  const loadDetail = async (who = server.guest) => (await who.get(`/open/durad/pro/detail/${id}`)).data

  // toEqual rather than toMatchObject, so that any further field shown to a guest, such as the
  // remark, fails the test.
  expect(await loadDetail()).toEqual({ id, typeid: 1, statusid: 3, addcode: seller.id })
  expect(await loadDetail(seller)).toMatchObject({ name: '柏林七日', statusremark: '缺少行程' })
  expect((await server.guest.get('/open/group/publicDetail', { id })).code).toBe(404)
})

test('a tour is hidden from blocked users, and 99 people can be booked until the day it leaves', async () => {
  const server = await startServer()
  const [seller, blocked, me] = [server.user(), server.user(), server.user()]
  // The start lies half a day back and the tour can still be booked, whereas the tours that count
  // as departed in other tests started two days ago.
  const id = addProduct(server, seller.id, { start_at: server.context.now() - DAY_MS / 2 }) // midnight
  addMark(server.context, seller.id, 'block', blocked.id)
  expect((await blocked.get(`/open/durad/pro/detail/${id}`)).code).toBe(460)
  // A stock of 300 keeps the stock from being the limit, so this tests the largest number of
  // people an order may have.
  const order = orderOf(id, addSku(server, id, { stock: 300 }), 99)
  expect((await me.postJson('/open/durad/pro/order/create', order)).code).toBe(0)
})

test('an order uses the price on the server, and a repeated request creates no second one', async () => {
  const server = await startServer()
  const [seller, me] = [server.user(), server.user()]
  const id = addProduct(server, seller.id)
  const sku = addSku(server, id)
  // The sent skufee and productname are false on purpose and must have no effect; the clientId
  // marks the second request as a repeat of the first.
  const order = orderOf(id, sku, 3, { skufee: 1, productname: '假的', clientId: 'a' })

  const first = await me.postJson('/open/durad/pro/order/create', order)
  // 3 people at 9990 make 29970, shown as 299.7.
  expect(first.data.orderfee).toBe(299.7)
  expect((await me.postJson('/open/durad/pro/order/create', order)).data).toEqual(first.data)

  const orders = server.context.db.all<{ people: string }>('SELECT * FROM orders')
  expect(orders).toMatchObject([
    { title: '柏林七日', sku_name: '上海 · 双床房', unit: 9990, total: 29_970, status: 'unpaid', qty: 3 },
  ])
  expect(JSON.parse(orders[0].people)[2]).toMatchObject({ name: '林小舟', cardType: '护照', cardNo: 'E1' })
  // The stock fell from 5 to 2, so the repeated request took no further places.
  expect(server.context.db.value('SELECT stock FROM skus')).toBe(2)
  expect((await seller.get('/open/message/unread')).data.system).toBe(1)
})

test('the app can ask whether an order has arrived, until it is cancelled', async () => {
  const server = await startServer()
  const [seller, me] = [server.user(), server.user()]
  const id = addProduct(server, seller.id)
  const order = orderOf(id, addSku(server, id), 1, { clientId: 'a' })
  const hasArrived = async (who = me) =>
    (await who.get('/open/durad/pro/order/create', { clientId: 'a' })).data

  expect(await hasArrived()).toBe(false)
  const { data } = await me.postJson('/open/durad/pro/order/create', order)
  // The seller asks with the same clientId and gets false, because the answer covers only the
  // orders of the user who asks.
  expect([await hasArrived(), await hasArrived(seller)]).toEqual([true, false])
  // The reply to the order serves as the body of the cancellation.
  await me.post('/open/mine/order/cancel', data)
  expect(await hasArrived()).toBe(false)
})

test('an order is refused if the price or the dates have changed since they were shown', async () => {
  const server = await startServer()
  const [seller, me] = [server.user(), server.user()]
  const id = addProduct(server, seller.id, { data: { groupchuxingtime: '2026-09-03至2026-09-09' } })
  const sku = addSku(server, id)
  // The clientId is the same in every attempt, so the last one also proves that a refused order
  // doesn't block a corrected one.
  const order = async (orderfee: number, chuxingtime = '2026-09-03至2026-09-09') =>
    me.postJson('/open/durad/pro/order/create', orderOf(id, sku, 3, { orderfee, chuxingtime, clientId: 'a' }))

  // The buyer was shown 3 × 99.9 = 299.7, but the total is now 3 × 120.5 = 361.5.
  server.context.db.run('UPDATE skus SET price = 12050')
  expect(await order(299.7)).toMatchObject({ code: 409, msg: '价格已变为¥361.5，请确认后重新提交' })
  const late = await order(361.5, '2026-05-01至2026-05-07')
  expect(late.msg).toBe('时间已改为2026-09-03至2026-09-09，请确认后重新提交')
  // Neither refusal may have taken anything from the stock.
  expect(server.context.db.value('SELECT stock FROM skus')).toBe(5)
  expect((await order(361.5)).data.orderfee).toBe(361.5)
})

test('two buyers cannot both order the last place', async () => {
  const server = await startServer()
  const [seller, one, other] = [server.user(), server.user(), server.user()]
  const id = addProduct(server, seller.id)
  const sku = addSku(server, id, { stock: 1 })

  const replies = await Promise.all(
    [one, other].map((buyer) => buyer.postJson('/open/durad/pro/order/create', orderOf(id, sku))),
  )
  // Sorted because either buyer may win; the empty message belongs to the order that succeeded.
  expect(replies.map(({ msg }) => msg).sort()).toEqual(['', '该规格已售罄，请选择其他规格'])
  expect(server.context.db.value('SELECT count(*) FROM orders')).toBe(1)
  // A SKU that is sold out stays in the list with a stock of 0, unlike one that is gone.
  expect((await one.get(`/open/durad/pro/sku/list/${id}`)).data).toMatchObject([{ id: sku, stock: 0 }])
})

test('invalid orders are refused with the reason', async () => {
  const server = await startServer()
  const [seller, me] = [server.user(), server.user()]
  const id = addProduct(server, seller.id)
  const sku = addSku(server, id)
  const departed = addProduct(server, seller.id, { start_at: server.context.now() - 2 * DAY_MS })
  const hidden = addProduct(server, seller.id, { status: 4 })
  const post = addContent(server.context, { kind: KIND.picturePost, user_id: seller.id })
  const refusal = async (...order: Parameters<typeof orderOf>) =>
    (await me.postJson('/open/durad/pro/order/create', orderOf(...order))).msg

  // This SKU exists but belongs to another product, so it is refused like one that is gone.
  expect(await refusal(id, addSku(server, departed))).toBe('所选规格已变更，请返回重新选择')
  expect(await refusal(id, addSku(server, id, { gone: 1 }))).toBe('所选规格已变更，请返回重新选择')
  expect((await me.get(`/open/durad/pro/sku/list/${id}`)).data).toMatchObject([{ id: sku }])
  // The tour gets a SKU of its own, so that the departure is the reason for the refusal and not a
  // SKU that doesn't match.
  expect(await refusal(departed, addSku(server, departed))).toBe('该展团已出发，无法预订')
  expect(await refusal(hidden, addSku(server, hidden))).toBe('商品已下架或已删除')
  expect(await refusal(post, sku)).toBe('商品不存在或已删除')
  expect(await refusal(id, sku, 0)).toBe('单次可预订1至99人')
  expect(await refusal(id, sku, 2, { chuxingrenList: [traveler] })).toBe('出行人信息与人数不符')
  // A null entry must lead to a message about the missing name, not to a server error.
  expect(await refusal(id, sku, 1, { chuxingrenList: [null] })).toBe('请填写出行人1姓名')
  expect(await refusal(id, sku, 1, { yudingphone: '138000000012' })).toBe('请填写正确的预定人手机号')
  // A guest is turned away by the HTTP status, so this checks status instead of msg.
  expect((await server.guest.postJson('/open/durad/pro/order/create', orderOf(id, sku))).status).toBe(401)
  // None of the refusals above may leave an order behind or change the stock.
  expect(server.context.db.value('SELECT count(*) FROM orders')).toBe(0)
  expect(server.context.db.value('SELECT stock FROM skus WHERE id = ?', sku)).toBe(5)
})

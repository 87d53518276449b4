/*
 * Tests how a business account manages its products, exhibitions and activities, and what its
 * dashboard adds up. A shared setup creates the shop with helpers that insert listings in a given
 * state and call the product routes. Most tests then try actions in allowed and forbidden states,
 * or as another user, and check the reply code and the resulting lists. The numeric states are
 * those stored with the content, and their meaning depends on the kind of listing.
 */
import { expect, test } from 'vitest'
import { addContent, addMark } from '../../db/seed/insert'
import { KIND, type Kind } from '../../services/content/kinds'
import { approveProduct } from '../../services/products/publishing'
import { startServer } from '../../testing'

async function startWithShop() {
  const server = await startServer()
  const { context } = server
  const me = server.user({ nickname: '衡木会展' })
  const add = (kind: Kind, status: number, more: object = {}) =>
    addContent(context, { kind, status, user_id: me.id, title: '柏林七日', ...more })
  // Unlike plain add, this gives the tour a row in skus. Without one, submitting would fail as
  // incomplete.
  const addTour = (status: number) => {
    const id = add(KIND.groupTour, status)
    context.db.insert('skus', { content_id: id, price: 99_900, stock: 5, name: '上海' })
    return id
  }
  const runAction = (action: string, productId: number, type = 'shangpin') =>
    me.post(`/open/qiyehao/products/${action}`, { productId, type })
  // Requests one tab of the shop's listings. Tests leave typeId at 0 to get all kinds of product
  // together.
  const listed = async (status: string, type = 'shangpin', typeId = 0) =>
    (await me.get('/open/qiyehao/products', { status, type, typeId })).data.list
  return { ...server, me, add, addTour, runAction, listed }
}

const idsOf = (rows: { id: number }[]) => rows.map(({ id }) => id)

test('listings are grouped into drafts, published and offline ones', async () => {
  const { add, listed, user, context } = await startWithShop()
  // One tour per state, so the index in this array is also the tour's status.
  const tours = [0, 1, 2, 3, 4, 5].map((status) => add(KIND.groupTour, status))
  const visa = add(KIND.visa, 2, { price: 30_000 })
  const [draft, shown, offline] = [0, 5, 6].map((status) => add(KIND.exhibition, status))
  // Another user's tour, which must not turn up in any of the lists below.
  addContent(context, { kind: KIND.groupTour, user_id: user().id })
  addMark(context, user().id, 'view', tours[2])

  // Tours with status 0, 1 and 3 are grouped as drafts, 2 as published, 4 and 5 as offline. For
  // exhibitions the same tabs stand for 0, 5 and 6.
  expect(idsOf(await listed('draft'))).toEqual([tours[3], tours[1], tours[0]])
  expect(idsOf(await listed('published'))).toEqual([visa, tours[2]])
  expect(idsOf(await listed('offline'))).toEqual([tours[5], tours[4]])
  // typeId 1 narrows the tab to tours and 2 to visas. The one view added above appears as lick.
  expect(await listed('published', 'shangpin', 1)).toMatchObject([{ id: tours[2], typeId: 1, lick: 1 }])
  expect(idsOf(await listed('published', 'shangpin', 2))).toEqual([visa])
  for (const [tab, id] of Object.entries({ draft, published: shown, offline }))
    expect(idsOf(await listed(tab, 'zhan'))).toEqual([id])
})

test('a customer of several products is one visitor, also without a history, and the seller is none', async () => {
  const { me, addTour, add, user } = await startWithShop()
  const products = [addTour(2), addTour(2), add(KIND.visa, 2)]
  const [customer, other] = [user(), user()]
  const visitors = async () => (await me.get('/open/qiyehao/dashboard')).data.stats.visitors
  // The customer opens all three products and counts once; the seller's own views do not count.
  for (const lordid of products)
    for (const who of [me, customer]) await who.post('/open/interaction/view/add', { lordid })
  expect(await visitors()).toBe(1)
  await other.post('/open/interaction/view/add', { lordid: products[0] })
  // Clearing the history leaves the customer counted, so there are now two visitors. Deleting an
  // account, as below, does take its visitor away.
  await customer.postJson('/open/mine/browse/batch-delete', products)
  expect(await visitors()).toBe(2)
  await other.postJson('/open/auth/deleteAccount', {})
  expect(await visitors()).toBe(1)
})

test('a product allows only the actions of its state', async () => {
  const { addTour, runAction, me, context } = await startWithShop()
  const id = addTour(0)
  // Each step gives the action, the expected code and, where the state should change, the new
  // status. Withdrawing returns a product to where it was submitted from: 1 goes back to 0, and 5
  // back to 4.
  const steps = [
    ['withdraw', 409],
    ['offline', 409],
    ['online', 460],
    ['submit', 0, 1],
    ['submit', 409],
    ['withdraw', 0, 0],
    ['submit', 0, 1],
    ['approve'],
    ['submit', 409],
    ['withdraw', 409],
    ['offline', 0, 4],
    ['submit', 0, 5],
    ['withdraw', 0, 4],
  ] as const
  for (const [step, code, statusId] of steps) {
    if (step === 'approve') approveProduct(context, id)
    else expect([step, (await runAction(step, id)).code]).toEqual([step, code])
    // Compared with undefined because 0 is a real status here.
    if (statusId !== undefined)
      expect((await me.get('/open/group/detail', { id })).data.statusid).toBe(statusId)
  }
})

test('incomplete products and those of other users cannot be submitted for review', async () => {
  const { add, addTour, runAction, user } = await startWithShop()
  // The visa has a title but no row in skus, so it fails on the missing specification.
  expect((await runAction('submit', add(KIND.visa, 0))).msg).toBe('请填写标题和至少一个完整规格')
  const reply = await user().post('/open/qiyehao/products/submit', { productId: addTour(0) })
  expect(reply.code).toBe(404)
})

test('an exhibition can only be put online if it is complete, offline and owned by the user', async () => {
  const { add, runAction, user } = await startWithShop()
  const id = add(KIND.exhibition, 6)
  // Status 6 is offline, so the state allows the action and the request fails only because the
  // exhibition is incomplete. The one with status 5 below is already online and gets 409.
  expect((await runAction('online', id, 'zhan')).code).toBe(400)
  const reply = await user().post('/open/qiyehao/products/online', { productId: id, type: 'zhan' })
  expect(reply.code).toBe(404)
  expect((await runAction('online', add(KIND.exhibition, 5), 'zhan')).code).toBe(409)
})

test('a draft of an activity cannot be taken offline, and own activities are listed by state', async () => {
  const { add, me } = await startWithShop()
  const [draft, shown] = [add(KIND.activity, 0), add(KIND.activity, 1, { data: { maxPeople: 30 } })]
  expect((await me.post('/open/api/activity/offline', { id: draft })).code).toBe(409)
  const mine = async (statusId: number) => (await me.get('/open/api/activity/mine', { statusId })).data.list
  expect(await mine(1)).toMatchObject([{ id: shown, signupCount: 0, maxPeople: 30 }])
  await me.post('/open/api/activity/offline', { id: shown })
  // Taking the activity offline moves it from list 1 to list 2, and the refused attempt leaves the
  // draft in list 0.
  expect([idsOf(await mine(0)), idsOf(await mine(1)), idsOf(await mine(2))]).toEqual([[draft], [], [shown]])
})

test('the dashboard sums up paid orders, and shows the verified company name', async () => {
  const { addTour, me, user, context } = await startWithShop()
  const content_id = addTour(2)
  const buyer_id = user().id
  const product = ['unpaid', 'open', 'done', 'refunding', 'refunded', 'cancelled']
  const orders = [
    ...product.map((status) => ({ kind: 'product', status })),
    { kind: 'ticket', status: 'open' },
  ]
  // The orders differ only in kind and status, which also form their unique numbers. Three of the
  // seven count: 3 × 19,990 = 59,970 in hundredths, shown as 599.7.
  for (const { kind, status } of orders)
    context.db.insert('orders', {
      ...{
        no: kind + status,
        kind,
        buyer_id,
        seller_id: me.id,
        content_id,
        qty: 1,
        total: 19_990,
        status,
      },
      created_at: context.now(),
    })
  const loadDashboard = async () => (await me.get('/open/qiyehao/dashboard')).data
  expect(await loadDashboard()).toMatchObject({
    shop: { shopName: '衡木会展' },
    stats: { payAmount: 599.7, payOrders: 3, totalProducts: 1, onlineProducts: 1 },
  })
  // With this application in place, its company name replaces the nickname that was shown as the
  // shop name before.
  const application = {
    user_id: me.id,
    kind: 'qy',
    status: 2,
    data: { companyName: '一苇工作室' },
    created_at: 1,
  }
  context.db.insert('applications', application)
  expect((await loadDashboard()).shop.shopName).toBe('一苇工作室')
})

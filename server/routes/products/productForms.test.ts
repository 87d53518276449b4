/*
 * Runs products through their life on a test server: saved by the seller over HTTP, approved or
 * rejected by direct service calls, then taken offline, edited and submitted again. The tests
 * follow the status number: 0 is a draft, 1 waits for review, 2 is on sale, 3 is rejected, 4 is
 * offline and 5 waits again after an earlier approval. They also cover repeated requests, stock
 * that changes while a form is open, and package rows that keep their identity across edits.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { addFile } from '../../db/seed/insert'
import { approveProduct, rejectProduct, waitingProducts } from '../../services/products/publishing'
import { startServer } from '../../testing'

/**
 * Base form that the tests spread and override. With statusid 0 it saves a draft, with 1 it
 * submits. The second package row is entirely blank and is dropped on saving, so only the first
 * one comes back in the details.
 */
const tour = {
  name: '柏林七日',
  groupchuxingtime: '2026-09-03至2026-09-09',
  maxnum: 20,
  addnum: 4,
  statusid: 0,
  specs: JSON.stringify([
    { departure: '上海', roomType: '双床房', price: 9990, quantity: 10 },
    { departure: '', roomType: '', price: 0, quantity: 0 },
  ]),
}

test('a tour is drafted, reviewed, listed, taken offline and submitted again', async () => {
  const server = await startServer()
  const { context } = server
  const [me, other] = [server.user(), server.user()]
  const imgs = addFile(context, me.id, 'berlin.jpg', Buffer.from(''))
  const info = `<p>七天</p><img src="${imgs}">`
  const save = async (more: object) => me.post('/open/group/save', { ...tour, imgs, info, ...more })
  // These two submissions carry no id, so each would create a new product if it were accepted.
  for (const missing of [{ name: '' }, { specs: '[]' }])
    expect((await save({ statusid: 1, ...missing })).code).toBe(400)
  const { data: draft } = await save({ clientId: 'tap' })
  // The same clientId without an id returns the first draft instead of creating a second one.
  expect((await save({ clientId: 'tap' })).data).toEqual(draft)
  const { id } = draft
  const listed = async () => (await other.get('/open/durad/pro/group')).data.list
  const latestNotice = async () => (await me.get('/open/message/system')).data[0]

  expect((await save({ id, statusid: 1 })).data).toEqual({ id, statusid: 1 })
  // Without an override the form has statusid 0, and a product waiting for review cannot be turned
  // back into a draft by saving it.
  expect((await save({ id })).code).toBe(409)
  rejectProduct(context, id, '请补充行程')
  expect(await latestNotice()).toMatchObject({
    content: '《柏林七日》未通过审核：请补充行程',
    link: `/pages/post/post_group?id=${id}`,
  })
  expect((await me.get('/open/group/detail', { id })).data).toMatchObject({
    ...{ statusid: 3, statusremark: '请补充行程', name: '柏林七日', maxnum: 20 },
    specs: [{ departure: '上海', roomType: '双床房', price: 9990, quantity: 10 }],
  })
  // The text was sent with the bare file name as the image source and comes back with a full
  // address.
  expect((await me.get('/open/group/detail', { id })).data.info).toMatch(
    /<img src="http[^"]*\/files\/\w+\.jpg">/,
  )
  // Until it is on sale, the product is hidden from other users as if it did not exist.
  expect((await other.get('/open/group/detail', { id })).code).toBe(404)

  await save({ id, statusid: 1 })
  expect(await listed()).toEqual([])
  // The reviewer's view reduces the HTML to plain text and puts the given base address before the
  // picture names.
  expect(waitingProducts(context, 'https://fair.cn')).toMatchObject([
    {
      ...{ id, title: '柏林七日', text: '七天', pictures: [`https://fair.cn/files/${imgs}`] },
      choices: [{ name: '上海', item: '双床房', yuan: 9990, stock: 10 }],
    },
  ])
  approveProduct(context, id)
  expect(waitingProducts(context, '')).toEqual([])
  expect((await latestNotice()).content).toBe('《柏林七日》已通过审核，现已上架')
  expect(await listed()).toMatchObject([{ id, fee: 9990 }])
  expect((await save({ id })).msg).toBe('商品已上架，请先下架后再修改')

  // Another seller gets 404 and the product stays on sale, so the owner's call on the next line
  // still has something to take offline.
  expect((await other.post('/open/qiyehao/products/offline', { productId: id })).code).toBe(404)
  await me.post('/open/qiyehao/products/offline', { productId: id })
  expect(await listed()).toEqual([])
  // A product that was approved before goes to 5 rather than 1. Withdrawing it then leads to 4,
  // offline, and not back to a draft.
  expect((await save({ id, statusid: 1 })).data.statusid).toBe(5)
  await me.post('/open/qiyehao/products/withdraw', { productId: id })
  expect((await me.get('/open/group/detail', { id })).data.statusid).toBe(4)
})

test('a tour whose dates are past is neither submitted nor approved', async () => {
  const { context, clock, user } = await startServer()
  const me = user()
  const save = async (groupchuxingtime: string) =>
    me.post('/open/group/save', { ...tour, groupchuxingtime, statusid: 1 })
  expect((await save('2026-03-01至2026-03-07')).msg).toBe('出行日期已过，请重新选择')
  const { id } = (await save('2026-03-20至2026-03-22')).data
  // Moves the test clock past the end of the trip while the product waits, so dates that were
  // valid on submission have to be checked again on approval. Rejecting must still work, or the
  // product could not leave the queue.
  clock.now += 20 * DAY_MS
  expect(() => approveProduct(context, id)).toThrow('出行日期已过')
  rejectProduct(context, id, '日期已过')
})

test('places that buyers return while the form is open are added to the stock of the form', async () => {
  const { context, clock, user } = await startServer()
  const [me, buyer] = [user(), user()]
  const { id } = (await me.post('/open/group/save', { ...tour, statusid: 1 })).data
  approveProduct(context, id)
  const skuid = context.db.value('SELECT id FROM skus')
  const traveler = { name: '林', cardtype: '护照', cardno: 'E1', phone: '13800000001' }
  const form = { productid: id, skuid, rennum: 2, chuxingrenList: [traveler, traveler] }
  const { orderId } = (
    await buyer.postJson('/open/durad/pro/order/create', {
      ...{ ...form, yudingname: '林', yudingphone: '13800000001' },
    })
  ).data
  // Saving is refused while the product is on sale, so it goes offline before the form is loaded.
  await me.post('/open/qiyehao/products/offline', { productId: id })
  const load = async () => (await me.get('/open/group/detail', { id })).data
  // stockAt comes with the form and is sent back on saving; it tells which stock changes the
  // seller had not seen. The order for two travelers has already brought the stock from 10 to 8.
  const { stockAt, specs } = await load()
  expect(specs[0].quantity).toBe(8)

  // Puts the cancellation at a later time than stockAt, so its two places count as returned after
  // the form was loaded.
  clock.now += 1000
  await buyer.post('/open/mine/order/cancel', { orderId })
  const save = async (quantity: number) => {
    const changed = JSON.stringify([{ departure: '上海', roomType: '双床房', price: 9990, quantity }])
    await me.post('/open/group/save', { ...tour, id, stockAt, specs: changed })
    return (await load()).specs[0].quantity
  }
  // The saves run one after another with the same stockAt. 8 plus the 2 returned places gives 10,
  // and 9 plus 2 gives 11. Repeating the 9 gives 11 again, so the returned places are not added
  // twice.
  expect([await save(8), await save(9), await save(9)]).toEqual([10, 11, 11])
})

test('submitting a tour again after a lost reply stores the latest text and requests one review', async () => {
  const { context, user } = await startServer()
  const me = user()
  const { data: draft } = await me.post('/open/group/save', { ...tour, clientId: 'a' })
  // The submission has a clientId other than the draft's, and its repeats share it. A repeat with
  // a changed name must still store that name, not just return the earlier reply.
  const again = { ...tour, id: draft.id, statusid: 1, clientId: 'b' }
  const save = (more: object) => me.post('/open/group/save', { ...again, ...more })
  const stored = () => context.db.all('SELECT title, status FROM content')

  expect((await save({})).data).toEqual({ id: draft.id, statusid: 1 })
  expect((await save({ name: '柏林八日' })).data).toEqual({ id: draft.id, statusid: 1 })
  expect(stored()).toEqual([{ title: '柏林八日', status: 1 }])

  approveProduct(context, draft.id)
  // After approval, a repeat that matches the stored text succeeds without changing anything,
  // while one with a new name is refused like any edit of a product on sale.
  expect((await save({ name: '柏林八日' })).code).toBe(0)
  expect((await save({ name: '柏林九日' })).msg).toBe('商品已上架，请先下架后再修改')
  expect(stored()).toEqual([{ title: '柏林八日', status: 2 }])
})

test('submitting a new tour again after its approval returns the approved one', async () => {
  const { context, user } = await startServer()
  const me = user()
  const save = (imgs: string) => me.post('/open/group/save', { ...tour, imgs, statusid: 1, clientId: 'a' })
  const { id } = (await save('')).data
  approveProduct(context, id)
  // The pictures differ from the first request, as when a retry uploads them again. The clientId
  // alone identifies the product here, and the reply carries its present status 2.
  expect((await save('uploaded anew')).data).toEqual({ id, statusid: 2 })
})

// The missing value takes three forms: a zero price, an absent quantity and an empty string as
// price.
test.each([
  { path: 'group', without: 'price', spec: { departure: '北京', roomType: '单人房', price: 0, quantity: 5 } },
  { path: 'group', without: 'quantity', spec: { departure: '北京', roomType: '单人房', price: 9990 } },
  { path: 'visa', without: 'price', spec: { packageType: '加急', price: '', quantity: 5 } },
])('a $path with a package without a $without can only be saved as a draft', async ({ path, spec }) => {
  const { context, user } = await startServer()
  const me = user()
  // Has both a departure and a packageType, so the same valid row serves tours and visas. The
  // refusal therefore comes from the second row alone.
  const complete = { departure: '上海', packageType: '标准', price: 300, quantity: 10 }
  const form = { ...tour, specs: JSON.stringify([complete, spec]) }
  const save = (more: object) => me.post(`/open/${path}/save`, { ...form, ...more })
  const refusal = { code: 400, msg: '每个规格都需要大于0的价格和数量' }
  expect(await save({ statusid: 1 })).toMatchObject(refusal)
  // A refused submission leaves no draft behind.
  expect(context.db.value('SELECT count(*) FROM content')).toBe(0)

  const { id } = (await save({})).data
  const submit = () => me.post('/open/qiyehao/products/submit', { productId: id })
  expect(await submit()).toMatchObject(refusal)
  // Sets the waiting status directly, since submitting is refused. Approval has to check the
  // packages itself, and rejection has to work without that check.
  context.db.run('UPDATE content SET status = 1') // as accepted by an earlier version
  expect(() => approveProduct(context, id)).toThrow(refusal.msg)
  rejectProduct(context, id, '请补充价格')
  expect(context.db.value('SELECT status FROM content')).toBe(3)
})

test('a sold-out product can be edited and put on sale again', async () => {
  const { context, user } = await startServer()
  const me = user()
  const { id } = (await me.post('/open/group/save', { ...tour, statusid: 1 })).data
  approveProduct(context, id)
  context.db.run('UPDATE skus SET stock = 0')
  await me.post('/open/group/offline', { id })
  // Zero stock does not block this submission, unlike the zero quantity of a package that was
  // never on sale.
  expect((await me.post('/open/qiyehao/products/submit', { productId: id })).data).toEqual({ statusId: 5 })
  approveProduct(context, id)

  await me.post('/open/group/offline', { id })
  const { specs, wasOnSale } = (await me.get('/open/group/detail', { id })).data
  expect({ specs, wasOnSale }).toMatchObject({ specs: [{ quantity: 0 }], wasOnSale: true })
  const save = (rows: object[]) =>
    me.post('/open/group/save', { ...tour, id, name: '柏林八日', statusid: 1, specs: JSON.stringify(rows) })
  // The copied row with another room type is a new package, so its quantity of 0 is refused. The
  // unchanged sold-out row alone is accepted with the same 0.
  expect((await save([...specs, { ...specs[0], roomType: '单人房' }])).code).toBe(400)
  expect((await save(specs)).data).toEqual({ id, statusid: 5 })
})

// The second case has no start date at all and gets the same refusal as an end before the start.
test.each(['2026-09-09至2026-09-03', '至2026-03-01'])(
  'a tour that ends before it starts is refused, since its orders would be done at once (%s)',
  async (groupchuxingtime) => {
    const { context, user } = await startServer()
    const reply = await user().post('/open/group/save', { ...tour, statusid: 1, groupchuxingtime })
    expect(reply).toMatchObject({ code: 400, msg: '结束日期不能早于开始日期' })
    expect(context.db.value('SELECT count(*) FROM content')).toBe(0)
  },
)

test('an unchanged package keeps its id for existing orders, a removed one is no longer offered', async () => {
  const server = await startServer()
  const me = server.user()
  const rows = (...names: string[]) =>
    JSON.stringify(names.map((packageType) => ({ packageType, price: 300, quantity: 5 })))
  const visa = {
    name: '德国签证',
    info: '',
    imgs: '',
    files: JSON.stringify([{ filename: '护照', filenum: 1 }]),
  }
  const { data } = await me.post('/open/visa/save', { ...visa, statusid: 0, specs: rows('标准', '加急') })
  const skus = () => server.context.db.all('SELECT id, name, gone FROM skus ORDER BY id')
  const [standard, express] = skus() as { id: number }[]
  // Leaves out the first package, keeps the second although it moves to the front, and adds a
  // third. Rows are matched by name here, not by position; the dropped one stays in the table with
  // gone set to 1.
  await me.post('/open/visa/save', { ...visa, id: data.id, statusid: 0, specs: rows('加急', '陪同') })
  expect(skus()).toEqual([
    { id: standard!.id, name: '标准', gone: 1 },
    { id: express!.id, name: '加急', gone: 0 },
    { id: expect.any(Number), name: '陪同', gone: 0 },
  ])
  await me.post('/open/visa/save', { ...visa, id: data.id, statusid: 0, specs: rows('特快', '陪同') })
  const shown = (await me.get('/open/visa/detail', { id: data.id })).data.specs
  expect(shown).toMatchObject([{ packageType: '特快' }, { packageType: '陪同' }]) // renamed in its old position
  // One package more than the limit of 50 named in the message.
  const many = rows(...Array.from({ length: 51 }, (_, n) => `${n}`))
  expect((await me.post('/open/visa/save', { ...visa, id: data.id, specs: many })).msg).toContain('50')
  // The refused save has left the file list as it was. The feidemo field was never sent and reads
  // back as an empty string.
  expect((await me.get('/open/visa/detail', { id: data.id })).data.files).toMatchObject([
    { filename: '护照', filenum: 1, feidemo: '' },
  ])
})

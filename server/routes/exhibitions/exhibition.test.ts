/*
 * Tests an exhibition's detail page, "visited" marks, recommendations, and ticket and booth
 * bookings through HTTP requests to a test server. Each test starts its own server, inserts
 * exhibitions directly into the database and then acts as organiser, visitor, stranger or guest.
 * Bookings are checked both by their replies and by the rows left in `orders`, since a refusal
 * must store nothing.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { addComment, addContent, addMark, type NewContent } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { startServer, type TestServer } from '../../testing'

/**
 * A complete, valid visitor with the field names that the form posts. Tests spread it and change
 * one field to get a specific refusal.
 */
const visitor = {
  comname: '一苇工作室',
  lxrname: '林小舟',
  lxrphone: '13800000001',
  email: '',
  cardtype: '护照',
  cardno: 'E1',
}

/**
 * Inserts an exhibition that ends two days from now. `row` is spread last, so a test can override
 * any default, including the end.
 */
function addExhibition({ context }: TestServer, userId: number, row: Partial<NewContent> = {}): number {
  const end_at = context.now() + 2 * DAY_MS
  return addContent(context, { kind: KIND.exhibition, user_id: userId, title: '茶展', end_at, ...row })
}

test("an exhibition's detail contains its data, first reviews and the viewer's own marks", async () => {
  const server = await startServer()
  const { context, user } = server
  const [organiser, me, other] = [user({ nickname: '主办' }), user(), user()]
  const china = context.db.insert('dics', { type: 3, name: '中国' })
  // A price that is a number gets its unit in the reply, while text such as "面议" stays as it is.
  // `area1` is left out here and must come back as an empty string.
  const id = addExhibition(server, organiser.id, {
    place: '东岸会展中心',
    city: '上海市',
    data: { title2: 'Tea', shows: { area2: china, goodprice: '1280', badprice: '面议', feemenpiao: '50' } },
  })
  // Three reviews average (5 + 4 + 3) / 3 = 4. The detail counts all three but contains only two
  // of them.
  for (const score of [5, 4, 3])
    addComment(context, { kind: 'review', content_id: id, user_id: other.id, score })
  // The viewer and one other user mark "go", which makes `goend` 2. No "collect" mark is added, so
  // `isCollect` must stay false.
  for (const kind of ['go', 'like'] as const) addMark(context, me.id, kind, id)
  addMark(context, other.id, 'go', id)
  addMark(context, me.id, 'follow', organiser.id)

  const { data } = await me.get('/open/exhibition/detail', { id })
  expect(data).toMatchObject({
    title: '茶展',
    title2: 'Tea',
    isLike: true,
    isCollect: false,
    isGoend: true,
    goend: 2,
    isFollow: true,
    reviewCount: 3,
    avgScore: 4,
    show: {
      area1: '',
      area2: '中国',
      city: '上海市',
      showname: '东岸会展中心',
      goodprice: '1280元/㎡',
      badprice: '面议',
    },
  })
  expect(data.reviews).toHaveLength(2)
})

test('marking an exhibition as visited counts once, also when it is repeated', async () => {
  const server = await startServer()
  const [organiser, me] = [server.user(), server.user()]
  const lordid = addExhibition(server, organiser.id)
  const mark = async (state: 0 | 1) => (await me.post('/open/interaction/go', { lordid, state })).data?.goend
  // The state is set rather than toggled: a second 1 leaves the count at 1, and a second 0 does
  // not take it below 0.
  expect([await mark(1), await mark(1), await mark(0), await mark(0)]).toEqual([1, 1, 0, 0])
})

test('users without access to an exhibition only learn the reason', async () => {
  const server = await startServer()
  const [organiser, stranger] = [server.user(), server.user()]
  const secret = addExhibition(server, organiser.id, { power: 2 })
  const offline = addExhibition(server, organiser.id, { status: 6 })
  const post = addContent(server.context, { kind: KIND.picturePost, user_id: organiser.id })
  // Sends `preview` with every request to show that it opens nothing: the stranger is still
  // refused the offline exhibition, which its organiser can see.
  const loadDetail = (id: number, who = stranger) => who.get('/open/exhibition/detail', { id, preview: 1 })

  const { data } = await loadDetail(secret)
  // For an exhibition with `power` 2, the stranger gets that value and the organiser's id, but
  // none of the content.
  expect(data).toMatchObject({ datapower: 2, addcode: organiser.id })
  expect(data).not.toHaveProperty('title')
  expect((await loadDetail(offline)).code).toBe(460)
  expect((await loadDetail(offline, organiser)).data).toMatchObject({ title: '茶展', statusid: 6 })
  expect((await loadDetail(post)).code).toBe(404)
})

test('recommended exhibitions are not over, and those of the same industry come first', async () => {
  const server = await startServer()
  const organiser = server.user()
  const [tea, toys] = ['茶', '玩具'].map((name) => server.context.db.insert('dics', { type: 2, name }))
  // `popular` has a collect mark but belongs to another industry, so it must come after `related`,
  // which has none.
  const [shown, popular, related] = [
    addExhibition(server, organiser.id, { cat_id: tea }),
    addExhibition(server, organiser.id, { cat_id: toys }),
    addExhibition(server, organiser.id, { cat_id: tea }),
  ]
  addMark(server.context, organiser.id, 'collect', popular)
  // Same industry as the shown one but already over, so its absence from the result proves the
  // filter on the end date.
  addExhibition(server, organiser.id, { cat_id: tea, end_at: server.context.now() - 2 * DAY_MS })

  const { data } = await server.guest.get('/open/exhibition/recommend', { excludeId: shown })
  expect(data.map(({ lordid }: { lordid: number }) => lordid)).toEqual([related, popular])
})

test("a booking uses the exhibition's price, notifies its organiser and is stored once", async () => {
  const server = await startServer()
  const [organiser, me] = [server.user(), server.user()]
  const id = addExhibition(server, organiser.id, { data: { shows: { feemenpiao: '12.5' } } })
  // The second visitor tries to set a price of 0 and has spaces around the name. The order must
  // still cost 12.5, stored as 1250, and the name must be trimmed.
  const visitors = JSON.stringify([visitor, { ...visitor, lxrname: ' 陈屿 ', price: 0 }])
  const form = { lordid: id, visitors, clientId: 'a' }
  // The same `clientId` is sent twice and both replies report success, yet two visitors must give
  // two orders and not four.
  for (let i = 0; i < 2; i++) expect((await me.post('/open/exhibition/book/ticket', form)).code).toBe(0)

  const orders = server.context.db.all<{ people: string }>('SELECT * FROM orders')
  const ticket = {
    kind: 'ticket',
    buyer_id: me.id,
    seller_id: organiser.id,
    qty: 1,
    total: 1250,
    status: 'open',
  }
  expect(orders).toMatchObject([ticket, ticket])
  expect(JSON.parse(orders[0].people)).toMatchObject([{ lxrName: '陈屿', cardType: '护照', cardNo: 'E1' }])
  // Two tickets and a repeated request together produce a single notice for the organiser.
  expect((await organiser.get('/open/message/unread')).data.system).toBe(1)

  // A booth booking accepts an eight-digit phone number and keeps its own fields in the order's
  // contact.
  const booth = { ...visitor, lordid: id, zhantype: '光摊', zhanmianji: '36', lxrphone: '62123456' }
  await me.post('/open/exhibition/book/booth', booth)
  const contact = server.context.db.value<string>("SELECT contact FROM orders WHERE kind = 'booth'")!
  expect(JSON.parse(contact)).toMatchObject({ zhanType: '光摊', zhanMianJi: '36', lxrPhone: '62123456' })
})

test('invalid bookings are refused with the reason', async () => {
  const server = await startServer()
  const [organiser, me] = [server.user(), server.user()]
  const open = addExhibition(server, organiser.id)
  // This exhibition ended one millisecond ago and `lastDay` ends one millisecond from now, so
  // together they test the limit closely: the first is refused, the second can be booked.
  const over = addExhibition(server, organiser.id, { end_at: server.context.now() - 1 })
  const lastDay = addExhibition(server, organiser.id, { end_at: server.context.now() + 1 })
  const secret = addExhibition(server, organiser.id, { power: 2 })
  // Content that exists but is of another kind. It gets a different message from the restricted
  // exhibition, which is reported as missing or deleted.
  const tour = addContent(server.context, { kind: KIND.groupTour, user_id: organiser.id })
  const book = async (lordid: number, visitors: unknown, who: typeof server.guest = me) =>
    (await who.post('/open/exhibition/book/ticket', { lordid, visitors: JSON.stringify(visitors) })).msg

  expect(await book(over, [visitor])).toBe('展会已结束，无法预订')
  expect(await book(secret, [visitor])).toBe('内容不存在或已删除')
  expect(await book(tour, [visitor])).toBe('展会不存在或已删除')
  expect(await book(open, [])).toBe('请填写观展人信息')
  // An entry that is null must not break the handler. It is treated as a visitor without a company
  // name, and visitors are numbered from 1 in messages.
  expect(await book(open, [null])).toBe('请填写观展人1的公司名称')
  expect(await book(open, [{ ...visitor, lxrphone: '138000000012' }])).toBe('请填写正确的观展人1手机号')
  // One more than the limit of 20 visitors.
  expect(await book(open, Array(21).fill(visitor))).toBe('单次最多添加20位观展人')
  expect((await me.post('/open/exhibition/book/booth', { lordid: open, ...visitor })).msg).toBe(
    '请输入展位类型',
  )
  // The guest's reply is not compared. The count of 0 that follows covers this attempt and all the
  // refusals above.
  await book(open, [visitor], server.guest)
  expect(server.context.db.value('SELECT count(*) FROM orders')).toBe(0)

  await book(lastDay, [visitor])
  expect(server.context.db.value('SELECT count(*) FROM orders')).toBe(1)
})

/*
 * Fills the `orders` table with sample orders for products and exhibitions. `addOrders` and
 * `addSales` both go through `addOrder`, which copies what it needs from the product, one of its
 * skus and the buyer, while `addBookings` inserts its rows directly. Users, products with their
 * skus, and exhibitions must exist first, as they are looked up and used unchecked. `addSales`
 * sets the waiting list as it finishes each tour, so open orders added to a tour later are not
 * weighed by that pass.
 */
import { DAY_MS, HOUR_MS } from '#shared/durations'
import type { Context } from '../../../context'
import type { ContentRow } from '../../../services/content/content'
import { KIND } from '../../../services/content/kinds'
import { orderNumber } from '../../../services/orders/number'
import { seatsOf } from '../../../services/products/skus'
import { AUTHOR_IDS } from '../authors'
import { sampleUsers, contentIdByTitle } from '../publish'
import { periodText } from './addProducts'

const ME = AUTHOR_IDS.planner

/**
 * The position in this list also picks the product bought, the customer and the age in
 * `addOrders`. A new state therefore needs another entry in `CUSTOMERS` and one more public tour
 * and visa by other users.
 */
const ORDER_STATES = ['unpaid', 'open', 'done', 'cancelled', 'refunding', 'refunded']

/** Customers of the main account, one for each state. */
const CUSTOMERS = [
  AUTHOR_IDS.designer,
  AUTHOR_IDS.homeware,
  AUTHOR_IDS.reporter,
  AUTHOR_IDS.gadgets,
  AUTHOR_IDS.beauty,
  AUTHOR_IDS.fabrics,
]

/** Adds a tour and a visa order in each state, both bought and sold by the main account. */
export function addOrders(context: Context): void {
  // Sorting by id keeps the choice stable between runs. Each kind must yield at least six rows,
  // one for each state, because `ids[i]` is used unchecked.
  const others = (kind: number) =>
    context.db.column(
      'SELECT id FROM content WHERE kind = ? AND public = 1 AND user_id <> ? ORDER BY id',
      kind,
      ME,
    )
  const bought = [others(KIND.groupTour), others(KIND.visa)]
  // One tour and one visa, which go through all six states. `addOrder` takes the seller from the
  // product's owner, so these must belong to the main account to count as its sales.
  const sold = ['米兰设计周边走边聊 9 天', '法国申根签 材料代整理'].map((title) =>
    contentIdByTitle(context, title),
  )
  for (const [i, status] of ORDER_STATES.entries()) {
    // Gives 2, 33, 64, 95, 126 and 157 hours, so the unpaid order is the newest.
    const hoursAgo = 2 + i * 31
    for (const ids of bought) addOrder(context, ME, ids[i], status, hoursAgo)
    for (const id of sold) addOrder(context, CUSTOMERS[i], id, status, hoursAgo)
  }
}

/** Adds other users' orders: open ones for some seats of each tour, completed ones for visas. */
export function addSales(context: Context): void {
  // `seats` tells the two kinds apart below: `addTour` stores `maxnum` in `data`, `addVisa` does
  // not, so a visa yields null.
  const products = context.db.all<{ id: number; title: string; seats: number | null }>(
    `SELECT id, title, data ->> 'maxnum' AS seats FROM content
     WHERE kind IN(${KIND.groupTour}, ${KIND.visa}) AND public = 1`,
  )
  for (const { id, title, seats } of products) {
    // Derived from the id, so the numbers repeat on each run. A tour fills 35 to 95 percent of its
    // seats: with 20 seats and an id ending in 1 the share is 0.5, giving 10 buyers. A visa gets 4
    // to 34: id 10 gives 4 + 130 % 31 = 10.
    const buyers = seats ? Math.round(seats * (0.35 + (id % 5) * 0.15)) : 4 + ((id * 13) % 31)
    for (const [i, buyer] of sampleUsers(`${title}!`, buyers).entries())
      addOrder(context, buyer, id, seats ? 'open' : 'done', 30 + i * 7)
    // Must follow the loop, as the count needs all of this tour's sales.
    if (seats) addToWaitingList(context, id)
  }
}

/** Puts the newest orders on the waiting list if the tour is overbooked. Each is for one person. */
function addToWaitingList({ db }: Context, tourId: number): void {
  const { total, taken } = seatsOf({ db }, db.get<ContentRow>('SELECT * FROM content WHERE id = ?', tourId)!)
  // With 23 taken of 20 seats the three newest open orders wait. The `Math.max` matters when seats
  // are left: SQLite reads a negative LIMIT as no limit, which would put every open order on the
  // list.
  db.run(
    `UPDATE orders SET waiting = 1 WHERE id IN (
       SELECT id FROM orders WHERE content_id = ? AND status = 'open' ORDER BY created_at DESC LIMIT ?)`,
    tourId,
    Math.max(0, taken - total),
  )
}

function addOrder(
  context: Context,
  buyer: number,
  productId: number,
  status: string,
  hoursAgo: number,
): void {
  const { db, now } = context
  const product = db.get<Pick<ContentRow, 'user_id' | 'title' | 'start_at' | 'end_at'>>(
    'SELECT user_id, title, start_at, end_at FROM content WHERE id = ?',
    productId,
  )!
  const sku = db.get<{ id: number; name: string; item: string | null; price: number }>(
    'SELECT id, name, item, price FROM skus WHERE content_id = ?',
    productId,
  )!
  const person = personOf(db.value<string>('SELECT nickname FROM users WHERE id = ?', buyer)!, buyer)
  // A sku without an item, as visas have, shows its name with no trailing dot. `changed_at` lies
  // at 80 percent of the age, so it falls after the creation: an order made 100 hours ago changed
  // 80 hours ago.
  const id = db.insert('orders', {
    no: orderNumber(),
    kind: 'product',
    buyer_id: buyer,
    seller_id: product.user_id,
    content_id: productId,
    sku_id: sku.id,
    title: product.title,
    sku_name: [sku.name, sku.item].filter(Boolean).join(' · '),
    qty: 1,
    unit: sku.price,
    total: sku.price,
    status,
    aftersale: status === 'refunding' || status === 'refunded',
    people: [person],
    contact: {
      yudingName: person.name,
      yudingPhone: person.phone,
      yudingEmail: 'demo@example.com',
      yudingRemark: '',
    },
    created_at: now() - hoursAgo * HOUR_MS,
    changed_at: status === 'unpaid' ? null : now() - hoursAgo * 0.8 * HOUR_MS,
  })
  // Visas have no `start_at` and keep the dates just inserted.
  if (status === 'done' && product.start_at) moveToPastTour(context, id, product.end_at! - product.start_at)
}

/** Dates a finished order back to an earlier departure of the tour. */
function moveToPastTour({ db, now }: Context, orderId: number, lengthMs: number): void {
  // The return is set six days ago and the rest counts back from it. A tour of 9 days has a length
  // of 8 days, so it left 14 days ago and was booked 44 days ago.
  const home = now() - 6 * DAY_MS
  const left = home - lengthMs
  db.run(
    `UPDATE orders SET created_at = :booked, changed_at = :home, leaves_at = :left, returns_at = :home, travel = :travel
     WHERE id = :orderId`,
    { orderId, booked: left - 30 * DAY_MS, left, home, travel: periodText(left, home) },
  )
}

/**
 * Pads the id to eight digits, so different users get different numbers: id 7 gives E00000007.
 */
const personOf = (name: string, id: number) => ({
  name,
  cardType: '护照',
  cardNo: `E${String(id).padStart(8, '0')}`,
  phone: `138${String(id).padStart(8, '0')}`,
})

/** Adds booths and tickets of exhibitions, both booked and sold by the main account. */
export function addBookings(context: Context): void {
  // Sets no sku or price. A ticket lists its contact as the visitor too, while a booth has no
  // people.
  const book = (kind: 'booth' | 'ticket', buyer: number, title: string, contact: object): void => {
    const id = contentIdByTitle(context, title)
    context.db.insert('orders', {
      no: orderNumber(),
      kind,
      buyer_id: buyer,
      seller_id: context.db.value('SELECT user_id FROM content WHERE id = ?', id),
      content_id: id,
      title,
      qty: 1,
      status: 'open',
      people: kind === 'ticket' ? [contact] : [],
      contact,
      created_at: context.now() - 50 * HOUR_MS,
    })
  }
  const planner = {
    comName: '一苇会展工作室',
    lxrName: '林小舟',
    lxrPhone: '13800000001',
    email: 'demo@example.com',
    cardType: '护照',
    cardNo: 'E00000001',
  }
  // The spread comes first so that the fields after it win; the email and card type stay those of
  // `planner`.
  const designer = {
    ...planner,
    comName: '屿白空间设计',
    lxrName: '陈屿',
    lxrPhone: '13800000002',
    cardNo: 'E00000002',
  }
  const stand = { zhanType: '标准展位', zhanMianJi: '18' }
  book('booth', ME, '法兰克福消费品展', { ...planner, ...stand })
  book('booth', ME, '听得懂你的家 · 智能家居展', { ...planner, zhanType: '光地', zhanMianJi: '36' })
  book('ticket', ME, '一杯好咖啡 · 饮品展', planner)
  book('ticket', ME, '颜究所 · 美妆供应链展', planner)
  book('booth', AUTHOR_IDS.designer, '案头 · 文具与办公美学展', { ...designer, ...stand })
  book('ticket', AUTHOR_IDS.designer, '栖居 · 家具与生活方式展', designer)
}

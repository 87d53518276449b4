/*
 * Fills the private pages of the main account with orders, bookings, tickets, notices, business
 * cards, drafts, history and reader statistics, and adds searches by many users. Nearly everything
 * refers to content by title or by its first id, so the public content has to be seeded before.
 * Dates are counted back from `now()`, which keeps the data fresh whenever it is seeded. Numbers
 * that look random are computed from indexes, so that they don't change between runs.
 */
import { randomUUID } from 'node:crypto'
import type { Context } from '../../../context'
import { firstPicture, pageOfContent } from '../../../services/content/content'
import { NOTICE } from '../../../services/notices'
import * as draw from '../pictures'
import { addContent, addMark } from '../insert'
import { BY } from './authors'
import { crowd, FIRST, HOUR, htmlOf, idOf } from './publish'
import { addTicket } from './services'

const ME = BY.planner
const DAY = 24 * HOUR

const STARS = draw.landscape('mountains', 'night', 'square')
const DRAFT = draw.tabletop('budget', 'square')
/**
 * The keys are stored as the labels of the stickers.
 */
const STICKERS = { 收到: draw.still('oneBear', 'square'), 喝茶: draw.still('espresso', 'square') }

/** What only the main account sees: orders, tickets, notices, cards, drafts and figures. */
export function addOwnThings(context: Context): void {
  addOrders(context)
  addBookings(context)
  addTickets(context)
  addNotices(context)
  addCards(context)
  addDrafts(context)
  addHistory(context)
  addFigures(context)
  addSearches(context)
}

/** Each status once for a tour and once for a visa; the friend buys the same from the main account. */
function addOrders(context: Context): void {
  const sales = [
    { buyer: ME, tour: FIRST.tour, visa: FIRST.visa },
    {
      buyer: BY.designer,
      tour: idOf(context, '米兰设计周边走边聊 9 天'),
      visa: idOf(context, '法国申根签 材料代整理'),
    },
  ]
  // The position sets the age: 'unpaid' is 20 hours old, 'open' 51, and so on to 'refunded' with
  // 175. Two buyers, six states and two products make 24 orders.
  const states = ['unpaid', 'open', 'done', 'cancelled', 'refunding', 'refunded']
  for (const { buyer, tour, visa } of sales)
    for (const [i, status] of states.entries())
      for (const productId of [tour, visa]) addOrder(context, buyer, productId, status, 20 + i * 31)
}

function addOrder(
  { db, now }: Context,
  buyer: number,
  productId: number,
  status: string,
  hoursAgo: number,
): void {
  // The seller is whoever owns the content, so the same function serves purchases and sales of the
  // main account.
  const product = db.get<{ user_id: number; title: string }>(
    'SELECT user_id, title FROM content WHERE id = ?',
    productId,
  )!
  // The product needs at least one SKU. Its name and price are copied into the order.
  const sku = db.get<{ id: number; name: string; item: string | null; price: number }>(
    'SELECT id, name, item, price FROM skus WHERE content_id = ?',
    productId,
  )!
  // One person is both the traveller and the contact, so the two parts of the order agree.
  const person = personOf(db.value<string>('SELECT nickname FROM users WHERE id = ?', buyer)!, buyer)
  // `unit` and `total` are equal because `qty` is 1. A status other than 'unpaid' was reached 5
  // hours after ordering: an order of 51 hours ago changed 46 hours ago. `hoursAgo` must therefore
  // be at least 5, or the change would lie in the future.
  db.insert('orders', {
    no: randomUUID(),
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
    people: [person],
    contact: {
      yudingName: person.name,
      yudingPhone: person.phone,
      yudingEmail: 'demo@example.com',
      yudingRemark: '',
    },
    created_at: now() - hoursAgo * HOUR,
    changed_at: status === 'unpaid' ? null : now() - (hoursAgo - 5) * HOUR,
  })
}

/**
 * Pads the id to eight digits, so each account has its own numbers: id 7 gives E00000007 and
 * 13800000007.
 */
const personOf = (name: string, id: number) => ({
  name,
  cardType: '护照',
  cardNo: `E${String(id).padStart(8, '0')}`,
  phone: `138${String(id).padStart(8, '0')}`,
})

/** Two stands and two tickets of exhibitions, and one of each sold. */
function addBookings(context: Context): void {
  // Bookings have no SKU or price. Visitors are listed for tickets only; a stand has its details
  // in `contact` instead.
  const book = (kind: 'booth' | 'ticket', buyer: number, title: string, contact: object): void => {
    const id = idOf(context, title)
    context.db.insert('orders', {
      no: randomUUID(),
      kind,
      buyer_id: buyer,
      seller_id: context.db.value('SELECT user_id FROM content WHERE id = ?', id),
      content_id: id,
      title,
      qty: 1,
      status: 'open',
      people: kind === 'ticket' ? [personOf(buyer === ME ? '林小舟' : '陈屿', buyer)] : [],
      contact,
      created_at: context.now() - 50 * HOUR,
    })
  }
  // Shared contact form; fields after the spread replace single values for other bookings.
  const stand = {
    comName: '一苇会展工作室',
    zhanType: '标准展位',
    zhanMianJi: '18',
    lxrName: '林小舟',
    lxrPhone: '13800000001',
    email: 'demo@example.com',
  }
  book('booth', ME, '法兰克福消费品展', stand)
  book('booth', ME, '湾区机器人与自动化展', { ...stand, zhanType: '光地', zhanMianJi: '36' })
  book('ticket', ME, '一杯好咖啡 · 饮品展', {})
  book('ticket', ME, '晴空玩具展', {})
  book('booth', BY.designer, '拾光照明设计展', {
    ...stand,
    comName: '屿白空间设计',
    lxrName: '陈屿',
    lxrPhone: '13800000002',
  })
  book('ticket', BY.designer, '栖居 · 家具与生活方式展', {})
}

/** A wallet with a ticket of each kind; the activity of one of them is gone. */
function addTickets(context: Context): void {
  const { db, now } = context
  // Deleted content that would start in three days, so its ticket is still open while the activity
  // can't be attended. The category is copied from the first activity, which must exist.
  const gone = addContent(context, {
    kind: 50,
    user_id: BY.film,
    title: '屋顶观星夜（已取消）',
    body: htmlOf('下雨了，改天。'),
    imgs: STARS.key,
    start_at: now() + 3 * DAY,
    end_at: now() + 3 * DAY + 2 * HOUR,
    cat_id: db.value('SELECT cat_id FROM content WHERE id = ?', FIRST.activity),
    price: 0,
    deleted_at: now(),
  })
  for (const [title, status] of [
    ['跟着馆长走一遍后台', 'open'],
    ['外贸人茶话会', 'used'],
    ['盲闻会：闭上眼睛选一瓶', 'refunded'],
    ['第一次参展实训营', 'open'],
    ['一台手机拍好展台', 'open'],
  ])
    addTicket(context, idOf(context, title), ME, status)
  // Uses the id returned above, not a lookup by title.
  addTicket(context, gone, ME, 'open')
}

const SYSTEM_NOTICES = [
  '欢迎来到柏舟集，先去看看今天开幕的展会吧',
  '你的个人认证已通过',
  '你的企业认证已通过，现在可以发布展会和商品了',
  '你关注的“拾光照明设计展”开幕了',
  '你的展位预订已提交，主办方会在两个工作日内联系你',
  '你有一张票将在明天生效，记得带上身份证件',
  '本周你的名片被查看了 36 次',
  '商品“英国礼品展春季团”已提交审核',
  '商品“海岛团建式逛展”未通过审核，请补充说明',
  '你的作品上了话题“布展日记”的热榜',
  '有人退了一笔订单，请在“已售”里处理',
  '你收藏的展会更新了开放时间',
]

function addNotices(context: Context): void {
  const { db, now } = context
  const add = (type: number, i: number, row: object): void => {
    // Notices are 9 hours apart, starting 2 hours ago: `i` = 0 gives 2, 1 gives 11, 2 gives 20.
    // `i` starts at 0 for each type, so the types overlap in time and each has its two newest
    // unread. Others were read an hour after they came.
    const at = now() - (2 + i * 9) * HOUR
    db.insert('notices', { user_id: ME, type, created_at: at, read_at: i < 2 ? null : at + HOUR, ...row })
  }
  // With 12 texts for 22 notices, the first ten appear twice.
  for (let i = 0; i < 22; i++) add(NOTICE.system, i, { content: SYSTEM_NOTICES[i % SYSTEM_NOTICES.length] })

  const posts = db.all<{ id: number; kind: number; imgs: string }>(
    'SELECT id, kind, imgs FROM content WHERE user_id = ? AND kind = 31 AND power = 0',
    ME,
  )
  // The index wraps round, so fewer posts than notices will do, but there must be at least one.
  const about = (i: number) => ({
    link: pageOfContent(posts[i % posts.length]),
    img: firstPicture(posts[i % posts.length]),
  })
  const people = [BY.designer, BY.homeware, BY.tea]
  // The texts below are chosen by `i`, so each list needs as many entries as `people`.
  people.forEach((actor_id, i) => {
    add(NOTICE.follow, i, { actor_id, link: `/pages/user/user?userId=${actor_id}` })
    add(NOTICE.like, i, { actor_id, ...about(i) })
    add(NOTICE.collect, i, { actor_id, ...about(i + 1) })
    add(NOTICE.comment, i, {
      actor_id,
      ...about(i),
      content: ['这张太好看了', '学到了，谢谢！', '下次一起去'][i],
    })
    add(NOTICE.at, i, {
      actor_id,
      ...about(i),
      content: `@林小舟 ${['你来看', '这是不是你说的那家', '在吗'][i]}`,
    })
    // No actor here, as these come from the activity. Texts and links are paired by position, with
    // links to the activities at offsets 0, 4 and 8 from the first.
    add(NOTICE.activity, i, {
      content: [
        '“跟着馆长走一遍后台”明天开始',
        '“设计师之夜”还剩 14 个名额',
        '你的票已使用，欢迎分享现场照片',
      ][i],
      link: `/pages/durad/activeinfo?id=${FIRST.activity + i * 4}`,
    })
  })
}

/** Requests for a business card: 0 open, 1 exchanged, 2 declined. */
function addCards({ db, now }: Context): void {
  // An answered request was handled one day ago, so `daysAgo` must be at least 1 for it. Open ones
  // have no `handled_at`.
  const add = (from_id: number, to_id: number, status: number, daysAgo: number): number =>
    db.insert('cards', {
      from_id,
      to_id,
      status,
      created_at: now() - daysAgo * DAY,
      handled_at: status ? now() - DAY : null,
    })
  // Three open requests to the main account, 1, 2 and 3 days old. The ones below cover the other
  // direction and the answered states.
  for (const [i, sender] of [BY.beauty, BY.energy, BY.robots].entries()) add(sender, ME, 0, i + 1)
  add(ME, BY.medical, 0, 2)
  add(ME, BY.reporter, 2, 6)
  add(ME, BY.fabrics, 0, 9)
  add(BY.tea, ME, 1, 12)
}

/**
 * Titles of the drafts by content kind. Integer keys are visited in ascending order, so kind 1 is
 * inserted first, whatever the order here.
 */
const DRAFTS: Readonly<Record<number, readonly [string, string]>> = {
  31: ['关于伞的一条小事', '没想好标题，先放三张图'],
  1: ['撤展的木料可以送给谁？', '小展馆怎么做空调预算？'],
  35: ['片头还没剪', '雨天的卸货口'],
  2: ['只有五十个展位的小展', '春天市集（暂定）'],
  11: ['冬天去北海道看冰灯', '两个人也成团'],
  12: ['北欧商务签（价格待定）', '材料清单，第二版'],
  50: ['周五早餐会（第 13 期）', '一起去捡木料'],
}

function addDrafts(context: Context): void {
  // `Object.entries` turns the keys into strings, hence `Number(kind)` below. Drafts have status 0
  // and no publication date, and those of kind 1 get no picture.
  for (const [kind, titles] of Object.entries(DRAFTS))
    for (const title of titles)
      addContent(context, {
        kind: Number(kind),
        user_id: ME,
        status: 0,
        title,
        body: htmlOf('写到一半。'),
        imgs: Number(kind) === 1 ? '' : DRAFT.key,
        published_at: null,
        created_at: context.now() - 30 * HOUR,
      })
}

/** Two favourites of each kind, and what was looked at of late. */
function addHistory(context: Context): void {
  const { db, now } = context
  // Content of other users only, with the lowest ids first. It may return fewer than `count`.
  const others = (kind: number, count: number) =>
    db.all<{ id: number }>(
      'SELECT id FROM content WHERE kind = ? AND public AND power = 0 AND user_id <> ? ORDER BY id LIMIT ?',
      kind,
      ME,
      count,
    )
  // Counts on across all kinds, so that no two views share a time: they lie 3, 6, 9, … hours back,
  // up to 99 for the 33 views asked for.
  let hours = 1
  for (const [kind, seen] of [
    [31, 10],
    [35, 7],
    [1, 5],
    [2, 4],
    [11, 2],
    [12, 2],
    [50, 3],
  ]) {
    others(kind, seen).forEach(({ id }, i) => {
      addMark(context, ME, 'view', id, now() - hours++ * 3 * HOUR)
      if (i < 2) addMark(context, ME, 'collect', id, now() - hours * 3 * HOUR)
    })
  }
  for (const [label, picture] of Object.entries(STICKERS))
    db.insert('stickers', { user_id: ME, url: picture.key, label })
}

/** Thirty days of readers, with a little more every weekend. */
function addFigures({ db, now }: Context): void {
  // There must be at least one work, as the index below is taken modulo their number.
  const works = db.all<{ id: number }>(
    'SELECT id FROM content WHERE user_id = ? AND public AND power = 0',
    ME,
  )
  for (let day = 0; day < 30; day++) {
    // `day` counts back from now, so `day % 7 < 2` adds 14 readers to today, yesterday and the
    // same two weekdays of earlier weeks. Day 0 asks for 18 + 0 + 14 = 32 readers, day 2 for 18 +
    // 9 = 27.
    const readers = crowd(`day ${day}`, 18 + ((day * 13) % 17) + (day % 7 < 2 ? 14 : 0))
    readers.forEach((user_id, i) => {
      // Events of one reader share a time, up to 16 hours before the start point of their day,
      // which keeps the days apart.
      const add = (kind: string, content_id: number | null): number =>
        db.insert('events', {
          kind,
          user_id,
          owner_id: ME,
          content_id,
          at: now() - day * DAY - ((i * 37) % 960) * 60_000,
        })
      // Adding `day` shifts the works, so the same position in the list reads another work the
      // next day if there are several.
      const work = works[(i + day) % works.length].id
      // Each reader views, and the steps below pick some of them for more. Likes and the other
      // actions thus never outnumber the views: 32 readers give 8 likes and 5 collects.
      add('view', work)
      if (i % 4 === 0) add('like', work)
      if (i % 7 === 0) add('collect', work)
      if (i % 9 === 0) add('comment', work)
      if (i % 11 === 0) add('share', work)
      // Visits to the home page and follows concern the account, not a work, so they have no
      // content id.
      if (i % 5 === 0) add('home', null)
      if (i % 16 === 0) add('follow', null)
    })
  }
}

/** What everybody looks for, the most wanted first. */
function addSearches({ db, now }: Context): void {
  const words = [
    '法兰克福',
    '展台设计',
    '机器人',
    '照明展',
    '商务签证',
    '咖啡',
    '布展清单',
    '玩具',
    '面料',
    '充电桩',
    '潮玩',
    '展团',
  ]
  words.forEach((word, i) => {
    // Asks for two searchers fewer with each word, from 26 for the first to 4 for the twelfth. A
    // fourteenth word would get 0, so a longer list needs another formula.
    for (const user_id of crowd(word, 26 - i * 2))
      db.insert('searches', { user_id, word, at: now() - (i + 1) * 7 * HOUR })
  })
}

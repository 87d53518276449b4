/*
 * Fills an empty database with made-up rows in realistic proportions, for measurements. `fill`
 * goes table by table: choices first, then users and contents, then the rows that refer to them.
 * Ids are not read back: the code relies on the n-th row of a table having id n, so the tables
 * must be empty. All random values come from one seeded sequence, so adding, removing or moving a
 * draw changes everything generated after it. Times count back from `now()`, so they repeat only
 * with the same clock.
 */
import { DAY_MS } from '#shared/durations'
import { DRAFT } from '#shared/states'
import type { Context } from '../context'
import { addChoices } from '../db/seed/choices'
import { timeZoneAt } from '../db/timeZoneAt'
import { CHOICE } from '../services/choices'
import { KIND, POSTS, PRODUCTS, publicStatus } from '../services/content/kinds'

/** Numbers of rows in a busy installation. Low ids are the most active and popular ones. */
const ROW_COUNTS = {
  users: 20_000,
  contents: 100_000,
  likes: 1_050_000,
  collects: 100_000,
  views: 150_000,
  follows: 200_000,
  comments: 300_000,
  events: 200_000,
  notices: 200_000,
  orders: 50_000,
  chats: 20_000,
  messages: 150_000,
  searches: 100_000,
  cards: 30_000,
  applications: 10_000,
  stickers: 20_000,
  topics: 1000,
}

/** A body of the maximum length. The newest posts in the first topic have it, and some others. */
const MAX_LENGTH_BODY = '&lt;'.repeat(25_000)
/**
 * Also used for the first topic: both places must mean the same rows, ids 99,941 to 100,000.
 */
const LONG_POST_COUNT = 60

/**
 * Repeated entries act as weights for `pick`. The last line adds each kind once, so even rare ones
 * occur.
 */
const KIND_MIX = [
  ...Array.from({ length: 5 }, () => KIND.picturePost),
  ...Array.from({ length: 2 }, () => KIND.video),
  ...Object.values(KIND),
]
const TEXT_WORDS =
  '展台 设计 灯光 机器人 茶业 面料 照明 玩具 签证 物流 搭建 采购 家具 电池 咖啡 礼品 医疗 汽车 开幕 观众'.split(
    ' ',
  )
const NAME_CHARS = '林 陈 苏 周 许 沈 顾 陆 叶 程 安 宁 舟 禾 屿 砚 棠 澄 远 乔'.split(' ')

/** Seeded random numbers, so that measurements can be compared. */
let randomState = 1
/**
 * The state stays between 1 and 2,147,483,646, so the result is above 0 and below 1. It must not
 * become 0, which would repeat forever. The product stays below 2^53, so it is exact.
 */
function random(): number {
  randomState = (randomState * 48_271) % 2_147_483_647
  return randomState / 2_147_483_647
}
/**
 * From 1 to `count`, both included, to match row ids; `pick` subtracts 1 for an index.
 */
const randomUpTo = (count: number): number => 1 + Math.floor(random() * count)
/** Low numbers are much more likely than high ones. */
const skewedRandom = (count: number): number => 1 + Math.floor(random() ** 3 * count)
/** The activity of users is less skewed than the popularity of content. */
const activeUserId = (): number => 1 + Math.floor(random() ** 2 * ROW_COUNTS.users)
const pick = <Item>(items: readonly Item[]): Item => items[randomUpTo(items.length) - 1]
const words = (count: number): string => Array.from({ length: count }, () => pick(TEXT_WORDS)).join('')

/** Fills an empty database with the data of a busy installation. Takes a minute or two. */
export function fill(context: Context): void {
  const { db, now } = context
  const randomPast = (days: number): number => now() - Math.floor(random() * days * DAY_MS)
  // One transaction for the whole loop spares a commit per row. `i` starts at 1 because callers
  // use it as the id of the row they insert.
  const repeat = (count: number, add: (i: number) => void): void =>
    db.transaction(() => {
      for (let i = 1; i <= count; i++) add(i)
    })
  // `count` is an upper limit: OR IGNORE skips a row that would break a uniqueness rule, such as a
  // repeated mark. Targets are skewed: a draw of 0.5 among 100,000 gives id 12,501, so half of the
  // marks go to the first eighth.
  const mark = (count: number, kind: string, targets: number): void => {
    // A typed array sorts by number; a plain array would sort these as text, 10 before 9.
    const marked = Float64Array.from({ length: count }, () => skewedRandom(targets)).sort() // sorted inserts are faster
    repeat(count, (i) =>
      db.run(
        'INSERT OR IGNORE INTO marks(user_id, kind, target_id, at) VALUES(?, ?, ?, ?)',
        activeUserId(),
        kind,
        marked[i - 1],
        randomPast(300),
      ),
    )
  }

  // Must come first: the regions and categories below are read from these rows.
  db.transaction(() => addChoices(context))
  const places = db.all<{ id: number; name: string; lat: number; lng: number }>(
    'SELECT id, name, lat, lng FROM dics WHERE type = ? AND lat IS NOT NULL',
    CHOICE.region,
  )
  // Entries below another one. Exhibitions get such a category, while activities get a top-level
  // type.
  const leaves = (type: number): number[] =>
    db.all<{ id: number }>('SELECT id FROM dics WHERE type = ? AND parent_id > 0', type).map(({ id }) => id)
  const types = db.column(`SELECT id FROM dics WHERE type = ${CHOICE.activity} AND parent_id = 0`)
  const categories = { expo: leaves(CHOICE.category), activity: types }

  repeat(ROW_COUNTS.users, (i) => {
    const { name: city, lat, lng } = pick(places)
    // Three of 20 characters give 8000 names for 20,000 users, so names repeat. Each seventh user
    // has the number appended.
    const nickname = pick(NAME_CHARS) + pick(NAME_CHARS) + pick(NAME_CHARS) + (i % 7 ? '' : i)
    db.insert('users', {
      nickname,
      phone: String(13_800_000_000 + i),
      city,
      lat,
      lng,
      seen_at: randomPast(9),
      created_at: randomPast(900),
    })
  })
  repeat(ROW_COUNTS.contents, (i) => {
    const kind = pick(KIND_MIX)
    const { id: region_id, name: city, lat, lng } = pick(places)
    // The last 60 rows, plus 1, 2001, 4001 and so on up to 98,001. They are dated within the last
    // day, which puts them among the newest.
    const isLong = i > ROW_COUNTS.contents - LONG_POST_COUNT || i % 2000 === 1
    const published_at = isLong ? randomPast(1) : randomPast(700)
    // Between 1 and 120 days after publication, so there are past and coming events.
    const start_at = published_at + randomUpTo(120) * DAY_MS
    // The number in hexadecimal, padded to 32 digits, gives each content its own key: row 255 ends
    // in `ff.jpg`.
    const key = `${i.toString(16).padStart(32, '0')}.jpg`
    const user_id = activeUserId()
    db.insert('files', { key, user_id, kind: 'image', width: 900, height: 1200, created_at: published_at })
    // In `i % n ? usual : rare`, each n-th row is the rare case. Row 50 is a draft; row 60 is
    // public, may have up to 2000 words and has a `power` from 1 to 4.
    db.insert('content', {
      kind,
      user_id,
      status: i % 50 ? publicStatus(kind) : DRAFT,
      title: words(6),
      body: isLong ? MAX_LENGTH_BODY : `<p>${words(randomUpTo(i % 20 ? 200 : 2000))}</p>`,
      imgs: key,
      power: i % 30 ? 0 : randomUpTo(4),
      city,
      lat,
      lng,
      region_id,
      zone: timeZoneAt(lat, lng),
      cat_id:
        kind === KIND.exhibition
          ? pick(categories.expo)
          : kind === KIND.activity
            ? pick(categories.activity)
            : null,
      ...(!POSTS.includes(kind) || kind === KIND.exhibition
        ? { start_at, end_at: start_at + 3 * DAY_MS }
        : {}),
      price: randomUpTo(900_000),
      created_at: published_at,
      published_at,
    })
    // `i` is the id of the content just inserted.
    if (PRODUCTS.includes(kind))
      for (const name of ['标准', '加急'])
        db.insert('skus', { content_id: i, name, price: randomUpTo(900_000), stock: 100 })
  })
  mark(ROW_COUNTS.likes, 'like', ROW_COUNTS.contents)
  mark(ROW_COUNTS.collects, 'collect', ROW_COUNTS.contents)
  mark(ROW_COUNTS.views, 'view', ROW_COUNTS.contents)
  mark(ROW_COUNTS.follows, 'follow', ROW_COUNTS.users)
  mark(2000, 'block', ROW_COUNTS.users)
  mark(20_000, 'nolike', ROW_COUNTS.contents)

  repeat(ROW_COUNTS.comments, (i) => {
    // Replies start after row 20,000 and choose a parent among the first 10,000, so the parent
    // exists and is not a reply itself. Row 20,001 is a reply, row 20,002 is not.
    const isReply = i > 20_000 && i % 3 === 0
    const parent = isReply
      ? db.get<{ id: number; content_id: number }>(
          'SELECT id, content_id FROM comments WHERE id = ?',
          skewedRandom(10_000),
        )!
      : undefined
    // Replies are ruled out first: row 30 is a review, but row 20,010 is a reply.
    const isReview = !parent && i % 10 === 0
    db.insert('comments', {
      kind: isReview ? 'review' : 'comment',
      content_id: parent?.content_id ?? skewedRandom(ROW_COUNTS.contents),
      user_id: activeUserId(),
      parent_id: parent?.id ?? 0,
      body: words(randomUpTo(20)),
      score: isReview ? randomUpTo(5) : null,
      created_at: randomPast(300),
    })
  })
  mark(200_000, 'clike', ROW_COUNTS.comments)
  repeat(ROW_COUNTS.events, () =>
    db.insert('events', {
      kind: pick(['view', 'view', 'view', 'like', 'collect', 'comment', 'share', 'home', 'follow']),
      user_id: activeUserId(),
      owner_id: activeUserId(),
      content_id: skewedRandom(ROW_COUNTS.contents),
      at: randomPast(60),
    }),
  )
  repeat(ROW_COUNTS.notices, (i) =>
    db.insert('notices', {
      user_id: activeUserId(),
      type: pick([0, 1, 2, 3, 7, 8, 11]),
      actor_id: randomUpTo(ROW_COUNTS.users),
      content: words(5),
      created_at: randomPast(90),
      read_at: i % 3 ? now() : null,
    }),
  )
  repeat(ROW_COUNTS.orders, (i) => {
    const kind = pick(['product', 'booth', 'ticket', 'signup'])
    const paid = ['open', 'done', 'cancelled', 'refunding', 'refunded']
    // Only products can be unpaid, in about one of six orders.
    const status = pick(kind === 'product' ? ['unpaid', ...paid] : paid)
    db.insert('orders', {
      no: String(i),
      kind,
      buyer_id: activeUserId(),
      seller_id: activeUserId(),
      content_id: skewedRandom(ROW_COUNTS.contents),
      title: words(5),
      qty: randomUpTo(3),
      status,
      created_at: randomPast(300),
    })
  })
  repeat(ROW_COUNTS.chats, (i) => {
    const isGroup = i % 5 === 0
    // The set drops users drawn twice, so a group can have fewer than 20 members, but a chat has
    // at least one.
    const members = new Set(
      isGroup ? Array.from({ length: 20 }, activeUserId) : [activeUserId(), randomUpTo(ROW_COUNTS.users)],
    )
    // A set keeps its insertion order, so the owner is the first user drawn and is also a member.
    const [owner_id] = members
    db.insert('chats', {
      kind: isGroup ? 'group' : 'user',
      name: words(2),
      pair: isGroup ? null : `x${i}`,
      owner_id,
      open: i % 2,
      created_at: randomPast(300),
    })
    for (const user_id of members) db.insert('members', { chat_id: i, user_id, joined_at: randomPast(300) })
  })
  repeat(ROW_COUNTS.messages, () => {
    const chat_id = skewedRandom(ROW_COUNTS.chats)
    // The author has to be a member of the chat. Each chat has one, so the value exists.
    const user_id = db.value('SELECT user_id FROM members WHERE chat_id = ? LIMIT 1', chat_id)!
    db.insert('messages', {
      chat_id,
      user_id,
      type: 0,
      content: words(randomUpTo(9)),
      created_at: randomPast(90),
    })
  })
  // About 69% of the searches have one word, 18% two and 13% three.
  repeat(ROW_COUNTS.searches, () =>
    db.insert('searches', { user_id: activeUserId(), word: words(skewedRandom(3)), at: randomPast(60) }),
  )
  // `status` and `handled_at` depend on the same remainder: cards with status 0 have no time of
  // handling.
  repeat(ROW_COUNTS.cards, (i) =>
    db.insert('cards', {
      from_id: activeUserId(),
      to_id: randomUpTo(ROW_COUNTS.users),
      status: i % 3,
      created_at: randomPast(300),
      handled_at: i % 3 ? now() : null,
    }),
  )
  repeat(ROW_COUNTS.applications, (i) =>
    db.insert('applications', {
      user_id: activeUserId(),
      kind: pick(['gr', 'qy', 'js']),
      status: 1 + (i % 3),
      data: '{}',
      created_at: randomPast(300),
    }),
  )
  repeat(ROW_COUNTS.stickers, () =>
    db.insert('stickers', { user_id: activeUserId(), url: '/static/img/logo.png' }),
  )
  repeat(ROW_COUNTS.topics, (i) => {
    db.insert('topics', { name: `${words(3)}${i}`, info: words(9) })
    // The first four topics are large, with up to 5000 contents; the set removes repeated draws.
    const contents = new Set(Array.from({ length: i < 5 ? 5000 : 50 }, () => randomUpTo(ROW_COUNTS.contents)))
    // Adds the long posts to the set, so one that was already drawn isn't inserted twice.
    if (i === 1) for (let long = 0; long < LONG_POST_COUNT; long++) contents.add(ROW_COUNTS.contents - long)
    for (const content_id of contents) db.insert('topic_content', { topic_id: i, content_id })
  })
}

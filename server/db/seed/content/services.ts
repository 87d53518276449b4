/*
 * Publishes the demo tours, visas and activities under ids counted up from a fixed start per type,
 * then adds what depends on those ids: price variants, tickets and reviews. Tours and visas share
 * `addProduct`, which merges their own columns with the common ones, while activities go to
 * `publish` directly. Prices arrive in yuan and are stored in fen. Content has to be inserted
 * before its tickets and reviews, because both read it back from the database.
 */
import { randomInt } from 'node:crypto'
import type { Context } from '../../../context'
import { dateText, timeText } from '../../../http/time'
import { CHOICE } from '../../../services/choices'
import { choiceId } from '../choices'
import { addComment } from '../insert'
import { ACTIVITIES, type Activity } from './activities'
import { BY } from './authors'
import { type Tour, TOURS, type Visa, VISAS } from './products'
import { crowd, FIRST, HOUR, idOf, publish } from './publish'
import { REVIEWS } from './reviews'

const DAY = 24 * HOUR
const FEN = 100

/** Tours, visas and activities, with their prices, participants and reviews. */
export function addServices(context: Context): void {
  TOURS.forEach((tour, i) => addTour(context, tour, i))
  VISAS.forEach((visa, i) => addVisa(context, visa, i))
  ACTIVITIES.forEach((activity, i) => addActivity(context, activity, i))
  // Runs last, since reviewed content is found by its title and its pictures are read from the
  // stored row.
  addReviews(context)
}

const SUPPLIER = { gongyingshang: '海棠商旅服务', gongyingshangphone: '021-00000005' }

function addTour(context: Context, tour: Tour, i: number): void {
  const start = context.now() + tour.leaves * DAY
  addProduct(context, 11, FIRST.tour + i, tour, {
    start_at: start,
    end_at: start + tour.days * DAY,
    data: {
      ...SUPPLIER,
      groupchuxingtime: `${dateText(start)}至${dateText(start + tour.days * DAY)}`,
      maxnum: tour.seats,
      addnum: 4,
      feein: '往返机票、全程四星酒店、每日早餐、展馆接送、中文领队、展会门票。',
      feenotin: '签证费、午晚餐、个人消费、行李超重费、单房差。',
    },
  })
  const cities = ['上海', '广州']
  const rooms = [['双床房', 1] as const, ['大床房', 1.18] as const]
  // Two cities times two rooms give four variants. A tour at 10000 yuan costs 10000 and 11800 from
  // the first city, 10300 and 12100 from the second. The surcharge is added after rounding, so the
  // room factor doesn't raise it.
  for (const [n, departure] of cities.entries())
    for (const [room, factor] of rooms)
      addSku(context, FIRST.tour + i, departure, room, Math.round(tour.price * factor) + n * 300, tour.seats)
}

function addVisa(context: Context, visa: Visa, i: number): void {
  addProduct(context, 12, FIRST.visa + i, visa, {
    data: {
      ...SUPPLIER,
      visatype: visa.kind,
      visamianshizhiwen: visa.interview,
      visayouxiaoqi: visa.valid,
      visatingliutianshu: visa.stay,
      visarujingcishu: visa.entries,
      visadingdanyouxiaoqi: '下单后90天',
      visasoulidiqu: '全国受理',
      files: [
        { filename: '护照', filetype: '原件', filenum: 1, fileinfo: '有效期六个月以上', feidemo: '' },
        { filename: '白底照片', filetype: '原件', filenum: 2, fileinfo: '35×45 毫米', feidemo: '' },
        { filename: '营业执照', filetype: '复印件', filenum: 1, fileinfo: '加盖公章', feidemo: '' },
      ],
    },
  })
  addSku(context, FIRST.visa + i, '标准办理', null, visa.price, 500)
  addSku(context, FIRST.visa + i, '加急办理', null, visa.price + 300, 100)
  // Visas at even positions get a third variant: a price of 900 gives 900, 1200 and 1480 yuan.
  if (i % 2 === 0) addSku(context, FIRST.visa + i, '加急 + 材料代整理', null, visa.price + 580, 100)
}

/**
 * The order of the spreads matters: `row` may replace the common columns, and the fields for
 * `state` come last so that they win over both. Without a matching state, the spread of `false`
 * adds nothing.
 */
function addProduct(context: Context, kind: 11 | 12, id: number, product: Tour | Visa, row: object): void {
  const { title, text, imgs, country, price, by = 'travel', state } = product
  // Age and likes derive from the id, so they vary but repeat in a new database. Id 103 gives 120
  // + 3 * 9 = 147 hours and 20 + 1751 % 60 = 31 likes. Products with a `state` get no likes.
  publish(context, {
    id,
    kind,
    user_id: BY[by],
    hoursAgo: 24 * 5 + (id % 50) * 9,
    title,
    text,
    imgs,
    likes: state ? 0 : 20 + ((id * 17) % 60),
    row: {
      city: null,
      region_id: choiceId(context.db, CHOICE.region, country),
      price: price * FEN,
      ...row,
      ...(state === 'in review' && { status: 1, published_at: null }),
      ...(state === 'rejected' && {
        status: 3,
        published_at: null,
        remark: '请补充行程与费用说明后重新提交',
      }),
    },
  })
}

/**
 * Expects yuan and converts to fen itself, so callers must not pass a converted price.
 */
const addSku = (
  { db }: Context,
  content_id: number,
  name: string,
  item: string | null,
  yuan: number,
  stock: number,
): number => db.insert('skus', { content_id, name, item, price: yuan * FEN, stock })

function addActivity(context: Context, activity: Activity, i: number): void {
  const { db, now } = context
  const { by, title, category, tag, text, img, place, from, hours, seats, joined, fee = 0 } = activity
  const id = FIRST.activity + i
  // Rounds to the nearest half hour: 14:10 becomes 14:00 and 14:20 becomes 14:30. A negative
  // `from` puts the start in the past.
  const start = Math.round((now() + from * HOUR) / (HOUR / 2)) * (HOUR / 2)
  // The age is at least 48 hours, which keeps it above the 36 hours of the tickets. With `from` at
  // -100 it grows to 160, still 60 hours before the start.
  publish(context, {
    id,
    kind: 50,
    user_id: BY[by],
    hoursAgo: Math.max(48, 60 - from),
    title,
    text,
    imgs: [img],
    likes: Math.min(90, joined * 2),
    row: {
      place,
      address: place,
      lat: 31.19 + i / 200,
      lng: 121.3 + ((i * 7) % 14) / 100,
      start_at: start,
      end_at: start + hours * HOUR,
      cat_id: choiceId(db, CHOICE.activity, category),
      price: fee * FEN,
      data: {
        tags: String(choiceId(db, CHOICE.activity, tag)),
        tagNames: tag,
        deadline: timeText(start - 2 * HOUR).slice(0, 16),
        maxPeople: seats,
        feeType: Number(fee > 0),
        cancelPolicy: '开始前 24 小时可免费取消。',
        disclaimer: '请注意人身与财物安全，听从现场工作人员安排。',
        ishot: Number(joined > 25),
      },
    },
  })
  // Asks for one person more than needed, because the host may be among them and is removed. If
  // the host isn't, the slice below drops the surplus.
  const guests = crowd(title, joined + 1).filter((guest) => guest !== BY[by])
  for (const guest of guests.slice(0, joined)) {
    // Negative once the activity has ended: -5 + 3 gives "used", while -2 + 3 is still running and
    // gives "open".
    addTicket(context, id, guest, from + hours < 0 ? 'used' : 'open')
  }
}

/** One person's place in an activity, as a ticket of the wallet. */
export function addTicket({ db, now }: Context, activityId: number, buyer: number, status: string): number {
  // Title, price and seller are copied from the activity into the order. Both the activity and the
  // buyer must already exist, as there is no fallback for a missing row.
  const { user_id, title, price } = db.get<{ user_id: number; title: string; price: number }>(
    'SELECT user_id, title, price FROM content WHERE id = ?',
    activityId,
  )!
  const { nickname, phone } = db.get<{ nickname: string; phone: string }>(
    'SELECT nickname, phone FROM users WHERE id = ?',
    buyer,
  )!
  return db.insert('orders', {
    no: ticketNumber(),
    kind: 'signup',
    buyer_id: buyer,
    seller_id: user_id,
    content_id: activityId,
    title,
    qty: 1,
    unit: price,
    total: price,
    status,
    people: [{ name: nickname, phone: phone ?? '' }],
    created_at: now() - 36 * HOUR,
  })
}

/** Fifteen digits that nobody guesses: whoever names them may see the ticket. */
const ticketNumber = (): string =>
  String(randomInt(1, 10)) + Array.from({ length: 14 }, () => randomInt(10)).join('')

function addReviews(context: Context): void {
  for (const [title, opinions] of Object.entries(REVIEWS)) {
    const contentId = idOf(context, title)
    const pictures = context.db.value<string>('SELECT imgs FROM content WHERE id = ?', contentId)!.split(';')
    // The added question mark gives `crowd` a different text than `addActivity` passes for the
    // same title.
    const guests = crowd(`${title}?`, opinions.length)
    // Opinions 1, 5, 9 and so on carry a picture of the content; with three pictures, opinion 5
    // shows the one at index 2. Ages are 4, 9, 14 hours, so the first opinion is the newest.
    opinions.forEach(([score, body], i) =>
      addComment(context, {
        kind: 'review',
        content_id: contentId,
        user_id: guests[i],
        score,
        body,
        imgs: i % 4 === 1 ? pictures[i % pictures.length] : '',
        city: '上海市',
        created_at: context.now() - (4 + i * 5) * HOUR,
      }),
    )
  }
}

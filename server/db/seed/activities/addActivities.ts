/*
 * Fills the database with the sample activities and their sign-ups. Each activity is stored first;
 * then sampled users get orders through `addTicket`, which reads seller, title, price and start
 * back from the stored row, so this order matters. Times are relative to the current day, so the
 * samples don't age.
 */
import { HOUR_MS } from '#shared/durations'
import { toFen } from '#shared/money'
import type { Context } from '../../../context'
import { dayStart, timeText } from '../../../time'
import { orderNumber } from '../../../services/orders/number'
import { CHOICE } from '../../../services/choices'
import type { ContentRow } from '../../../services/content/content'
import { KIND } from '../../../services/content/kinds'
import { AUTHOR_IDS } from '../authors'
import { choiceId } from '../choices'
import { sampleUsers, FIRST_IDS, addPublished } from '../publish'
import { ACTIVITIES, type Activity, VENUE_COORDINATES } from './activities'

/** Adds activities with their guests. */
export function addActivities(context: Context): void {
  ACTIVITIES.forEach((activity, i) => addActivity(context, activity, i))
}

function addActivity(context: Context, activity: Activity, i: number): void {
  const { db, now } = context
  const {
    by,
    title,
    category,
    tag,
    text,
    img,
    more = [],
    place,
    city = '上海市',
    day,
    at,
    hours,
    seats,
    joined,
    fee = 0,
  } = activity
  // The id follows from the position in `ACTIVITIES`: reordering that list gives activities other
  // ids.
  const id = FIRST_IDS.activity + i
  // Day 1 at 14 is 38 hours after `dayStart(now())`.
  const start = dayStart(now()) + (24 * day + at) * HOUR_MS
  const end = start + hours * HOUR_MS
  // The age is 60 hours for day 1, and at least 48 from day 2 on. Likes grow with the guests: 30
  // joined give 4 + 15 = 19, and 45 is the limit.
  addPublished(context, {
    id,
    kind: KIND.activity,
    user_id: AUTHOR_IDS[by],
    hoursAgo: Math.max(48, 84 - 24 * day),
    title,
    text,
    imgs: [img, ...more],
    likes: Math.min(45, 4 + Math.ceil(joined / 2)),
    row: {
      place,
      address: place,
      city,
      ...pointOf(place),
      start_at: start,
      end_at: end,
      cat_id: choiceId(db, CHOICE.activity, category),
      price: toFen(fee),
      data: {
        tags: String(choiceId(db, CHOICE.activity, tag)),
        tagNames: tag,
        deadline: timeText(start - 2 * HOUR_MS).slice(0, 16),
        maxPeople: seats,
        feeType: Number(fee > 0),
        cancelPolicy: '开始前 24 小时可免费取消。',
        disclaimer: '请注意人身与财物安全，听从现场工作人员安排。',
        ishot: Number(joined > 25),
      },
    },
  })
  // Asks for one user more than needed, since the host may be among them and can't be a guest. If
  // the host isn't, `slice` drops the extra one.
  const guests = sampleUsers(title, joined + 1).filter((guest) => guest !== AUTHOR_IDS[by])
  for (const guest of guests.slice(0, joined)) {
    addTicket(context, id, guest, end < now() ? 'used' : 'open')
  }
}

/**
 * Takes the first known venue whose name occurs in the place. An unlisted venue throws, so a new
 * activity may need an entry in `VENUE_COORDINATES`.
 */
function pointOf(place: string): { lat: number; lng: number } {
  const name = Object.keys(VENUE_COORDINATES).find((known) => place.includes(known))
  if (!name) throw new Error(`no point for "${place}"`)
  const [lat, lng] = VENUE_COORDINATES[name]
  return { lat, lng }
}

/** Signs a user up for an activity, with a ticket. */
export function addTicket({ db, now }: Context, activityId: number, buyer: number, status: string): number {
  // The activity and the buyer must be stored already; `!` checks nothing at runtime.
  const { user_id, title, price, start_at } = db.get<
    Pick<ContentRow, 'user_id' | 'title' | 'price' | 'start_at'>
  >('SELECT user_id, title, price, start_at FROM content WHERE id = ?', activityId)!
  const { nickname, phone } = db.get<{ nickname: string; phone: string }>(
    'SELECT nickname, phone FROM users WHERE id = ?',
    buyer,
  )!
  // "used" is no stored status: such an order is `open` with `used_at` set to the start. The order
  // is dated 24 to 47 hours before now or the start, whichever is earlier; buyer 5 gets 24 + 35 %
  // 24 = 35 hours.
  return db.insert('orders', {
    no: orderNumber(),
    kind: 'signup',
    buyer_id: buyer,
    seller_id: user_id,
    content_id: activityId,
    title,
    qty: 1,
    unit: price ?? 0,
    total: price ?? 0,
    status: status === 'used' ? 'open' : status,
    used_at: status === 'used' ? start_at : null,
    changed_at: status === 'refunded' ? start_at : null,
    people: [{ name: nickname, phone: phone ?? '' }],
    created_at: Math.min(now(), start_at!) - (24 + ((buyer * 7) % 24)) * HOUR_MS,
  })
}

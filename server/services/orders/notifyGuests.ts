import { periodTime } from '#shared/activityTime'
import { distanceKm, type Point } from '#shared/distance'
import { NOTICE } from '#shared/messages'
import { timeText } from '../../time'
import { type ContentRow, firstPicture, linkToContent } from '../content/content'
import { KIND, PRODUCTS } from '../content/kinds'
import { titled } from '../noticeTexts'
import { addEssentialNotices } from '../notices'
import { callOffOrders, notifyRedated, resumeOrders } from './calledOff'
import type { TransitionContext } from './transitions'

const isAhead = ({ now }: TransitionContext, { end_at }: ContentRow): boolean =>
  end_at === null || end_at > now()

/** The dates and place that guests and buyers know. */
type KnownEvent = Pick<ContentRow, 'start_at' | 'end_at' | 'zone' | 'place' | 'address' | 'lat' | 'lng'>

/**
 * Call it after each change or publication of an event or tour, with the row `before`. Tells guests and buyers if dates
 * or place differ from those they know. Exhibitions and tours are edited offline: their changes are announced once, when
 * they are public again.
 */
export function notifyMoved(context: TransitionContext, before: ContentRow): void {
  const { db } = context
  const after = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', before.id)!
  const known: ContentRow = { ...before, ...(JSON.parse(before.told ?? '{}') as Partial<KnownEvent>) }
  const isEditedOffline = after.kind !== KIND.activity && !after.public
  if (isEditedOffline) {
    if (before.published_at !== null && before.told === null) rememberKnown(context, before)
    return
  }

  if (before.told) db.run('UPDATE content SET told = NULL WHERE id = ?', after.id)
  const time = timeOf(after) === timeOf(known) ? '' : timeOf(after)
  if (after.kind === KIND.groupTour) {
    if (time) notifyRedated(context, after.id, time)
  } else if (isAhead(context, known)) notifyEventMoved(context, after, time, newPlace(known, after))
}

function rememberKnown({ db }: TransitionContext, before: KnownEvent & { id: number }): void {
  const { id, start_at, end_at, zone, place, address, lat, lng } = before
  const known: KnownEvent = { start_at, end_at, zone, place, address, lat, lng }
  db.run('UPDATE content SET told = ? WHERE id = ?', JSON.stringify(known), id)
}

/** After a move, unused tickets can be returned until the end. `time` and `place` are "" if they are the same. */
function notifyEventMoved(context: TransitionContext, event: ContentRow, time: string, place: string): void {
  const changes = [time && `时间改为${time}`, place && `地点改为${place}`].filter(Boolean).join('，')
  if (!changes) return

  context.db.run(
    "UPDATE orders SET moved = 1 WHERE content_id = ? AND kind IN('signup', 'ticket') AND status = 'open'",
    event.id,
  )
  const textFor = ({ tickets }: Guest): string =>
    `${changes}${tickets ? `，如不便参加，${event.kind === KIND.activity ? '活动' : '展会'}结束前未验票的都可以退票` : ''}`
  notifyGuests(context, event, textFor, () => linkToContent(event), event.user_id)
}

export function notifyCancelled(context: TransitionContext, cancelled: ContentRow): void {
  if (PRODUCTS.includes(cancelled.kind))
    return callOffOrders(context, 'content_id', cancelled.id, 'cancelled')
  if (!isAhead(context, cancelled)) return
  const textFor = ({ fee }: Guest): string => `已取消${fee ? '，如已付费请联系主办方退款' : ''}`
  notifyGuests(context, cancelled, textFor, bookingPage, cancelled.user_id)
}

/** The guest's tickets, or their booths if they have no ticket. */
const bookingPage = ({ hasTicket }: Guest): string =>
  hasTicket ? '/pages/mine/piaojia' : '/pages/create/orderlist?type=booth'

/** What guests are told about the organiser's account. */
const SELLER_NEWS = {
  sellerGone: '的发布者已注销账号',
  suspended: '的发布者已被平台停用',
  restored: '的发布者已恢复服务，您的预订继续有效',
}

/**
 * Notifies buyers and guests that the seller's account is deleted or suspended, closes unpaid orders, and lets guests
 * return tickets. `keepsContent`: exhibitions and activities stay public.
 */
export function notifySellerGone(
  context: TransitionContext,
  sellerId: number,
  reason: 'sellerGone' | 'suspended',
  keepsContent: boolean,
): void {
  const { db, now } = context
  callOffOrders(context, 'seller_id', sellerId, reason)
  db.run(
    `UPDATE orders SET moved = 1 WHERE seller_id = :sellerId AND kind IN('signup', 'ticket') AND status = 'open'
     AND EXISTS(SELECT 1 FROM content WHERE id = content_id AND ifnull(end_at, :now) >= :now)`,
    { sellerId, now: now() },
  )
  notifySellersGuests(context, sellerId, ({ tickets }) =>
    keepsContent ? `${SELLER_NEWS[reason]}${tickets ? '，可随时退票' : ''}` : '已取消',
  )
}

/** Notifies buyers and guests that the seller's account is no longer suspended. */
export function notifySellerRestored(context: TransitionContext, sellerId: number): void {
  resumeOrders(context, sellerId)
  notifySellersGuests(context, sellerId, () => SELLER_NEWS.restored)
}

/** Guests of all the seller's events that aren't over, with one notice for each event. */
function notifySellersGuests(
  context: TransitionContext,
  sellerId: number,
  textFor: (guest: Guest) => string,
): void {
  const { db, now } = context
  const events = db.all<ContentRow>(
    `SELECT * FROM content WHERE user_id = :sellerId AND kind IN(${KIND.activity}, ${KIND.exhibition}) AND deleted_at IS NULL AND sold > 0
       AND ifnull(end_at, :now) >= :now`,
    { sellerId, now: now() },
  )
  for (const event of events) notifyGuests(context, event, textFor, bookingPage)
}

/**
 * Notifies the sellers when a buyer has deleted their account and can't ask for refunds in the app any more.
 */
export function notifyBuyerGone(context: TransitionContext, buyerId: number): void {
  const orders = context.db.all<{ id: number; seller_id: number; title: string; imgs: string }>(
    `SELECT o.id, o.seller_id, o.title, c.imgs FROM orders o JOIN content c ON c.id = o.content_id
     WHERE o.buyer_id = ? AND o.kind = 'product' AND o.status IN('open', 'refunding')`,
    buyerId,
  )
  const notices = orders.map(({ id, seller_id, title, imgs }) => ({
    user_id: seller_id,
    type: NOTICE.system,
    title: '订单通知' as const,
    content: `${titled(title)}的买家已注销账号，如需确认行程或退款，请致电订单中的联系人`,
    link: `/pages/create/orderinfo?orderId=${id}`,
    img: firstPicture({ imgs }),
  }))
  void addEssentialNotices(context, notices)
}

/** Makes the guests' apps reload the tickets that they keep for offline use, even if no notice is sent. */
const refreshOrders = ({ pushFrame }: TransitionContext, guests: { user_id: number }[]): void =>
  guests.forEach(({ user_id }) => pushFrame(user_id, { type: 'order' }))

/** The displayed time. Exhibitions last whole days. */
function timeOf({ kind, start_at, end_at, zone }: ContentRow): string {
  const [start, end] = [start_at, end_at].map((ms) => timeText(ms, zone))
  return kind === KIND.activity
    ? periodTime(start.slice(0, 16), end.slice(0, 16))
    : [start, end]
        .filter(Boolean)
        .map((time) => time.slice(0, 10))
        .join('至')
}

const placeOf = ({ place, address }: ContentRow): string => place || address || ''

/** Minimum distance of a move. Below it, only the marker on the map was corrected. */
const MIN_MOVE_KM = 0.1

/**
 * The new place, or "" if it is the same. A hotel chain has one name in many places, so address and position
 * count, too.
 */
function newPlace(before: ContentRow, after: ContentRow): string {
  const place = placeOf(after)
  if (place !== placeOf(before)) return place

  const isElsewhere = before.address && after.address && before.address !== after.address
  const [from, to] = [pointOf(before), pointOf(after)]
  const isFar = from && to && distanceKm(from, to) > MIN_MOVE_KM
  if (!isElsewhere && !isFar) return ''
  return after.address && after.address !== place
    ? `${place}（${after.address}）`
    : `${place}（地图位置有变动）`
}

const pointOf = ({ lat, lng }: ContentRow): Point | null =>
  lat === null || lng === null ? null : { latitude: lat, longitude: lng }

interface Guest {
  user_id: number
  /** Total price of the guest's tickets, in fen. */
  fee: number
  /** Number of tickets that can be returned. */
  tickets: number
  /** 1: the guest has a ticket, perhaps a used one. */
  hasTicket: number
}

/** Also tells guests who have been checked in: events may last for days. `actor_id`: the user who changed the event. */
function notifyGuests(
  context: TransitionContext,
  content: ContentRow,
  textFor: (guest: Guest) => string,
  linkFor: (guest: Guest) => string,
  actor_id?: number,
): void {
  const guests = context.db.all<Guest>(
    `SELECT buyer_id AS user_id, sum(total) AS fee, max(kind <> 'booth') AS hasTicket,
       sum(kind <> 'booth' AND status = 'open' AND used_at IS NULL) AS tickets FROM orders
     WHERE content_id = ? AND kind IN('signup', 'ticket', 'booth') AND status IN('open', 'used') GROUP BY buyer_id`,
    content.id,
  )
  const notices = guests.map((guest) => ({
    user_id: guest.user_id,
    type: content.kind === KIND.activity ? NOTICE.activity : NOTICE.system,
    title: '变更通知' as const,
    actor_id,
    content: `${titled(content.title)}${textFor(guest)}`,
    link: linkFor(guest),
    img: firstPicture(content),
  }))
  refreshOrders(context, notices)
  void addEssentialNotices(context, notices)
}

import { periodTime } from '#shared/activityTime'
import { distanceKm, type Point } from '#shared/distance'
import { NOTICE } from '#shared/messages'
import type { Context } from '../../context'
import { timeText } from '../../time'
import { type ContentRow, firstPicture, linkToContent } from '../content/content'
import { KIND } from '../content/kinds'
import { addEssentialNotices } from '../notices'

const isAhead = ({ now }: Context, { end_at }: ContentRow): boolean => end_at === null || end_at > now()

/**
 * Notifies the guests of an upcoming event if its time or place differs from `before`. They can then return
 * activity tickets until the end.
 */
export function notifyMoved(context: Context, before: ContentRow): void {
  const { db } = context
  const after = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', before.id)!
  const time = timeOf(after)
  const place = newPlace(before, after)
  const changes = [time && time !== timeOf(before) && `时间改为${time}`, place && `地点改为${place}`].filter(
    Boolean,
  )
  if (!changes.length || !isAhead(context, before)) return

  const tickets = "content_id = ? AND kind = 'signup' AND status = 'open'"
  if (db.run(`UPDATE orders SET moved = 1 WHERE ${tickets}`, after.id))
    changes.push('如不便参加，活动结束前未验票的都可以退票')
  notifyGuests(context, after, () => changes.join('，'), linkToContent(after))
}

export function notifyCancelled(context: Context, cancelled: ContentRow): void {
  if (!isAhead(context, cancelled)) return
  const textFor = (fee: number): string => `已取消${fee ? '，如已付费请联系主办方退款' : ''}`
  notifyGuests(
    context,
    cancelled,
    textFor,
    cancelled.kind === KIND.activity ? '/pages/mine/piaojia' : undefined,
  )
}

/** Notifies buyers with open orders that the seller's account is deleted, and lets them return tickets. */
export function notifySellerGone(context: Context, sellerId: number, keepsContent: boolean): void {
  const { db, now } = context
  db.run(
    `UPDATE orders SET moved = 1 WHERE seller_id = :sellerId AND kind = 'signup' AND status = 'open'
     AND EXISTS(SELECT 1 FROM content WHERE id = content_id AND ifnull(end_at, :now) >= :now)`,
    { sellerId, now: now() },
  )
  const expected = db.all<{ id: number; kind: string; buyer_id: number; title: string; imgs: string }>(
    `SELECT max(o.id) AS id, o.kind, o.buyer_id, o.title, c.imgs FROM orders o JOIN content c ON c.id = o.content_id
     WHERE o.seller_id = :sellerId AND o.status IN('open', 'refunding')
       AND (o.kind = 'product' OR c.deleted_at IS NULL)
       AND ifnull(CASE o.kind WHEN 'product' THEN o.returns_at ELSE c.end_at END, :now) >= :now
     GROUP BY o.buyer_id, o.content_id`,
    { sellerId, now: now() },
  )
  const notices = expected.map(({ id, kind, buyer_id, title, imgs }) => {
    const isTicket = kind === 'signup'
    const isOrder = kind === 'product'
    const hint = isOrder ? '，如需退款请在订单中申请' : isTicket ? '，可随时退票' : ''
    return {
      user_id: buyer_id,
      type: isTicket ? NOTICE.activity : NOTICE.system,
      content: `《${title}》${isOrder || keepsContent ? `的发布者已注销账号${hint}` : '已取消'}`,
      link: isOrder ? `/pages/create/orderinfo?orderId=${id}` : isTicket ? '/pages/mine/piaojia' : undefined,
      img: firstPicture({ imgs }),
    }
  })
  refreshOrders(context, notices)
  void addEssentialNotices(context, notices)
}

/**
 * Notifies the sellers when a buyer has deleted their account and can't ask for refunds in the app any more.
 */
export function notifyBuyerGone(context: Context, buyerId: number): void {
  const orders = context.db.all<{ id: number; seller_id: number; title: string; imgs: string }>(
    `SELECT o.id, o.seller_id, o.title, c.imgs FROM orders o JOIN content c ON c.id = o.content_id
     WHERE o.buyer_id = ? AND o.kind = 'product' AND o.status IN('open', 'refunding')`,
    buyerId,
  )
  const notices = orders.map(({ id, seller_id, title, imgs }) => ({
    user_id: seller_id,
    type: NOTICE.system,
    content: `《${title}》的买家已注销账号，如需确认行程或退款，请致电订单中的联系人`,
    link: `/pages/create/orderinfo?orderId=${id}`,
    img: firstPicture({ imgs }),
  }))
  void addEssentialNotices(context, notices)
}

/** Makes the guests' apps reload the tickets that they keep for offline use, even if no notice is sent. */
const refreshOrders = ({ pushFrame }: Context, guests: { user_id: number }[]): void =>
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

function notifyGuests(
  context: Context,
  content: ContentRow,
  textFor: (fee: number) => string,
  link: string | undefined,
): void {
  const guests = context.db.all<{ user_id: number; fee: number }>(
    `SELECT buyer_id AS user_id, sum(total) AS fee FROM orders
     WHERE content_id = ? AND kind IN('signup', 'ticket', 'booth') AND status = 'open' GROUP BY buyer_id`,
    content.id,
  )
  const notices = guests.map(({ user_id, fee }) => ({
    user_id,
    type: content.kind === KIND.activity ? NOTICE.activity : NOTICE.system,
    actor_id: content.user_id,
    content: `《${content.title}》${textFor(fee)}`,
    link,
    img: firstPicture(content),
  }))
  refreshOrders(context, notices)
  void addEssentialNotices(context, notices)
}

import { distanceKm, type Point } from '#shared/distance'
import { textLength, truncate } from '#shared/characters'
import { HOUR_MS } from '#shared/durations'
import { NOTICE, type NoticeType } from '#shared/messages'
import { type ContentRow, firstPicture, linkToContent } from '../content/content'
import { KIND, PRODUCTS } from '../content/kinds'
import { named, titled } from '../noticeTexts'
import { addEssentialNotices } from '../notices'
import { callOffOrders, offerRefundsForNewDates, resumeOrders } from './calledOff'
import { knownEvent, placeOf, rememberKnown, timeOf } from './knownEvents'
import { isOver } from './periods'
import { ANYTIME, extendRefunds, NOTICE_PERIOD_MS } from './refundRights'
import type { TransitionContext } from './transitions'

const TICKETS_OF_EVENT = "content_id = :id AND kind IN('signup', 'ticket') AND status = 'open'"

/**
 * Call it after each change or publication of an event or tour, with the row `before`. If dates or place differ from those
 * that guests and buyers know, they are told, and may have their money back. Changes that are made offline are announced
 * once, when the event is public again.
 */
export function updateBookings(context: TransitionContext, before: ContentRow): void {
  const { db } = context
  const after = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', before.id)!
  if (!after.public) return rememberKnown(context, before)

  const known = knownEvent(before)
  if (before.told) db.run('UPDATE content SET told = NULL WHERE id = ?', after.id)
  const time = timeOf(after) === timeOf(known) ? '' : timeOf(after)
  if (after.kind === KIND.groupTour) {
    if (time) offerRefundsForNewDates(context, after.id, time)
  } else if (known.deleted_at !== null) notifyRevived(context, after)
  else if (!isOver(known, context.now())) offerReturnsAfterMove(context, after, time, newPlace(known, after))
}

/** After a move, unused tickets can be returned until the end. `time` and `place` are "" if they are the same. */
function offerReturnsAfterMove(
  context: TransitionContext,
  event: ContentRow,
  time: string,
  place: string,
): void {
  const changes = [time && `时间改为${time}`, place && `地点改为${place}`].filter(Boolean).join('，')
  if (!changes) return

  extendRefunds(context, event.end_at ?? ANYTIME, TICKETS_OF_EVENT, { id: event.id })
  const organiser = context.db.value<string>('SELECT nickname FROM users WHERE id = ?', event.user_id)!
  const retold = withdrawRecentNews(context, event)
  const newsFor = ({ user_id, hasBlocked }: Guest): string => {
    if (hasBlocked) return MOVED
    const news = retold.has(user_id) ? `更新了安排：${planOf(event)}` : `将${changes}`
    return `的发布者${named(organiser)}${news}`
  }
  const textFor = (guest: Guest): string =>
    `${newsFor(guest)}${guest.tickets ? `，如不便参加，${event.kind === KIND.activity ? '活动' : '展会'}结束前未验票的都可以退票` : ''}`
  notifyGuests(context, event, textFor, () => linkToContent(event), event.user_id)
}

/** Changes within this time are told in a single notice, with the latest plan. */
const RETOLD_MS = HOUR_MS

/** Deletes what guests were told of the event's plan a short while ago, and returns these guests. */
function withdrawRecentNews({ db, now }: TransitionContext, event: ContentRow): Set<number> {
  const told = db.all<{ user_id: number }>(
    `DELETE FROM notices WHERE user_id IN (SELECT buyer_id FROM orders WHERE content_id = :id) AND type = :type
       AND title = '变更通知' AND created_at > :since AND (link = :link OR instr(content, :moved) = 1)
     RETURNING user_id`,
    {
      id: event.id,
      type: noticeTypeOf(event),
      since: now() - RETOLD_MS,
      link: linkToContent(event),
      moved: subjectOf(event, true) + MOVED,
    },
  )
  return new Set(told.map(({ user_id }) => user_id))
}

const planOf = (event: ContentRow): string =>
  [`时间为${timeOf(event)}`, placeOf(event) && `地点为${quotedPlace(placeOf(event))}`]
    .filter(Boolean)
    .join('，')

/** The activity was cancelled because it was offline at its start, and is public again. */
function notifyRevived(context: TransitionContext, event: ContentRow): void {
  if (isOver(event, context.now())) return
  const textFor = ({ tickets, hasBlocked }: Guest): string =>
    `恢复举行${hasBlocked ? '' : `，${planOf(event)}`}${tickets ? '，如不便参加，可随时退票' : ''}`
  notifyGuests(context, event, textFor, () => linkToContent(event), event.user_id)
}

/**
 * Call it for deleted content. Unless it is over, this closes unpaid orders, lets guests return their tickets, and tells
 * them.
 */
export function callOffBookings(context: TransitionContext, deleted: ContentRow): void {
  if (PRODUCTS.includes(deleted.kind)) return callOffOrders(context, 'content_id', deleted.id, 'cancelled')
  const known = knownEvent(deleted)
  if (known.deleted_at === null && !isOver(known, context.now())) cancelEvent(context, deleted)
}

function cancelEvent(context: TransitionContext, event: ContentRow): void {
  extendRefunds(context, ANYTIME, TICKETS_OF_EVENT, { id: event.id })
  const textFor = ({ fee, booths }: Guest): string =>
    `已取消${fee || booths ? '，如已付费请联系主办方退款' : ''}`
  notifyGuests(context, event, textFor, bookingPage, event.user_id)
}

/**
 * Cancels activities that are still offline at their start: nobody else would tell the guests. If some have been checked
 * in, the organiser only wanted to end the sign-ups.
 */
export function cancelMissedActivities(context: TransitionContext): void {
  const { db, now } = context
  const missed = db.all<ContentRow>(
    `SELECT * FROM content c WHERE told ->> 'start_at' <= :now AND told ->> 'offline_at' < told ->> 'start_at'
       AND told ->> 'deleted_at' IS NULL AND kind = ${KIND.activity} AND public = 0 AND deleted_at IS NULL AND sold > 0
       AND NOT EXISTS(SELECT 1 FROM orders WHERE content_id = c.id AND kind = 'signup' AND status = 'used')`,
    { now: now() },
  )
  for (const activity of missed)
    db.transaction(() => {
      db.run("UPDATE content SET told = json_set(told, '$.deleted_at', ?) WHERE id = ?", now(), activity.id)
      cancelEvent(context, activity)
      const notice = {
        user_id: activity.user_id,
        type: NOTICE.activity,
        title: '变更通知' as const,
        content: `${titled(activity.title)}到开始时间仍未上架，已自动取消，已报名的人可以退票`,
        link: linkToContent(activity),
        img: firstPicture(activity),
      }
      void addEssentialNotices(context, [notice])
    })
}

/** The guest's tickets, or their booths if they have no ticket. */
const bookingPage = ({ hasTicket }: Guest): string =>
  hasTicket ? '/pages/mine/piaojia' : '/pages/create/orderlist?type=booth'

/** Texts for guests about the organiser's account. */
const SELLER_NEWS = {
  sellerGone: '的发布者已注销账号',
  suspended: '的发布者已被平台停用',
}

/**
 * The seller's account is deleted or suspended: closes unpaid orders, lets guests return their tickets, and tells them.
 * `keepsContent`: exhibitions and activities stay public.
 */
export function callOffSales(
  context: TransitionContext,
  sellerId: number,
  reason: 'sellerGone' | 'suspended',
  keepsContent: boolean,
): void {
  callOffOrders(context, 'seller_id', sellerId, reason)
  for (const event of sellersEvents(context, sellerId)) {
    extendRefunds(context, ANYTIME, TICKETS_OF_EVENT, { id: event.id })
    const textFor = ({ tickets }: Guest): string =>
      keepsContent ? `${SELLER_NEWS[reason]}${tickets ? '，可随时退票' : ''}` : '已取消'
    notifyGuests(context, event, textFor, bookingPage)
  }
}

/**
 * The seller's account is no longer suspended: resumes the orders, and tells buyers and guests. They were told that they
 * can return their tickets: until the event's end, or at any time if it has begun meanwhile or begins within a day.
 */
export function resumeSales(context: TransitionContext, sellerId: number): void {
  resumeOrders(context, sellerId)
  const { db, now } = context
  for (const event of sellersEvents(context, sellerId)) {
    const { start_at, end_at } = knownEvent(event)
    const isSoon = (start_at ?? 0) - now() < NOTICE_PERIOD_MS
    const until = isSoon ? ANYTIME : (end_at ?? ANYTIME)
    db.run(`UPDATE orders SET refund_until = :until WHERE ${TICKETS_OF_EVENT}`, { id: event.id, until })
    const advice = isSoon ? '也可随时退票' : '结束前未验票的也可以退票'
    const textFor = ({ tickets }: Guest): string =>
      `的发布者已恢复服务，您的预订继续有效${tickets ? `，${advice}` : ''}`
    notifyGuests(context, event, textFor, bookingPage)
  }
}

/** The seller's events with guests that are neither over nor cancelled. */
function sellersEvents(context: TransitionContext, sellerId: number): ContentRow[] {
  const events = context.db.all<ContentRow>(
    `SELECT * FROM content WHERE user_id = ? AND kind IN(${KIND.activity}, ${KIND.exhibition}) AND deleted_at IS NULL
       AND sold > 0`,
    sellerId,
  )
  return events.filter((event) => {
    const known = knownEvent(event)
    return known.deleted_at === null && !isOver(known, context.now())
  })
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

/** Minimum distance of a move. Below it, only the marker on the map was corrected. */
const MIN_MOVE_KM = 0.1

/**
 * The new place, or "" if it is the same. A hotel chain has one name in many places, so address and position
 * count, too.
 */
function newPlace(before: ContentRow, after: ContentRow): string {
  const place = placeOf(after)
  if (place !== placeOf(before)) return place && quotedPlace(place)

  const isElsewhere = before.address && after.address && before.address !== after.address
  const [from, to] = [pointOf(before), pointOf(after)]
  const isFar = from && to && distanceKm(from, to) > MIN_MOVE_KM
  if (!isElsewhere && !isFar) return ''
  return after.address && after.address !== place
    ? quotedPlace(place, after.address)
    : `${quotedPlace(place)}（地图位置有变动）`
}

const MAX_PLACE_CHARS = 20

/** Short and in quotes, so that an organiser can't write messages in the app's name. */
function quotedPlace(place: string, address = ''): string {
  const [name, street] = [place, address].map((text) =>
    textLength(text) > MAX_PLACE_CHARS ? `${truncate(text, MAX_PLACE_CHARS)}…` : text,
  )
  return named(street ? `${name}（${street}）` : name)
}

const pointOf = ({ lat, lng }: ContentRow): Point | null =>
  lat === null || lng === null ? null : { latitude: lat, longitude: lng }

interface Guest {
  user_id: number
  /** Total price of the guest's tickets, in fen. */
  fee: number
  /** Number of tickets that can be returned. */
  tickets: number
  /** Number of booths. Their price is agreed outside the app. */
  booths: number
  /** 1: the guest has a ticket, perhaps a used one. */
  hasTicket: number
  /** 1: the guest has blocked the organiser. They learn of changes, but get none of the organiser's texts and pictures. */
  hasBlocked: number
}

const MOVED = '时间或地点有变动，请查看您的预订'

const subjectOf = ({ kind, title }: ContentRow, hasBlocked: boolean): string =>
  hasBlocked ? `您预订的${kind === KIND.activity ? '活动' : '展会'}` : titled(title)

const noticeTypeOf = ({ kind }: ContentRow): NoticeType =>
  kind === KIND.activity ? NOTICE.activity : NOTICE.system

/** Also tells guests who have been checked in: events may last for days. `actor_id`: the user who changed the event. */
function notifyGuests(
  context: TransitionContext,
  content: ContentRow,
  textFor: (guest: Guest) => string,
  linkFor: (guest: Guest) => string,
  actor_id?: number,
): void {
  const guests = context.db.all<Guest>(
    `SELECT buyer_id AS user_id, sum(total) AS fee, sum(kind = 'booth') AS booths, max(kind <> 'booth') AS hasTicket,
       sum(kind <> 'booth' AND status = 'open' AND used_at IS NULL) AS tickets,
       EXISTS(SELECT 1 FROM marks WHERE user_id = buyer_id AND kind = 'block' AND target_id = :organiser) AS hasBlocked
     FROM orders WHERE content_id = :id AND kind IN('signup', 'ticket', 'booth') AND status IN('open', 'used') GROUP BY buyer_id`,
    { id: content.id, organiser: content.user_id },
  )
  const notices = guests.map((guest) => ({
    user_id: guest.user_id,
    type: noticeTypeOf(content),
    title: '变更通知' as const,
    content: `${subjectOf(content, Boolean(guest.hasBlocked))}${textFor(guest)}`,
    ...(guest.hasBlocked
      ? { link: bookingPage(guest) }
      : { actor_id, link: linkFor(guest), img: firstPicture(content) }),
  }))
  refreshOrders(context, notices)
  void addEssentialNotices(context, notices)
}

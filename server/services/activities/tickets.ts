import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { type Page, type Paging, selectPage } from '../../http/paging'
import { fail } from '../../http/reply'
import { dateText, timeText, type TimeZone } from '../../time'
import { DAY_MS } from '#shared/durations'
import type { ActivityRegistrant } from '#shared/signUp'
import { TICKET_STATE } from '#shared/states'
import { firstPicture } from '../content/content'
import { applyTransition } from '../orders/transitions'

/** Period before the start in which tickets can be checked in, but normally no longer refunded. */
const FINAL_PERIOD_MS = DAY_MS

const BATCH_SIZE = 50

interface TicketRow {
  id: number
  no: string
  buyer_id: number
  title: string
  total: number
  status: 'open' | 'used' | 'refunded' | 'cancelled'
  people: string
  /** When `status` last changed. */
  changed_at: number | null
  imgs: string
  place: string | null
  address: string | null
  start_at: number | null
  end_at: number | null
  zone: TimeZone
  deleted_at: number | null
  /** Time or place has changed since the sign-up, or the organiser's account is deleted. */
  moved: number
  /** The activity took place: neither it nor its organiser's account was deleted before its end. */
  over: number
  organiser: number
  category: string | null
}

/** Title, time and place come from the activity, since they may have changed after the sign-up. */
const TICKETS = `
  SELECT o.id, o.no, o.buyer_id, c.title, o.total, o.status, o.people, o.changed_at, o.moved, c.imgs, c.place,
    c.address, c.start_at, c.end_at, c.zone, c.deleted_at, c.user_id AS organiser, type.name AS category,
    ifnull(ifnull(c.end_at, c.start_at) <= coalesce(c.deleted_at, host.deleted_at, :now), 0) AS over
  FROM orders o JOIN content c ON c.id = o.content_id JOIN users host ON host.id = c.user_id
    LEFT JOIN dics type ON type.id = c.cat_id
  WHERE o.kind = 'signup'`

/** A ticket is only cancelled if its holder's account is deleted, so no holder sees that state. */
const STATUS_CODES: Record<TicketRow['status'], number> = {
  ...TICKET_STATE,
  cancelled: TICKET_STATE.refunded,
}

const IS_UNUSABLE = `(o.status <> 'open' OR c.deleted_at IS NOT NULL OR ifnull(ifnull(c.end_at, c.start_at) < :now, 0))`

/** A user's tickets: usable ones, soonest first, then the others, latest first. `category`: a type of activity. */
export const listTickets = (
  { db, now }: Context,
  me: number,
  category: string,
  paging: Paging,
): Page<ReturnType<typeof ticketItem>> =>
  selectPage(
    db,
    // The app sorts its offline copies in the same way.
    `${TICKETS} AND o.buyer_id = :me AND o.buyer_hid = 0 AND (:category = '' OR type.name = :category)
    ORDER BY ${IS_UNUSABLE}, ifnull(c.start_at, 0) * iif(${IS_UNUSABLE}, -1, 1), o.id DESC`,
    { me, category, now: now() },
    paging,
    ticketItem,
  )

export const countUsablePaidTickets = ({ db, now }: Context, me: number): number =>
  db.all(`${TICKETS} AND o.buyer_id = :me AND o.total > 0 AND NOT ${IS_UNUSABLE}`, { me, now: now() }).length

function ticketItem(ticket: TicketRow) {
  return {
    ...commonFields(ticket),
    startTime: timeText(ticket.start_at, ticket.zone).slice(0, 16),
    endTime: timeText(ticket.end_at, ticket.zone).slice(0, 16),
  }
}

const commonFields = (ticket: TicketRow) => ({
  id: ticket.no,
  title: ticket.title,
  coverImage: mediaUrl(firstPicture(ticket)),
  address: ticket.place || ticket.address || '',
  category: ticket.category ?? '',
  status: STATUS_CODES[ticket.status],
  deleted: ticket.deleted_at !== null,
  moved: ticket.moved === 1 && !ticket.over,
  paid: ticket.total > 0,
  startAt: ticket.start_at,
  endAt: ticket.end_at,
  /** Only the names; the other data is for the organiser. */
  visitors: (JSON.parse(ticket.people) as ActivityRegistrant[]).map(({ name }) => ({ name })),
})

export function ticketDetail(context: Context, me: number, no: string) {
  const ticket = ownTicket(context, me, no)
  const times = [ticket.start_at, ticket.end_at].map((time) => timeText(time, ticket.zone).slice(0, 16))
  return { ...commonFields(ticket), activityTime: times.filter(Boolean).join(' ~ ') }
}

/** Refunds a ticket until 24 hours before the start, or later if the activity was moved or deleted. */
export function refundTicket(context: Context, me: number, no: string): void {
  const { db, now } = context
  db.transaction(() => {
    const ticket = ownTicket(context, me, no)
    if (ticket.status === 'refunded') return // repeated after a lost reply
    if (ticket.status === 'used') fail(409, '票券已验票，不能退票')
    if (ticket.over) fail(409, '活动已结束，不能退票')
    const timeLeft = ticket.deleted_at === null ? (ticket.start_at ?? Infinity) - now() : Infinity
    if (timeLeft < FINAL_PERIOD_MS && !ticket.moved) fail(409, '距活动开始不足24小时，不能退票')
    applyTransition(context, ticket.id, 'returnTicket')
  })
}

export function hideTicket(context: Context, me: number, no: string): void {
  const { id, status, end_at, start_at, deleted_at } = ownTicket(context, me, no)
  const isOver = (end_at ?? start_at ?? Infinity) < context.now()
  if (status === 'open' && deleted_at === null && !isOver) fail(409, '请先申请退票')
  context.db.run('UPDATE orders SET buyer_hid = 1 WHERE id = ?', id)
}

/**
 * Cancels a batch of a deleted or suspended account's tickets for activities that aren't over. Returns whether there
 * may be more.
 */
export function voidTickets(
  context: Context,
  userId: number,
  transition: 'voidTicket' | 'voidSuspended' = 'voidTicket',
): boolean {
  const ids = context.db.column<number>(
    `SELECT o.id FROM orders o JOIN content c ON c.id = o.content_id
     WHERE o.buyer_id = :userId AND o.kind = 'signup' AND o.status = 'open' AND ifnull(c.end_at, :now) >= :now
     LIMIT ${BATCH_SIZE}`,
    { userId, now: context.now() },
  )
  context.db.transaction(() => ids.forEach((id) => applyTransition(context, id, transition)))
  return ids.length === BATCH_SIZE
}

/**
 * Checks in a guest, once. An early check-in is refused with the name of the activity, since the organiser
 * may have several.
 */
export function checkInTicket(context: Context, me: number, no: string): void {
  const { db, now } = context
  db.transaction(() => {
    const ticket = findTicket(context, no)
    const { id, title, organiser, status, start_at, end_at, zone, deleted_at } = ticket
    if (organiser !== me) fail(460, '仅活动主办方可以验票')
    if (status === 'used') fail(409, `已于 ${checkInTimeText(ticket, now())} 验票`)
    if (status === 'refunded') fail(409, '票券已退款，无法验票')
    if (status === 'cancelled') fail(409, '持票人已注销账号，票券已失效')
    if (deleted_at !== null) fail(409, '活动已取消，票券已失效')
    if (end_at !== null && end_at <= now()) fail(409, '活动已结束，无法验票')
    if (start_at !== null && start_at - now() > FINAL_PERIOD_MS)
      fail(409, `《${title}》将于 ${dateText(start_at, zone)} 举行，开始前24小时内可验票`)
    applyTransition(context, id, 'checkIn')
  })
}

/** The local check-in time: "14:03", on other days with the date. */
function checkInTimeText({ changed_at, zone }: TicketRow, now: number): string {
  const text = timeText(changed_at, zone)
  return dateText(now, zone) === text.slice(0, 10) ? text.slice(11, 16) : text.slice(5, 16)
}

function ownTicket(context: Context, me: number, no: string): TicketRow {
  const ticket = findTicket(context, no)
  return ticket.buyer_id === me ? ticket : fail(404, NOT_FOUND)
}

const findTicket = ({ db, now }: Context, no: string): TicketRow =>
  db.get<TicketRow>(`${TICKETS} AND o.no = :no`, { no, now: now() }) ?? fail(404, NOT_FOUND)

const NOT_FOUND = '票券不存在'

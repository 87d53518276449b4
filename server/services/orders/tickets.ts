import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import { REFUND_HOURS } from '#shared/refunds'
import { TICKET_STATE } from '#shared/states'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { type Page, type Paging, selectPage } from '../../http/paging'
import { fail } from '../../http/reply'
import { dateText, timeText } from '../../time'
import { findUser } from '../accounts/users'
import { hasJoined } from '../activities/participants'
import { quitGroup } from '../chats/groupMembers'
import { firstPicture } from '../content/content'
import { titled } from '../noticeTexts'
import { type Admission, admits, DOOR_END, doorEnd, isUsed, usedUntil } from './admission'
import { KNOWN_EVENTS, type ShownEvent } from './knownEvents'
import { isOver } from './periods'
import { hasLateRefund, REFUND_RIGHT, type RefundRight } from './refundRights'
import { applyTransition, type OrderRow } from './transitions'

/** Tickets can be checked in from this long before the start. */
const ADMISSION_HOURS = 24

/** A ticket with its event, as guests know it. */
export interface TicketRow
  extends
    Pick<OrderRow, 'id' | 'no' | 'content_id' | 'buyer_id' | 'total' | 'people'>,
    ShownEvent,
    Admission,
    RefundRight {
  /** A sign-up for an activity, or a ticket for an exhibition. */
  kind: 'signup' | 'ticket'
  title: string
  /** "cancelled": it rests (`restingTickets.ts`), or its holder has closed the account. */
  status: 'open' | 'refunded' | 'cancelled'
  deleted_at: number | null
  organiser: number
  category: string | null
}

/**
 * Title, time and place come from the event, since they may have changed after the order. While a ticket rests, its check-in
 * doesn't count.
 */
export const TICKETS = `
  SELECT o.id, o.no, o.kind, o.content_id, o.buyer_id, c.title, o.total, o.status, o.people, ${REFUND_RIGHT},
    iif(o.status = 'cancelled', NULL, o.used_at) AS used_at, c.imgs, c.place, c.address, c.start_at, c.end_at, c.zone, c.deleted_at, c.user_id AS organiser, type.name AS category
  FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id
    LEFT JOIN dics type ON type.id = c.cat_id AND o.kind = 'signup'
  WHERE o.kind IN('signup', 'ticket')`

const IS_UNUSABLE = `(o.status <> 'open' OR c.deleted_at IS NOT NULL OR ifnull(ifnull(${DOOR_END}, c.start_at) < :now, 0))`

const IN_WALLET = "o.buyer_id = :me AND iif(o.kind = 'ticket', o.ticket_hid, o.buyer_hid) = 0"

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
    `${TICKETS} AND ${IN_WALLET} AND (:category = '' OR type.name = :category)
    ORDER BY ${IS_UNUSABLE}, ifnull(c.start_at, 0) * iif(${IS_UNUSABLE}, -1, 1), o.id DESC`,
    { me, category, now: now() },
    paging,
    (ticket: TicketRow) => ticketItem(ticket, now()),
  )

/** `paid`: those for activities with a fee. A ticket for an exhibition is free or paid at the entrance. */
export function countUsableTickets({ db, now }: Context, me: number): { all: number; paid: number } {
  const usable = `${TICKETS} AND o.buyer_id = :me AND NOT ${IS_UNUSABLE}`
  const tickets = db.all<TicketRow>(usable, { me, now: now() }).filter((ticket) => admits(ticket, now()))
  return { all: tickets.length, paid: tickets.filter(({ kind, total }) => kind === 'signup' && total).length }
}

function ticketItem(ticket: TicketRow, now: number) {
  return {
    ...commonFields(ticket, now),
    startTime: shownTime(ticket, ticket.start_at),
    endTime: shownTime(ticket, ticket.end_at),
  }
}

/** Exhibitions are shown by days, without the time. */
const shownTime = ({ kind, zone }: TicketRow, time: number | null): string =>
  timeText(time, zone).slice(0, kind === 'ticket' ? 10 : 16)

const commonFields = (ticket: TicketRow, now: number) => ({
  id: ticket.no,
  title: ticket.title,
  coverImage: mediaUrl(firstPicture(ticket)),
  address: ticket.place || ticket.address || '',
  category: ticket.category ?? '',
  status: statusCode(ticket, now),
  isPass: ticket.kind === 'ticket',
  /** The event lasts for several days, and the ticket admits once on each of them. */
  isDaily: (ticket.end_at ?? 0) - (ticket.start_at ?? 0) > DAY_MS,
  /** Until when the latest check-in counts. Before the event's end, the ticket admits again. */
  usedUntil: usedUntil(ticket),
  deleted: ticket.deleted_at !== null || ticket.status === 'cancelled',
  /** Only the ticket isn't valid. */
  cancelled: ticket.deleted_at === null && ticket.status === 'cancelled',
  /** The ticket can still be returned, although it rests or the usual deadline has passed. */
  moved: ticket.status === 'cancelled' ? ticket.refundUntil > now : hasLateRefund(ticket, now),
  paid: ticket.total > 0,
  startAt: ticket.start_at,
  endAt: doorEnd(ticket),
  /** Only the names; the other data is for the organiser. */
  visitors: (JSON.parse(ticket.people) as { name?: string; lxrName?: string }[]).map(({ name, lxrName }) => ({
    name: name ?? lxrName ?? '',
  })),
})

function statusCode(ticket: TicketRow, now: number): number {
  if (ticket.status === 'refunded') return TICKET_STATE.refunded
  return isUsed(ticket, now) ? TICKET_STATE.used : TICKET_STATE.open
}

export function ticketDetail(context: Context, me: number, no: string) {
  const ticket = ownTicket(context, me, no)
  const times = [ticket.start_at, ticket.end_at].map((time) => shownTime(ticket, time))
  return { ...commonFields(ticket, context.now()), activityTime: times.filter(Boolean).join(' ~ ') }
}

/** The words for an event in messages to its guests. */
const eventName = ({ kind }: TicketRow): string => (kind === 'ticket' ? '展会' : '活动')

/** Returns a ticket. Without one, its holder leaves the activity's group chat. */
export function refundTicket(context: Context, me: number, no: string): void {
  const { db, now } = context
  db.transaction(() => {
    const ticket = ownTicket(context, me, no)
    const { id, content_id, status, used_at, refundUntil, organiser, start_at } = ticket
    if (status === 'refunded') return // repeated after a lost reply
    if (used_at !== null) fail(409, '票券已验票，不能退票')
    if (refundUntil <= now()) {
      const event = eventName(ticket)
      if (isOver(ticket, now())) fail(409, `${event}已结束，不能退票`)
      if ((start_at ?? Infinity) <= now()) fail(409, `${event}已开始，不能退票`)
      fail(409, `距${event}开始不足${REFUND_HOURS}小时，不能退票`)
    }
    applyTransition(context, id, 'returnTicket')
    const group = db.value('SELECT id FROM chats WHERE content_id = ?', content_id)
    if (group && me !== organiser && !hasJoined(context, me, content_id)) quitGroup(context, me, group)
  })
}

export function hideTicket(context: Context, me: number, no: string): void {
  const ticket = ownTicket(context, me, no)
  const { id, kind, status, used_at, deleted_at } = ticket
  if (status === 'open' && deleted_at === null && admits(ticket, context.now())) {
    const event = eventName(ticket)
    fail(409, used_at ? `${event}期间每天都可凭此票入场，结束后才能删除` : '请先申请退票')
  }
  context.db.run(`UPDATE orders SET ${kind === 'ticket' ? 'ticket_hid' : 'buyer_hid'} = 1 WHERE id = ?`, id)
}

/**
 * Checks in a guest, once on each day. An early check-in is refused with the name of the event, since the organiser may
 * have several.
 */
export function checkInTicket(context: Context, me: number, no: string): void {
  const { db, now, pushFrame } = context
  db.transaction(() => {
    const ticket = findTicket(context, no)
    const { id, buyer_id, title, organiser, status, start_at, zone, deleted_at } = ticket
    const event = eventName(ticket)
    if (organiser !== me) fail(460, `仅${event}主办方可以验票`)
    if (status === 'refunded') fail(409, '票券已退款，无法验票')
    if (isUsed(ticket, now())) fail(409, `已于 ${checkInTimeText(ticket, now())} 验票`)
    if (status === 'cancelled') {
      const hasAccount = findUser(db, buyer_id)?.suspended === null
      fail(409, hasAccount ? '票券已失效' : '持票人的账号已注销或停用，票券已失效')
    }
    if (deleted_at !== null) fail(409, `${event}已取消，票券已失效`)
    if (isOver({ end_at: doorEnd(ticket) }, now())) fail(409, `${event}已结束，无法验票`)
    if (start_at !== null && start_at - now() > ADMISSION_HOURS * HOUR_MS)
      fail(409, `${titled(title)}将于 ${dateText(start_at, zone)} 举行，开始前${ADMISSION_HOURS}小时内可验票`)
    db.run('UPDATE orders SET used_at = ? WHERE id = ?', now(), id)
    for (const side of new Set([buyer_id, organiser])) pushFrame(side, { type: 'order' })
  })
}

/**
 * Idempotency check: repeating a check-in within this time succeeds, since its reply may have been lost. Later, it could
 * be a copy of a ticket that was used at another entrance, or another day.
 */
const REPEAT_MS = MINUTE_MS

export function isJustCheckedIn({ db, now }: Context, no: string): boolean {
  return db.value('SELECT used_at > ? FROM orders WHERE no = ?', now() - REPEAT_MS, no) === 1
}

/** The local check-in time: "14:03", on other days with the date. */
function checkInTimeText({ used_at, zone }: TicketRow, now: number): string {
  const text = timeText(used_at, zone)
  return dateText(now, zone) === text.slice(0, 10) ? text.slice(11, 16) : text.slice(5, 16)
}

function ownTicket(context: Context, me: number, no: string): TicketRow {
  const ticket = findTicket(context, no)
  return ticket.buyer_id === me ? ticket : fail(404, NOT_FOUND)
}

const findTicket = ({ db }: Context, no: string): TicketRow =>
  db.get<TicketRow>(`${TICKETS} AND o.no = ?`, no) ?? fail(404, NOT_FOUND)

const NOT_FOUND = '票券不存在'

import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import { TICKET_STATE } from '#shared/states'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { type Page, type Paging, selectPage } from '../../http/paging'
import { fail } from '../../http/reply'
import { dateText, dayEnd, timeText, type TimeZone } from '../../time'
import { findUser } from '../accounts/users'
import { firstPicture } from '../content/content'
import { titled } from '../noticeTexts'
import { KNOWN_EVENTS } from './knownEvents'
import { isOver } from './periods'
import { ANYTIME, extendRefunds, refundDeadline } from './refundRights'
import { applyTransition } from './transitions'

/** Tickets can be checked in from this long before the start. */
const ADMISSION_PERIOD_MS = DAY_MS

/** A longer activity takes several days, and its tickets admit once on each of them. A party ends before. */
const MAX_PARTY_MS = 12 * HOUR_MS

const BATCH_SIZE = 50

interface TicketRow {
  id: number
  no: string
  /** A sign-up for an activity, or a ticket for an exhibition. */
  kind: 'signup' | 'ticket'
  /** Admits its holder once on each day: to an exhibition, or to an activity of several days. */
  isDaily: 0 | 1
  buyer_id: number
  title: string
  total: number
  status: 'open' | 'used' | 'refunded' | 'cancelled'
  people: string
  /** When `status` last changed. */
  changed_at: number | null
  /** Latest check-in of a ticket for an exhibition, or for an activity after its first day. */
  used_at: number | null
  imgs: string
  place: string | null
  address: string | null
  start_at: number | null
  end_at: number | null
  zone: TimeZone
  deleted_at: number | null
  is_deleted: 0 | 1
  refund_until: number | null
  organiser: number
  category: string | null
}

const IS_DAILY = `(o.kind = 'ticket' OR ifnull(c.end_at - c.start_at > ${MAX_PARTY_MS}, 0))`

/**
 * Title, time and place come from the event, since they may have changed after the order. While the event is offline, its
 * guests don't know whether it takes place, so they can return their tickets until the start.
 */
const TICKETS = `
  SELECT o.id, o.no, o.kind, ${IS_DAILY} AS isDaily, o.buyer_id, c.title, o.total, o.status, o.people, o.changed_at, o.used_at,
    iif(c.offline_at IS NULL, o.refund_until, max(ifnull(o.refund_until, 0), ifnull(c.start_at, 0))) AS refund_until,
    c.imgs, c.place, c.address, c.start_at, c.end_at, c.zone, c.deleted_at, c.is_deleted, c.user_id AS organiser, type.name AS category
  FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id
    LEFT JOIN dics type ON type.id = c.cat_id AND o.kind = 'signup'
  WHERE o.kind IN('signup', 'ticket')`

/** A ticket is cancelled if its holder is suspended, or blocked by the organiser. The app shows it by `deleted`. */
const STATUS_CODES: Record<TicketRow['status'], number> = {
  ...TICKET_STATE,
  cancelled: TICKET_STATE.refunded,
}

const IS_UNUSABLE = `(o.status <> 'open' AND NOT (o.status = 'used' AND ${IS_DAILY}) OR c.deleted_at IS NOT NULL OR ifnull(ifnull(c.end_at, c.start_at) < :now, 0))`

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
  const tickets = db.all<TicketRow>(usable, { me, now: now() })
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
  isDaily: Boolean(ticket.isDaily),
  /** Until when a daily ticket counts as used: it admits again on the next day. */
  usedUntil: usedUntil(ticket),
  deleted: isCancelled(ticket),
  /** Only the ticket or the event was cancelled: the event wasn't deleted. */
  cancelled: isCancelled(ticket) && !ticket.is_deleted,
  moved: (ticket.refund_until ?? 0) > now,
  paid: ticket.total > 0,
  startAt: ticket.start_at,
  endAt: ticket.end_at,
  /** Only the names; the other data is for the organiser. */
  visitors: (JSON.parse(ticket.people) as { name?: string; lxrName?: string }[]).map(({ name, lxrName }) => ({
    name: name ?? lxrName ?? '',
  })),
})

const isCancelled = ({ deleted_at, status }: TicketRow): boolean =>
  deleted_at !== null || status === 'cancelled'

function statusCode(ticket: TicketRow, now: number): number {
  const isValid = ticket.status === 'open' || ticket.status === 'used'
  if (!isValid) return STATUS_CODES[ticket.status]
  return isUsed(ticket, now) ? TICKET_STATE.used : TICKET_STATE.open
}

/** Latest check-in. */
const checkedInAt = ({ status, changed_at, used_at }: TicketRow): number | null =>
  used_at ?? (status === 'used' ? changed_at : null)

/** The end of the day on which a daily ticket was last used, by the clock of the venue; null if it wasn't. */
function usedUntil(ticket: TicketRow): number | null {
  const at = ticket.isDaily ? checkedInAt(ticket) : null
  return at === null ? null : dayEnd(at, ticket.zone) + 1000
}

/** A daily ticket is used until the next day, unless the activity is over. */
function isUsed(ticket: TicketRow, now: number): boolean {
  const until = usedUntil(ticket)
  const admitsAgain = until !== null && until <= now && (ticket.end_at ?? 0) > now
  return (ticket.status === 'used' && !admitsAgain) || (until ?? 0) > now
}

export function ticketDetail(context: Context, me: number, no: string) {
  const ticket = ownTicket(context, me, no)
  const times = [ticket.start_at, ticket.end_at].map((time) => shownTime(ticket, time))
  return { ...commonFields(ticket, context.now()), activityTime: times.filter(Boolean).join(' ~ ') }
}

/** The words for an event in messages to its guests. */
const eventName = ({ kind }: TicketRow): string => (kind === 'ticket' ? '展会' : '活动')

/** Returns a ticket until 24 hours before the start, or later if its holder was told so. */
export function refundTicket(context: Context, me: number, no: string): void {
  const { db, now } = context
  db.transaction(() => {
    const ticket = ownTicket(context, me, no)
    if (ticket.status === 'refunded') return // repeated after a lost reply
    if (ticket.status === 'used' || ticket.used_at) fail(409, '票券已验票，不能退票')
    if (refundDeadline(ticket.start_at, ticket) <= now()) {
      const event = eventName(ticket)
      fail(409, isOver(ticket, now()) ? `${event}已结束，不能退票` : `距${event}开始不足24小时，不能退票`)
    }
    applyTransition(context, ticket.id, 'returnTicket')
  })
}

export function hideTicket(context: Context, me: number, no: string): void {
  const ticket = ownTicket(context, me, no)
  const { id, kind, isDaily, status, deleted_at } = ticket
  const isValid = status === 'open' || (status === 'used' && isDaily)
  if (isValid && deleted_at === null && !isOver(ticket, context.now())) {
    const event = eventName(ticket)
    fail(409, checkedInAt(ticket) ? `${event}期间每天都可凭此票入场，结束后才能删除` : '请先申请退票')
  }
  context.db.run(`UPDATE orders SET ${kind === 'ticket' ? 'ticket_hid' : 'buyer_hid'} = 1 WHERE id = ?`, id)
}

/**
 * Cancels a batch of a deleted, suspended or blocked account's tickets for events that aren't over. Returns whether there
 * may be more. `organiser`: only for this user's events.
 */
export function voidTickets(
  context: Context,
  userId: number,
  transition: 'voidTicket' | 'voidSuspended' | 'voidBlocked' = 'voidTicket',
  organiser: number | null = null,
): boolean {
  const ids = context.db.column<number>(
    `SELECT o.id FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id
     WHERE o.buyer_id = :userId AND o.kind IN('signup', 'ticket') AND o.status = 'open' AND ifnull(c.end_at, :now) >= :now
       AND o.seller_id = ifnull(:organiser, o.seller_id) LIMIT ${BATCH_SIZE}`,
    { userId, organiser, now: context.now() },
  )
  context.db.transaction(() => ids.forEach((id) => applyTransition(context, id, transition)))
  return ids.length === BATCH_SIZE
}

/** The event of the cancelled ticket "o" is ahead and has a place for one more guest, whom its organiser hasn't blocked. */
const CAN_BE_RESTORED = `c.deleted_at IS NULL AND ifnull(c.end_at, :now) >= :now
  AND (o.kind = 'ticket' OR ifnull(nullif(CAST(c.data ->> 'maxPeople' AS INT), 0), 9e15) > c.sold)
  AND NOT EXISTS(SELECT 1 FROM marks WHERE kind = 'block' AND user_id = o.seller_id AND target_id = o.buyer_id)`

/**
 * A suspended guest is restored: tickets for events that still have places are valid again. Notices name the others. The
 * guest wasn't told of changes meanwhile, so the tickets can be returned until the event's end.
 */
export function restoreTickets(context: Context, userId: number): void {
  const { db, now } = context
  const voided = db.column<number>(
    `SELECT id FROM orders WHERE buyer_id = ? AND kind IN('signup', 'ticket') AND suspended = 1 ORDER BY id`,
    userId,
  )
  const endIfOpen = `SELECT ifnull(c.end_at, ${ANYTIME}) FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id
    WHERE o.id = :id AND ${CAN_BE_RESTORED}`
  for (const id of voided) {
    const end = db.value<number>(endIfOpen, { id, now: now() })
    applyTransition(context, id, end ? 'restoreTicket' : 'refuseRestored')
    if (end) extendRefunds(context, end, 'id = :id', { id })
  }
}

/**
 * Checks in a guest, with a daily ticket once on each day. An early check-in is refused with the name of
 * the event, since the organiser may have several.
 */
export function checkInTicket(context: Context, me: number, no: string): void {
  const { db, now } = context
  db.transaction(() => {
    const ticket = findTicket(context, no)
    const { id, kind, buyer_id, title, organiser, status, start_at, zone, deleted_at } = ticket
    const event = eventName(ticket)
    if (organiser !== me) fail(460, `仅${event}主办方可以验票`)
    if (isUsed(ticket, now())) fail(409, `已于 ${checkInTimeText(ticket, now())} 验票`)
    if (status === 'refunded') fail(409, '票券已退款，无法验票')
    if (status === 'cancelled') {
      const hasAccount = findUser(db, buyer_id)?.suspended === null
      fail(409, hasAccount ? '票券已失效' : '持票人的账号已注销或停用，票券已失效')
    }
    if (deleted_at !== null) fail(409, `${event}已取消，票券已失效`)
    if (isOver(ticket, now())) fail(409, `${event}已结束，无法验票`)
    if (start_at !== null && start_at - now() > ADMISSION_PERIOD_MS)
      fail(409, `${titled(title)}将于 ${dateText(start_at, zone)} 举行，开始前24小时内可验票`)
    if (kind === 'signup' && status === 'open') applyTransition(context, id, 'checkIn')
    else admitToday(context, ticket)
  })
}

function admitToday({ db, now, pushFrame }: Context, { id, buyer_id, organiser }: TicketRow): void {
  db.run('UPDATE orders SET used_at = ? WHERE id = ?', now(), id)
  for (const side of new Set([buyer_id, organiser])) pushFrame(side, { type: 'order' })
}

/**
 * Idempotency check: repeating a check-in within this time succeeds, since its reply may have been lost. Later, it could
 * be a copy of a ticket that was used at another entrance, or another day.
 */
const REPEAT_MS = MINUTE_MS

export function isJustCheckedIn({ db, now }: Context, no: string): boolean {
  const ticket = db.get<TicketRow>(`${TICKETS} AND o.no = :no`, { no, now: now() })
  return (ticket?.used_at ?? ticket?.changed_at ?? 0) > now() - REPEAT_MS
}

/** The local check-in time: "14:03", on other days with the date. */
function checkInTimeText({ changed_at, used_at, zone }: TicketRow, now: number): string {
  const text = timeText(used_at ?? changed_at, zone)
  return dateText(now, zone) === text.slice(0, 10) ? text.slice(11, 16) : text.slice(5, 16)
}

function ownTicket(context: Context, me: number, no: string): TicketRow {
  const ticket = findTicket(context, no)
  return ticket.buyer_id === me ? ticket : fail(404, NOT_FOUND)
}

const findTicket = ({ db, now }: Context, no: string): TicketRow =>
  db.get<TicketRow>(`${TICKETS} AND o.no = :no`, { no, now: now() }) ?? fail(404, NOT_FOUND)

const NOT_FOUND = '票券不存在'

// A ticket rests (status "cancelled") while its holder may not come: suspended, or blocked by the organiser. Its place is
// free meanwhile, and its holder can return it. When the last reason ends, it is valid again if there is still a place.
// It never concerns tickets that wouldn't admit anyway, nor booths, which are agreed outside the app.
import { NOTICE } from '#shared/messages'
import type { Context } from '../../context'
import { dateText } from '../../time'
import { findUser } from '../accounts/users'
import type { ContentRow } from '../content/content'
import { hasMark } from '../content/marks'
import { titled } from '../noticeTexts'
import { addNotice } from '../notices'
import { admits } from './admission'
import { isOver } from './periods'
import { extendRefunds, LATE_REFUND_MS } from './refundRights'
import { type TicketRow, TICKETS } from './tickets'
import { applyTransition } from './transitions'

const returnBefore = (until: number): string => `${dateText(until)}前可在票夹中退票`

/** The holder is suspended, or blocked by the `organiser`. */
export function restTickets(context: Context, holder: number, organiser: number | null = null): void {
  const { db, now } = context
  const resting = db
    .all<TicketRow>(
      `${TICKETS} AND o.buyer_id = :holder AND o.status = 'open' AND c.deleted_at IS NULL
         AND c.user_id = ifnull(:organiser, c.user_id)`,
      { holder, organiser },
    )
    .filter((ticket) => admits(ticket, now()))
  db.transaction(() => {
    for (const { id } of resting) applyTransition(context, id, 'rest')
    if (organiser === null) return // suspended users read nothing
    for (const tickets of byEvent(resting)) {
      const until = (tickets[0].end_at ?? now()) + LATE_REFUND_MS
      tell(context, tickets, until, `主办方已取消您的参加资格，${returnBefore(until)}`)
    }
  })
}

/**
 * The holder is restored or, with `organiser`, no longer blocked by them. The tickets for one event are valid again together
 * or not at all. `suspendedAt`: since when the holder has missed the notices.
 */
export function reopenTickets(
  context: Context,
  holder: number,
  { organiser = null, suspendedAt = null }: { organiser?: number | null; suspendedAt?: number | null },
): void {
  const { db, now } = context
  const resting = db.all<TicketRow>(
    `${TICKETS} AND o.buyer_id = :holder AND o.status = 'cancelled' AND c.user_id = ifnull(:organiser, c.user_id)
       AND ifnull(c.end_at, 9e15) > ifnull(:suspendedAt, :now)`,
    { holder, organiser, suspendedAt, now: now() },
  )
  for (const tickets of byEvent(resting)) {
    const [{ end_at }] = tickets
    if (mayCome(context, tickets[0]) && hasPlaces(context, tickets)) {
      for (const { id } of tickets) applyTransition(context, id, 'reopen')
      const text = '的票券重新有效，请核对时间和地点。如不便参加，结束前未验票的都可以退票'
      tell(context, tickets, end_at ?? now(), text)
    } else if (suspendedAt !== null) {
      const until = Math.max(end_at ?? 0, now()) + LATE_REFUND_MS
      tell(context, tickets, until, `在您的账号停用期间有票券失效，${returnBefore(until)}`)
    }
  }
}

/** Neither of the reasons holds any more. */
const mayCome = (context: Context, { buyer_id, organiser }: TicketRow): boolean =>
  findUser(context.db, buyer_id)?.suspended === null && !hasMark(context, organiser, 'block', buyer_id)

/** Whether the event takes place and has places for all these tickets. */
function hasPlaces({ db, now }: Context, tickets: TicketRow[]): boolean {
  const [{ content_id, kind, organiser, deleted_at }] = tickets
  if (deleted_at !== null || !findUser(db, organiser) || isOver(tickets[0], now())) return false
  if (kind === 'ticket') return true
  const { data, sold } = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', content_id)!
  const places = Number((JSON.parse(data) as { maxPeople?: unknown }).maxPeople) || Infinity
  return sold + tickets.length <= places
}

const BATCH_SIZE = 50

/**
 * The holder closes the account: returns a batch of the tickets that can still be returned, and frees the places of the
 * others, for which nothing is owed. Returns the last order's id; call it with that again, until it returns undefined.
 */
export function giveUpTickets(context: Context, holder: number, after: number): number | undefined {
  const { db, now } = context
  const tickets = db.all<TicketRow>(
    `${TICKETS} AND o.buyer_id = :holder AND o.status <> 'refunded' AND o.id > :after ORDER BY o.id LIMIT ${BATCH_SIZE}`,
    { holder, after },
  )
  db.transaction(() => {
    for (const ticket of tickets) {
      const { id, status, used_at, refundUntil } = ticket
      if (used_at === null && refundUntil > now()) applyTransition(context, id, 'returnTicket')
      else if (status === 'open' && admits(ticket, now())) applyTransition(context, id, 'rest')
    }
  })
  return tickets.at(-1)?.id
}

const byEvent = (tickets: TicketRow[]): TicketRow[][] =>
  [...new Set(tickets.map(({ content_id }) => content_id))].map((id) =>
    tickets.filter(({ content_id }) => content_id === id),
  )

/** Tells the holder in one notice about all tickets for an event, which can be returned until then. */
function tell(
  context: Context,
  [{ buyer_id, content_id, kind, title }]: TicketRow[],
  until: number,
  text: string,
): void {
  const ofHolder = 'content_id = :content_id AND buyer_id = :buyer_id AND kind = :kind'
  extendRefunds(context, until, ofHolder, { content_id, buyer_id, kind })
  const notice = {
    user_id: buyer_id,
    type: kind === 'signup' ? NOTICE.activity : NOTICE.system,
    title: '变更通知' as const,
    content: `${titled(title)}${text}`,
    link: '/pages/mine/piaojia',
  }
  addNotice(context, notice, { isEssential: true })
}

// One-line descriptions of records, by which the operator sees what a command is about:
// 'tour 12 "法兰克福" by "林小舟" (7), from 4800 yuan, 3 booked for 14400 yuan'.
import { htmlToLine } from '#shared/htmlText'
import { toYuan } from '#shared/money'
import type { Context } from '../context'
import { fail } from '../http/reply'
import { applicationSummary } from './accounts/applicants'
import { closedSellerContact } from './accounts/closedSellers'
import { KIND, type Kind } from './content/kinds'
import { removableContent } from './moderation'
import { callOffReason, type CallOffReason } from './orders/refundRights'
import { openReports } from './reports'

/**
 * Descriptions only read records, so callers can pass anything that has a `db`.
 */
type Reader = Pick<Context, 'db'>

/**
 * Typed by `Kind`, so a new kind doesn't compile until it has a name here.
 */
const KIND_NAMES: Record<Kind, string> = {
  [KIND.question]: 'question',
  [KIND.exhibition]: 'exhibition',
  [KIND.groupTour]: 'tour',
  [KIND.visa]: 'visa service',
  [KIND.picturePost]: 'post',
  [KIND.video]: 'video',
  [KIND.activity]: 'activity',
}

const MAX_QUOTE_CHARS = 60

/** Quotes what a user has written, on one line. */
export function quote(text: string): string {
  // Spreading splits the text by code points, so the cut can't leave half of an emoji.
  const characters = [...text]
  const shown = characters.slice(0, MAX_QUOTE_CHARS).join('')
  // The JSON form adds the quotation marks and escapes line breaks and quotes in the text, which
  // keeps it on one line. 60 characters stay as they are; of 61, the first 60 are shown, followed
  // by an ellipsis within the quotes.
  return JSON.stringify(characters.length > MAX_QUOTE_CHARS ? `${shown}…` : shown)
}

/**
 * Doesn't filter out deleted accounts, so records they left behind can still be described. Without
 * a nickname the result is `"" (7)`.
 */
const nameOf = ({ db }: Reader, userId: number): string => {
  const nickname = db.value<string>('SELECT nickname FROM users WHERE id = ?', userId)
  return `${quote(nickname ?? '')} (${userId})`
}

/** "3 booked for 14400 yuan", or "". */
function bookings({ db }: Reader, column: 'content_id' | 'seller_id', id: number): string {
  // An aggregate without GROUP BY returns one row even if no order matches, hence the `!`.
  // `column` becomes part of the SQL, which its type limits to two fixed names.
  const { people, total } = db.get<{ people: number; total: number }>(
    `SELECT ifnull(sum(qty), 0) AS people, ifnull(sum(total), 0) AS total FROM orders
     WHERE ${column} = ? AND status IN('open', 'refunding')`,
    id,
  )!
  // The leading comma lets callers append the result as it is, also when it is empty.
  return people ? `, ${people} booked for ${toYuan(total)} yuan` : ''
}

/**
 * Joins kind, id, quoted words, author and sale. Content without a title is quoted by its body,
 * and a price of null or 0 leaves out the "from" part.
 */
export function describeContent(context: Reader, id: number): string {
  const { kind, title, body, price, user_id } = removableContent(context, id)
  const words = quote(title || htmlToLine(body))
  const sale = `${price ? `, from ${toYuan(price)} yuan` : ''}${bookings(context, 'content_id', id)}`
  return `${KIND_NAMES[kind]} ${id} ${words} by ${nameOf(context, user_id)}${sale}`
}

/**
 * Ends with the full description of the content that the comment belongs to, so its price and
 * bookings appear here too.
 */
export function describeComment(context: Reader, id: number): string {
  const comment = context.db.get<{ body: string; user_id: number; content_id: number }>(
    'SELECT body, user_id, content_id FROM comments WHERE id = ? AND deleted_at IS NULL',
    id,
  )
  if (!comment) return fail(404, `there is no comment ${id}`)
  const { body, user_id, content_id } = comment
  return `${id} ${quote(body)} by ${nameOf(context, user_id)}, below ${describeContent(context, content_id)}`
}

/**
 * Counts public content only, and bookings by `seller_id`, thus what others have ordered from this
 * user. A deleted account gives 404, although `nameOf` could still name it.
 */
export function describeUser(context: Reader, id: number): string {
  const user = context.db.get<{ phone: string | null; suspended: string | null; published: number }>(
    `SELECT phone, suspended, (SELECT count(*) FROM content WHERE user_id = users.id AND public) AS published
     FROM users WHERE id = ? AND deleted_at IS NULL`,
    id,
  )
  if (!user) return fail(404, `there is no user ${id}`)
  const { phone, suspended, published } = user
  // Null means not suspended. An empty reason still counts as a suspension.
  const state = suspended === null ? '' : `, suspended because: ${suspended}`
  const facts = `${published} posts and offers${bookings(context, 'seller_id', id)}${state}`
  return `${nameOf(context, id)}, ${phone ?? 'no phone number'}, ${facts}`
}

/** Id of a user, whom the operator may also name by phone number. */
export const userIdOf = ({ db }: Reader, number: number): number =>
  db.value('SELECT id FROM users WHERE id = ?', number) ??
  db.value('SELECT id FROM users WHERE phone = ?', String(number)) ??
  number

/**
 * Follows the order's status, as in "open, but the merchant is suspended".
 */
const CALLED_OFF_NAMES: Record<CallOffReason, string> = {
  cancelled: 'but removed or cancelled',
  sellerGone: 'but the merchant has left',
  suspended: 'but the merchant is suspended',
}

/** An order or ticket, with the number that buyer and merchant know. */
export function describeOrder(context: Reader, id: number): string {
  // The order's own title goes before the present one of the content. A cancelled order whose
  // `expired` flag is set is reported as expired.
  const order = context.db.get<{
    no: string
    title: string
    qty: number
    total: number
    status: string
    buyer_id: number
    seller_id: number
    contact: string
  }>(
    `SELECT o.no, ifnull(o.title, c.title) AS title, o.qty, o.total,
       iif(o.expired AND o.status = 'cancelled', 'expired', o.status) AS status, o.buyer_id, o.seller_id,
       ${closedSellerContact('o.seller_id')} AS contact
     FROM orders o JOIN content c ON c.id = o.content_id WHERE o.id = ?`,
    id,
  )
  if (!order) return fail(404, '订单不存在')
  const { no, title, qty, total, status, buyer_id, seller_id, contact } = order
  // `contact` may be empty; filtering it out avoids a trailing space after the merchant's name.
  const people = `of ${nameOf(context, buyer_id)} from ${[nameOf(context, seller_id), contact].filter(Boolean).join(' ')}`
  const reason = callOffReason(context, id)
  const state = reason ? `${status}, ${CALLED_OFF_NAMES[reason]}` : status
  return `order ${id} (${no}) for ${qty} × ${quote(title)}, ${toYuan(total)} yuan, ${people}, ${state}`
}

/** Id of an order, which the operator may also name by its long number. */
export const orderIdOf = ({ db }: Reader, number: number): number =>
  db.value('SELECT id FROM orders WHERE id = ?', number) ??
  db.value('SELECT id FROM orders WHERE no = ?', String(number)) ??
  number

/**
 * An application without a name is quoted as `""`.
 */
export function describeApplication(context: Reader, id: number): string {
  const { type, status, name = '', userId } = applicationSummary(context, id)
  return `${id} (${type}, ${status}) as ${quote(name)} of ${nameOf(context, userId)}`
}

/**
 * Searches the open reports, so one whose target is deleted or suspended gives 404 here as well.
 * The app's URL can be empty because the address isn't used. The excerpt, up to 300 characters
 * long, is shortened again by `quote`.
 */
export function describeReport(context: Reader, id: number): string {
  const reports = openReports(context, '')
  const found = reports.find(({ report }) => report === id)
  if (!found) return fail(404, `there is no open report ${id}`)
  const { reason, by, words, userId } = found
  return `report ${id} (${reason}) by ${by} about ${quote(words)} of ${nameOf(context, userId)}`
}

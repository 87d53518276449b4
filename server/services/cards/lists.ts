/*
 * Builds the pages of received, sent and exchanged cards as the user sees them. Each list supplies
 * only a SELECT that names the other user as `other_id` and sinks rows with `is_last`; `listCards`
 * binds the parameters, sorts, pages and joins the users. Each row then becomes a reply item, with
 * the status derived from the age of the request and the fields limited by how well the two users
 * know each other.
 */
import { CARD_STATE } from '#shared/states'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import type { Paging } from '../../http/paging'
import { timeText } from '../../time'
import { hasBlocked, isSuspendedUser } from '../accounts/anonymity'
import { findUser, type UserRow } from '../accounts/users'
import { cardFields, ownMatchProfile } from './cardFields'
import { calcMatchScore, type MatchProfile } from './matchScore'
import { hasMatched } from './quota'
import { daysLeft, REQUEST_LIFETIME_MS, statusOf } from './requests'

/**
 * Indexed by the result of `statusOf`, so the order has to follow the numbers in `CARD_STATE`.
 */
const STATUS_TEXTS = ['待处理', '已互换', '已拒绝', '已过期']

/**
 * Expiry is judged by age, with the same boundary as in `statusOf`: a request exactly as old as
 * the lifetime has expired. Queries that use this need `:expiry` bound.
 */
const IS_OPEN = `(status = ${CARD_STATE.open} AND created_at > :expiry)`
const IS_EXPIRED = `(status = ${CARD_STATE.open} AND created_at <= :expiry)`

/**
 * Received requests, newest first, without open ones of suspended users. `openFirst` is for apps that only request the
 * first page: otherwise, answered requests would hide older ones that wait.
 */
export const receivedCards = (
  context: Context,
  me: number,
  { isOnlyOpen = false, openFirst = false },
  paging: Paging,
) =>
  listCards(
    context,
    me,
    `SELECT *, from_id AS other_id, ${openFirst ? `NOT ${IS_OPEN}` : 0} AS is_last FROM cards
     WHERE to_id = :me AND to_hid = 0 AND ${isOnlyOpen ? IS_OPEN : 'TRUE'}
       AND NOT (status = ${CARD_STATE.open} AND ${isSuspendedUser('from_id')})`,
    paging,
  ).map((card) => ({ ...card, userxid: card.userId, userxname: card.nickname }))

/** Sent requests, newest first, and then the expired ones. */
export const sentCards = (context: Context, me: number, includesExpired: boolean, paging: Paging) =>
  listCards(
    context,
    me,
    `SELECT *, to_id AS other_id, ${IS_EXPIRED} AS is_last FROM cards
     WHERE from_id = :me AND from_hid = 0 AND ${includesExpired ? 'TRUE' : `NOT ${IS_EXPIRED}`}`,
    paging,
  ).map((card) => ({ ...card, useroid: card.userId, useroname: card.nickname }))

/**
 * Looks in both directions, since either user may have sent the card. The columns of the UNION
 * match by position, so the second SELECT must keep `other_id` and `is_last` in the same places.
 * Separate hiding columns let an exchange stay listed after its request was hidden.
 */
export const exchangedCards = (context: Context, me: number, paging: Paging) =>
  listCards(
    context,
    me,
    `SELECT *, from_id AS other_id, 0 AS is_last FROM cards
       WHERE to_id = :me AND to_hid_exchange = 0 AND status = ${CARD_STATE.exchanged}
     UNION ALL SELECT *, to_id, 0 FROM cards
       WHERE from_id = :me AND from_hid_exchange = 0 AND status = ${CARD_STATE.exchanged}`,
    paging,
  )

/**
 * The user's columns together with those of the card, which are renamed because `id` belongs to
 * the user.
 */
interface ListedCard extends UserRow {
  card_id: number
  card_status: number
  sent_at: number
  matched: number
}

/**
 * `source` becomes part of the SQL text, so values have to go through the named parameters.
 */
function listCards(context: Context, me: number, source: string, { size, offset }: Paging) {
  const { db, now } = context
  // Paging happens before the join, so the match lookup concerns only the rows of this page. The
  // order is repeated outside because a join doesn't guarantee to keep it, and `id` breaks ties so
  // that pages stay consistent.
  const cards = db.all<ListedCard>(
    `SELECT u.*, k.id AS card_id, k.status AS card_status, k.created_at AS sent_at, ${hasMatched('u.id')} AS matched
     FROM (SELECT * FROM (${source}) ORDER BY is_last, created_at DESC, id DESC LIMIT :size OFFSET :offset) k
     JOIN users u ON u.id = k.other_id
     ORDER BY k.is_last, k.created_at DESC, k.id DESC`,
    { me, expiry: now() - REQUEST_LIFETIME_MS, size, offset },
  )
  const mine = ownMatchProfile(findUser(db, me)!)
  return cards.map((card) => cardItem(context, me, mine, card))
}

function cardItem(context: Context, me: number, mine: MatchProfile, user: ListedCard) {
  const status = statusOf(context, { status: user.card_status, created_at: user.sent_at })
  // Asks whether the other user has blocked `me`, not the reverse. Such a block withdraws the
  // fields that an exchange or a match would open, while the status still shows the exchange.
  const isBlocked = hasBlocked(context, user.id, me)
  const fields = cardFields(user, {
    exchanged: status === CARD_STATE.exchanged && !isBlocked,
    matched: Boolean(user.matched) && !isBlocked,
  })
  const { city, title, business1, company, email } = fields
  return {
    id: user.card_id,
    typeid: status,
    status,
    statusText: STATUS_TEXTS[status],
    remainDays: status === CARD_STATE.open ? daysLeft(context, user.sent_at) : 0,
    addtime: timeText(user.sent_at),
    userId: user.id,
    nickname: user.nickname,
    avatar: mediaUrl(user.avatar),
    matchScore: calcMatchScore(mine, fields),
    city,
    title,
    business: business1,
    company,
    email,
  }
}

import { DAY_MS } from '#shared/durations'
import { calcMatchScore } from './matchScore'
import { CARD_STATE } from '#shared/states'
import { NOTICE } from '#shared/messages'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fail } from '../../http/reply'
import { timeText } from '../../time'
import { findUser, requireExistingUser, type UserRow } from '../accounts/users'
import { findPrivateChat, requireMessagingAllowed } from '../chats/chats'
import { hasMark } from '../content/marks'
import { named } from '../noticeTexts'
import { addNotice } from '../notices'
import { cardFields, ownMatchProfile } from './cardFields'
import { hasMatched } from './quota'

/** Requests to exchange business cards expire after this time. */
const OPEN_DAYS = 7
export const REQUEST_LIFETIME_MS = OPEN_DAYS * DAY_MS

const MAX_CARDS = 200

const STATUS_TEXTS = ['待处理', '已互换', '已拒绝', '已过期']

interface CardRow {
  id: number
  from_id: number
  to_id: number
  status: number
  created_at: number
}

type ListedCard = UserRow & { card_id: number; card_status: number; sent_at: number; matched: number }

/** The column of the other user, and the condition for the list. */
const LIST_SQL = {
  received: { other: 'from_id', rule: 'k.to_id = :me AND k.to_hid = 0' },
  sent: { other: 'to_id', rule: 'k.from_id = :me AND k.from_hid = 0' },
}

function listCards({ db }: Context, me: number, list: keyof typeof LIST_SQL, rule = 'TRUE'): ListedCard[] {
  const { other, rule: own } = LIST_SQL[list]
  return db.all<ListedCard>(
    `SELECT u.*, k.id AS card_id, k.status AS card_status, k.created_at AS sent_at, ${hasMatched('u.id')} AS matched
     FROM cards k JOIN users u ON u.id = k.${other}
     WHERE ${own} AND ${rule} ORDER BY k.created_at DESC LIMIT ${MAX_CARDS}`,
    { me },
  )
}

function statusOf({ now }: Context, { status, created_at }: Pick<CardRow, 'status' | 'created_at'>): number {
  return status === CARD_STATE.open && created_at <= now() - REQUEST_LIFETIME_MS ? CARD_STATE.expired : status
}

const daysLeft = ({ now }: Context, sentAt: number): number =>
  Math.max(0, Math.ceil((sentAt + REQUEST_LIFETIME_MS - now()) / DAY_MS))

export const receivedCards = (context: Context, me: number) =>
  cardItems(context, me, listCards(context, me, 'received')).map((card) => ({
    ...card,
    userxid: card.userId,
    userxname: card.nickname,
  }))

export const sentCards = (context: Context, me: number, includesExpired: boolean) =>
  cardItems(context, me, listCards(context, me, 'sent'))
    .filter(({ status }) => includesExpired || status !== CARD_STATE.expired)
    .map((card) => ({ ...card, useroid: card.userId, useroname: card.nickname }))

export function exchangedCards(context: Context, me: number) {
  const rule = `k.status = ${CARD_STATE.exchanged}`
  const cards = [...listCards(context, me, 'received', rule), ...listCards(context, me, 'sent', rule)]
  return cardItems(context, me, cards.sort((one, other) => other.sent_at - one.sent_at).slice(0, MAX_CARDS))
}

function cardItems(context: Context, me: number, cards: ListedCard[]) {
  const mine = ownMatchProfile(findUser(context.db, me)!)
  return cards.map((user) => {
    const { card_id, card_status, sent_at } = user
    const status = statusOf(context, { status: card_status, created_at: sent_at })
    const isBlocked = hasMark(context, user.id, 'block', me)
    const fields = cardFields(user, {
      exchanged: status === CARD_STATE.exchanged && !isBlocked,
      matched: Boolean(user.matched) && !isBlocked,
    })
    const { city, title, business1, company, email } = fields
    return {
      id: card_id,
      typeid: status,
      status,
      statusText: STATUS_TEXTS[status],
      remainDays: status === CARD_STATE.open ? daysLeft(context, sent_at) : 0,
      addtime: timeText(sent_at),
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
  })
}

/** The exchange between two users, or else the last request that `me` has sent. */
function lastCard({ db }: Context, me: number, other: number): CardRow | undefined {
  return db.get<CardRow>(
    `SELECT * FROM cards WHERE from_id = :me AND to_id = :other
       OR from_id = :other AND to_id = :me AND status = ${CARD_STATE.exchanged}
     ORDER BY status = ${CARD_STATE.exchanged} DESC, created_at DESC`,
    { me, other },
  )
}

/** The state of an exchange or of the user's own request; null if there is neither. */
export function cardStatus(context: Context, me: number, other: number) {
  const card = lastCard(context, me, other)
  if (!card) return { status: null, remainDays: 0 }
  const status = statusOf(context, card)
  return { status, remainDays: status === CARD_STATE.open ? daysLeft(context, card.created_at) : 0 }
}

/**
 * Sends a request, which can only be repeated once it has expired. If the other user has already sent one, it
 * is accepted instead.
 */
export function sendCard(context: Context, me: number, other: number): { sessionId: number | null } {
  const { db, now } = context
  if (me === other) fail(400, '不能给自己递名片')
  requireExistingUser(db, other)
  requireMessagingAllowed(context, me, other)

  db.transaction(() => {
    const previous = lastCard(context, me, other)
    if (previous && statusOf(context, previous) !== CARD_STATE.expired) fail(409, '您已向该用户递出过名片')

    const incoming = db.get<CardRow>(
      `SELECT * FROM cards WHERE from_id = ? AND to_id = ? AND status = ${CARD_STATE.open} ORDER BY id DESC`,
      other,
      me,
    )
    if (incoming && statusOf(context, incoming) === CARD_STATE.open)
      return answerCard(context, me, incoming.id, true)

    if (previous)
      db.run('UPDATE cards SET created_at = ?, from_hid = 0, to_hid = 0 WHERE id = ?', now(), previous.id)
    else db.insert('cards', { from_id: me, to_id: other, created_at: now() })
    notify(context, me, other, '向你递出了名片', '/pages/messages/tongxunlv_dai')
  })
  return { sessionId: findPrivateChat(context, me, other) ?? null }
}

/** Accepts or declines a request. Accepting it makes the two users friends. */
export function answerCard(context: Context, me: number, cardId: number, accepts: boolean): void {
  const { db, now } = context
  const card =
    db.get<CardRow>('SELECT * FROM cards WHERE id = ? AND to_id = ?', cardId, me) ??
    fail(404, '名片请求不存在')
  const answer = accepts ? CARD_STATE.exchanged : CARD_STATE.declined
  if (card.status === answer) return // repeated after a lost reply

  const status = statusOf(context, card)
  if (status === CARD_STATE.expired) fail(460, '名片请求已过期')
  if (status !== CARD_STATE.open) fail(460, '该名片请求已处理')
  if (accepts) requireMessagingAllowed(context, me, card.from_id)
  db.transaction(() => {
    db.run('UPDATE cards SET status = ?, handled_at = ? WHERE id = ?', answer, now(), cardId)
    if (accepts) notify(context, me, card.from_id, '已同意与您交换名片', `/pages/messages/info?userId=${me}`)
  })
}

function notify(context: Context, me: number, other: number, text: string, link: string): void {
  const { nickname } = findUser(context.db, me)!
  addNotice(context, {
    user_id: other,
    type: NOTICE.system,
    title: '名片交换',
    actor_id: me,
    content: `${named(nickname)}${text}`,
    link,
  })
}

/** Hides a request from the user's own lists. An exchange stays valid. */
export function deleteCard({ db }: Context, me: number, cardId: number): void {
  db.run('UPDATE cards SET from_hid = 1 WHERE id = ? AND from_id = ?', cardId, me)
  db.run('UPDATE cards SET to_hid = 1 WHERE id = ? AND to_id = ?', cardId, me)
}

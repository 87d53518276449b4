import { DAY_MS } from '#shared/durations'
import { CARD_STATE } from '#shared/states'
import { NOTICE } from '#shared/messages'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { findUser, requireOpenUser } from '../accounts/users'
import { findPrivateChat, requireMessagingAllowed } from '../chats/chats'
import { named } from '../noticeTexts'
import { addNotice, CARD_REQUESTS_PAGE } from '../notices'

/** Requests to exchange business cards expire after this time. */
const OPEN_DAYS = 7
export const REQUEST_LIFETIME_MS = OPEN_DAYS * DAY_MS

interface CardRow {
  id: number
  from_id: number
  to_id: number
  status: number
  created_at: number
}

export function statusOf(
  { now }: Context,
  { status, created_at }: Pick<CardRow, 'status' | 'created_at'>,
): number {
  return status === CARD_STATE.open && created_at <= now() - REQUEST_LIFETIME_MS ? CARD_STATE.expired : status
}

export const daysLeft = ({ now }: Context, sentAt: number): number =>
  Math.max(0, Math.ceil((sentAt + REQUEST_LIFETIME_MS - now()) / DAY_MS))

/** The exchange between two users, or else the last request that `me` has sent. */
function lastCard({ db }: Context, me: number, other: number): CardRow | undefined {
  return db.get<CardRow>(
    `SELECT * FROM cards WHERE from_id = :me AND to_id = :other
       OR from_id = :other AND to_id = :me AND status = ${CARD_STATE.exchanged}
     ORDER BY status = ${CARD_STATE.exchanged} DESC, created_at DESC`,
    { me, other },
  )
}

/** The request that `me` has received from the other user and may still answer. */
function waitingRequest(context: Context, me: number, other: number): CardRow | undefined {
  const card = context.db.get<CardRow>(
    `SELECT * FROM cards WHERE from_id = ? AND to_id = ? AND status = ${CARD_STATE.open} ORDER BY id DESC`,
    other,
    me,
  )
  return card && statusOf(context, card) === CARD_STATE.open ? card : undefined
}

/**
 * The state of an exchange or of the user's own request. Null if there is neither, or if the other user waits for an
 * answer: sending a card then accepts theirs.
 */
export function cardStatus(context: Context, me: number, other: number) {
  const card = lastCard(context, me, other)
  if (!card || waitingRequest(context, me, other)) return { status: null, remainDays: 0 }
  const status = statusOf(context, card)
  return { status, remainDays: status === CARD_STATE.open ? daysLeft(context, card.created_at) : 0 }
}

function requireExchangeAllowed(context: Context, me: number, other: number): void {
  requireOpenUser(context.db, me, other)
  requireMessagingAllowed(context, me, other)
}

/**
 * Sends a request, which can only be repeated once it has expired. If the other user has already sent one, it
 * is accepted instead.
 */
export function sendCard(context: Context, me: number, other: number): { sessionId: number | null } {
  const { db, now } = context
  if (me === other) fail(400, '不能给自己递名片')
  requireExchangeAllowed(context, me, other)

  db.transaction(() => {
    const incoming = waitingRequest(context, me, other)
    if (incoming) return answerCard(context, me, incoming.id, true)

    const previous = lastCard(context, me, other)
    if (previous && statusOf(context, previous) !== CARD_STATE.expired) fail(409, '您已向该用户递出过名片')
    if (previous)
      db.run(
        `UPDATE cards SET created_at = ?, from_hid = 0, to_hid = 0, from_hid_exchange = 0, to_hid_exchange = 0
         WHERE id = ?`,
        now(),
        previous.id,
      )
    else db.insert('cards', { from_id: me, to_id: other, created_at: now() })
    notify(context, me, other, '向你递出了名片', CARD_REQUESTS_PAGE)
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
  if (accepts) requireExchangeAllowed(context, me, card.from_id)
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

/** Columns that hide a card from its sender's and its receiver's lists: of requests, and of exchanged cards. */
const HIDDEN_COLUMNS: Record<string, [sender: string, receiver: string]> = {
  requests: ['from_hid', 'to_hid'],
  exchange: ['from_hid_exchange', 'to_hid_exchange'],
}

/** Hides a card from one of the user's own lists, or from both for older apps, which name none. */
export function deleteCard({ db }: Context, me: number, cardId: number, list: string): void {
  const columns = Object.hasOwn(HIDDEN_COLUMNS, list) ? [HIDDEN_COLUMNS[list]] : Object.values(HIDDEN_COLUMNS)
  for (const [sender, receiver] of columns) {
    db.run(`UPDATE cards SET ${sender} = 1 WHERE id = ? AND from_id = ?`, cardId, me)
    db.run(`UPDATE cards SET ${receiver} = 1 WHERE id = ? AND to_id = ?`, cardId, me)
  }
}

import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fail } from '../../http/reply'
import { timeText } from '../../http/time'

const DAY_MS = 24 * 60 * 60_000

/** So long a request waits for its answer. */
const OPEN_DAYS = 7

const MAX_CARDS = 200

const CARD = { open: 0, exchanged: 1, declined: 2, expired: 3 } as const

const STATUS_TEXTS = ['待处理', '已交换', '已拒绝', '已过期']

interface CardRow {
  id: number
  status: number
  created_at: number
}

function statusOf({ now }: Context, { status, created_at }: CardRow): number {
  return status === CARD.open && created_at <= now() - OPEN_DAYS * DAY_MS ? CARD.expired : status
}

/** Requests to exchange business cards that the user has got, the newest first. */
export function receivedCards(context: Context, me: number) {
  return context.db
    .all<CardRow & { from_id: number; nickname: string; avatar: string | null }>(
      `SELECT k.id, k.status, k.created_at, k.from_id, u.nickname, u.avatar
       FROM cards k JOIN users u ON u.id = k.from_id
       WHERE k.to_id = ? AND k.to_hid = 0 ORDER BY k.created_at DESC LIMIT ${MAX_CARDS}`,
      me,
    )
    .map((card) => ({
      ...cardItem(context, card),
      userxid: card.from_id,
      userxname: card.nickname,
      avatar: mediaUrl(card.avatar),
    }))
}

function cardItem(context: Context, card: CardRow) {
  const status = statusOf(context, card)
  const leftMs = card.created_at + OPEN_DAYS * DAY_MS - context.now()
  return {
    id: card.id,
    typeid: status,
    status,
    statusText: STATUS_TEXTS[status],
    remainDays: status === CARD.open ? Math.ceil(leftMs / DAY_MS) : 0,
    addtime: timeText(card.created_at),
  }
}

/** Answers a request that the user has got. Both may see each other's cards once it is accepted. */
export function answerCard(context: Context, me: number, cardId: number, accepts: boolean): void {
  const { db, now } = context
  const card =
    db.get<CardRow>('SELECT id, status, created_at FROM cards WHERE id = ? AND to_id = ?', cardId, me) ??
    fail(404, '名片请求不存在')
  const answer = accepts ? CARD.exchanged : CARD.declined
  if (card.status === answer) return // the first try arrived, its reply did not

  const status = statusOf(context, card)
  if (status === CARD.expired) fail(460, '名片请求已过期')
  if (status !== CARD.open) fail(460, '该名片请求已处理')
  db.run('UPDATE cards SET status = ?, handled_at = ? WHERE id = ?', answer, now(), cardId)
}

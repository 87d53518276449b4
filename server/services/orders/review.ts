/*
 * Decides whether an order can be reviewed, and stores the review. `canReview` answers yes or no,
 * while `reviewOrder` runs the same checks one by one, so that the first that fails picks the
 * message. The review becomes a row in `comments`, written together with a notice to the content's
 * owner.
 */
import { NOTICE } from '#shared/messages'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import type { ContentRow } from '../content/content'
import { firstPicture, linkToContent } from '../content/content'
import { noticeTexts } from '../noticeTexts'
import { addNotice } from '../notices'
import { LISTED_ORDERS, type ListedOrder } from './records'
import { type OrderRow, ownOrder } from './transitions'

export interface NewReview {
  /** 1 to 5. */
  score: number
  body: string
  /** File keys joined by ";". */
  imgs: string
}

/** A returned ticket was never used, while a tour may be refunded after the journey. */
const isPaid = ({ kind, status }: Pick<OrderRow, 'kind' | 'status'>): boolean =>
  status !== 'unpaid' && status !== 'cancelled' && (kind === 'product' || status !== 'refunded')

type Reviewed = Omit<ListedOrder, 'contact'>

/**
 * Each kind has its own column: `calledOff` counts for a product order, `eventDeletedAt` for the
 * others.
 */
const isCancelled = ({ kind, calledOff, eventDeletedAt }: Reviewed): boolean =>
  kind === 'product' ? calledOff !== null : eventDeletedAt !== null

const isOwn = ({ buyer_id, seller_id }: Reviewed): boolean => buyer_id === seller_id

export const canReview = (order: Reviewed): boolean =>
  isPaid(order) && !isCancelled(order) && !order.reviewed && !isOwn(order)

/** Publishes the buyer's review of an order or booking. */
export function reviewOrder(
  context: Context,
  me: number,
  id: number,
  kinds: OrderRow['kind'][],
  review: NewReview,
): void {
  const { db, now } = context
  // Called only for its refusal: 404 unless `me` is the buyer and the order is of one of `kinds`.
  // The row it returns lacks fields such as `reviewed`, so the order is read again below.
  ownOrder(context, me, id, 'buyer', kinds)
  const order = db.get<ListedOrder>(`${LISTED_ORDERS} WHERE o.id = ?`, id)!
  const { kind, content_id } = order
  if (!isPaid(order)) fail(409, '该订单未完成支付，无法评价')
  if (isCancelled(order)) fail(409, `${kind === 'product' ? '服务' : '展会'}已取消，无法评价`)
  if (isOwn(order)) fail(460, '不能评价自己发布的内容')
  if (order.reviewed) fail(409, kind === 'product' ? '您已评价过该订单' : '您已评价过该展会')

  const content = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', content_id)!
  // If the notice can't be stored, the review isn't kept either.
  db.transaction(() => {
    // `review` is spread first, so the keys below win over any of the same name in it.
    db.insert('comments', {
      ...review,
      kind: 'review',
      content_id,
      user_id: me,
      order_id: id,
      created_at: now(),
    })
    addNotice(context, {
      user_id: content.user_id,
      type: NOTICE.system,
      title: '评价通知',
      actor_id: me,
      content: noticeTexts.rated(content.title, review.score),
      link: linkToContent(content),
      img: firstPicture(content),
    })
  })
}

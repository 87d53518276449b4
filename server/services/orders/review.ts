import type { Context } from '../../context'
import { fail } from '../../http/reply'
import type { ContentRow } from '../content/content'
import { firstPicture, pageOfContent } from '../content/content'
import { addNotice, NOTICE } from '../notices'
import type { ListedOrder } from './records'
import { type OrderRow, type OrderStatus, ownOrder } from './steps'

export interface NewReview {
  /** 1 to 5. */
  score: number
  body: string
  /** File keys joined by ";". */
  imgs: string
}

const isPaid = (status: OrderStatus): boolean => status !== 'unpaid' && status !== 'cancelled'

export const canReview = ({ status, reviewed }: Pick<ListedOrder, 'status' | 'reviewed'>): boolean =>
  isPaid(status) && !reviewed

/** The buyer's verdict on what was ordered or booked: one for each order, below the content for all to read. */
export function reviewOrder(
  context: Context,
  me: number,
  id: number,
  kinds: OrderRow['kind'][],
  review: NewReview,
): void {
  const { db, now } = context
  const { status, content_id } = ownOrder(context, me, id, 'buyer', kinds)
  if (!isPaid(status)) fail(409, '该订单未完成支付，无法评价')
  if (db.value('SELECT 1 FROM comments WHERE order_id = ?', id)) fail(409, '您已评价过该订单')

  const content = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', content_id)!
  db.transaction(() => {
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
      actor_id: me,
      content: `《${content.title}》收到${review.score}星评价`,
      link: pageOfContent(content),
      img: firstPicture(content),
    })
  })
}

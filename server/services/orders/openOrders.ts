import { DAY_MS } from '#shared/durations'
import { toYuan } from '#shared/money'
import type { Context } from '../../context'
import { timeText } from '../../time'
import { closedSellerContact } from '../accounts/closedSellers'
import { CALLED_OFF } from './refundRights'
import type { OrderRow } from './transitions'

/** Expired orders are listed this long, since their payment may still arrive. */
const EXPIRED_DAYS = 7

/** Refused refund requests are listed this long after the tour: the buyer may ask again, or call the operator. */
const REFUSED_DAYS = 30

interface OpenOrder extends OrderRow {
  merchant: string
  isCalledOff: number
}

function shownStatus({ status, refused_at, isCalledOff }: OpenOrder): string {
  if (status === 'cancelled') return 'expired'
  if (status === 'open' && isCalledOff) return 'called off'
  return refused_at ? 'refused' : status
}

/**
 * Tour and visa orders for the operator: refund requests without an answer, the longest waiting first, then unpaid,
 * paid and recently expired ones, newest first. Number, booker and merchant identify a payment. Merchants who have
 * deleted their account are listed with their phone number and verified company.
 */
export const openOrders = ({ db, now }: Pick<Context, 'db' | 'now'>) =>
  db
    .all<OpenOrder>(
      `SELECT o.*, ${CALLED_OFF} IS NOT NULL AS isCalledOff,
         trim(u.nickname || ' (' || u.id || ') ' || ${closedSellerContact('u.id')}) AS merchant
       FROM orders o JOIN content c ON c.id = o.content_id JOIN users u ON u.id = o.seller_id
       WHERE o.kind = 'product' AND (o.status IN('unpaid', 'open', 'refunding')
         OR o.status = 'cancelled' AND o.expired = 1 AND o.changed_at > :expiredSince
         OR o.status = 'done' AND o.refused_at IS NOT NULL AND o.changed_at > :refusedSince)
       ORDER BY o.status <> 'refunding', iif(o.status = 'refunding', o.changed_at, -o.id)`,
      { expiredSince: now() - EXPIRED_DAYS * DAY_MS, refusedSince: now() - REFUSED_DAYS * DAY_MS },
    )
    .map((order) => {
      const { id, no, title, merchant, total, status, created_at, changed_at, contact } = order
      const { yudingName = '', yudingPhone = '' } = JSON.parse(contact) as Record<string, string>
      const waitingDays = Math.floor((now() - (changed_at ?? created_at)) / DAY_MS)
      return {
        id,
        no,
        placed: timeText(created_at).slice(0, 16),
        title,
        merchant,
        booker: `${yudingName} ${yudingPhone}`.trim(),
        yuan: toYuan(total),
        status: shownStatus(order),
        ...(status === 'refunding' && { waits: `${waitingDays} days` }),
      }
    })

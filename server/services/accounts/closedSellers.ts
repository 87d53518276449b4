import { DAY_MS } from '#shared/durations'
import { VERIFICATION } from '#shared/states'
import type { Context } from '../../context'
import { KNOWN_EVENTS } from '../orders/knownEvents'
import { ORDER_END } from '../orders/periods'

/** How long after the end of an order its buyer may still ask for the money. */
const CLAIM_PERIOD_MS = 182 * DAY_MS

/** Orders of the seller ":userId" that may have been paid, tickets included. Booths are agreed outside the app. */
const CLAIMS = `SELECT ${ORDER_END} + ${CLAIM_PERIOD_MS} AS until FROM orders o JOIN ${KNOWN_EVENTS} c ON c.id = o.content_id
  WHERE o.seller_id = :userId AND o.total > 0 AND ${ORDER_END} BETWEEN :now - ${CLAIM_PERIOD_MS} AND 8e15`

/** Number of the user's sales for which buyers may still ask for their money. */
export const countOpenClaims = ({ db, now }: Context, userId: number): number =>
  db.value(`SELECT count(*) FROM (${CLAIMS})`, { userId, now: now() })!

/**
 * Stores how the operator can reach a merchant, before the account is deleted: their buyers' money may have to be
 * returned. Kept until half a year after the end of the last order.
 */
export const rememberSeller = ({ db, now }: Context, userId: number): void =>
  void db.run(
    `INSERT INTO closed_sellers(user_id, phone, company, credit_code, until)
     SELECT u.id, u.phone, a.data ->> 'companyName', a.data ->> 'creditCode', claims.until
     FROM users u JOIN (SELECT max(until) AS until FROM (${CLAIMS})) claims
       LEFT JOIN applications a ON a.user_id = u.id AND a.kind = 'qy' AND a.status = ${VERIFICATION.verified}
     WHERE u.id = :userId AND claims.until IS NOT NULL ORDER BY a.id DESC LIMIT 1`,
    { userId, now: now() },
  )

/** SQL expression: phone number and company of the deleted seller with this id, or "". */
export const closedSellerContact = (id: string): string =>
  `ifnull((SELECT concat_ws(' ', phone, company, credit_code) FROM closed_sellers WHERE user_id = ${id}), '')`

/** Background job. */
export const forgetClosedSellers = ({ db, now }: Context): void =>
  void db.run('DELETE FROM closed_sellers WHERE until <= ?', now())

import { VERIFICATION } from '#shared/states'
import type { Context } from '../../context'

const UNSETTLED_SALES = "seller_id = :userId AND kind = 'product' AND status IN('open', 'refunding')"

/** Number of paid orders for the user's tours and visa services that are neither done nor refunded. */
export const countUnsettledSales = ({ db }: Context, userId: number): number =>
  db.value(`SELECT count(*) FROM orders WHERE ${UNSETTLED_SALES}`, { userId })!

/**
 * Stores how the operator can reach a merchant, before the account is deleted: their buyers' money may have to be
 * returned. A trigger deletes it when the last paid order is settled.
 */
export const rememberSeller = ({ db }: Context, userId: number): void =>
  void db.run(
    `INSERT INTO closed_sellers(user_id, phone, company, credit_code)
     SELECT u.id, u.phone, a.data ->> 'companyName', a.data ->> 'creditCode' FROM users u
       LEFT JOIN applications a ON a.user_id = u.id AND a.kind = 'qy' AND a.status = ${VERIFICATION.verified}
     WHERE u.id = :userId AND EXISTS(SELECT 1 FROM orders WHERE ${UNSETTLED_SALES}) ORDER BY a.id DESC LIMIT 1`,
    { userId },
  )

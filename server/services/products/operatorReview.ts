import { PRODUCT_STATE as STATE } from '#shared/states'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { config } from '../config'
import { PRODUCTS } from '../content/kinds'
import { approveProduct, waitingProducts } from './publishing'

/** Key in the table `config`: the version of each product that the operator was last shown. */
const LISTED = 'listed products'

type Versions = Record<string, string | null>

const versionsInReview = ({ db }: Pick<Context, 'db'>): string =>
  db.value<string>(
    `SELECT json_group_object(id, client_id) FROM content
     WHERE kind IN(${PRODUCTS}) AND status IN(${STATE.inReview}, ${STATE.offlineInReview}) AND deleted_at IS NULL`,
  )!

/** Products in review, for the operator, who may then approve these versions. */
export function listForReview(context: Pick<Context, 'db'>, baseUrl: string) {
  context.db.run('INSERT OR REPLACE INTO config VALUES(?, ?)', LISTED, versionsInReview(context))
  return waitingProducts(context, baseUrl)
}

/** Refuses a product that its publisher has changed while the operator was reading. */
export function requireListed(context: Pick<Context, 'db'>, id: number): void {
  const waiting = (JSON.parse(versionsInReview(context)) as Versions)[id]
  if (waiting === undefined) fail(404, `no product ${id} waits for a review`)
  if (waiting !== config<Versions>(context, LISTED)?.[id])
    fail(409, `product ${id} is new or has changed since "products" listed it: list and read it again`)
}

export function approveListed(context: Pick<Context, 'db' | 'now' | 'pushFrame'>, id: number): void {
  context.db.transaction(() => {
    requireListed(context, id)
    approveProduct(context, id)
  })
}

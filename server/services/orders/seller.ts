import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { findUser } from '../accounts/users'

/** Refuses an order if the seller has deleted their account: nobody would answer it. */
export function requireExistingSeller({ db }: Context, sellerId: number): void {
  if (!findUser(db, sellerId)) fail(409, '发布者已注销，无法预订')
}

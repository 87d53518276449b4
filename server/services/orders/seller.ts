import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { findUser } from '../accounts/users'

/** An entry may outlast its publisher's account. Then nobody would answer an order. */
export function requireSeller({ db }: Context, sellerId: number): void {
  if (!findUser(db, sellerId)) fail(409, '发布者已注销，无法预订')
}

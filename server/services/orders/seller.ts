import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { findUser } from '../accounts/users'

/** What somebody has published may outlast their account. Nobody would answer an order of it. */
export function requireSeller({ db }: Context, sellerId: number): void {
  if (!findUser(db, sellerId)) fail(409, '发布者已注销，无法预订')
}

import { toFen, toYuan } from '#shared/money'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { findUser } from '../accounts/users'

/** Refuses an order if the seller has deleted their account: nobody would answer it. */
export function requireExistingSeller({ db }: Context, sellerId: number): void {
  if (!findUser(db, sellerId)) fail(409, '发布者已注销，无法预订')
}

/**
 * Refuses an order if the price has changed since the app showed it. `shown` is in yuan, if the app sent it.
 */
export function refuseChangedPrice(shown: number | undefined, fen: number): void {
  if (shown === undefined || toFen(shown) === fen) return
  fail(409, `价格已变为¥${toYuan(fen)}，请确认后重新提交`)
}

/**
 * Refuses an order if the dates of the tour or exhibition, or the activity's start, have changed since the app showed
 * them. `shown` is "" if the app didn't send it.
 */
export function refuseChangedTime(shown: string, time: string): void {
  if (shown && time && shown !== time) fail(409, `时间已改为${time}，请确认后重新提交`)
}

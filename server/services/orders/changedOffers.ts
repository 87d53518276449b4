import { toFen, toYuan } from '#shared/money'
import { fail } from '../../http/reply'

/**
 * Nobody orders at another price than the one on the screen: what has changed since is told instead. `shown` is in
 * yuan; undefined when the request doesn't say.
 */
export function refuseChangedPrice(shown: number | undefined, fen: number): void {
  if (shown === undefined || toFen(shown) === fen) return
  fail(409, `价格已变为¥${toYuan(fen)}，请确认后重新提交`)
}

/** Nor for another time. `shown` is as the server has sent it; "" when the request doesn't say. */
export function refuseChangedTime(shown: string, time: string): void {
  if (shown && time && shown !== time) fail(409, `时间已改为${time}，请确认后重新提交`)
}

import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { isNamed } from '../accounts/anonymity'
import { KIND } from '../content/kinds'

/** Companions are only counted up to this number. */
const MAX_COMPANIONS = 999
const MAX_AVATARS = 3

/** SQL condition: sign-ups that are neither refunded nor cancelled. */
export const ACTIVE_SIGNUP = "kind = 'signup' AND status = 'open'"

/** Other guests of past activities that ":user" attended or organised. A cancelled one was deleted before its end. */
const COMPANIONS = `
  SELECT DISTINCT guest.buyer_id AS id
  FROM (SELECT content_id FROM orders WHERE buyer_id = :user AND ${ACTIVE_SIGNUP}
    UNION SELECT id FROM content WHERE user_id = :user AND kind = ${KIND.activity}) own
  CROSS JOIN content c ON c.id = own.content_id AND c.end_at < ifnull(c.deleted_at, :now)
  CROSS JOIN (SELECT content_id, buyer_id FROM orders WHERE ${ACTIVE_SIGNUP}) guest ON guest.content_id = c.id
  WHERE guest.buyer_id <> :user LIMIT ${MAX_COMPANIONS}`

/** People with whom a user has done activities: their number, and some avatars. */
export function companionsOf(
  { db, now }: Context,
  me: number,
  user: number,
): { count: number; avatars: string[] } {
  const ids = db.column(COMPANIONS, { user, now: now() })
  const avatars = db.column<string>(
    `SELECT u.avatar FROM json_each(:ids) found CROSS JOIN users u ON u.id = found.value
     WHERE u.avatar IS NOT NULL AND ${isNamed('u', ':isFellow')} LIMIT ${MAX_AVATARS}`,
    { me, isFellow: Number(me === user), ids: JSON.stringify(ids) },
  )
  return { count: ids.length, avatars: avatars.map(mediaUrl) }
}

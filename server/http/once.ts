import { createHash } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import type { Context } from '../context'
import { text } from './input'
import { requireUser } from './login'
import { replyWith } from './reply'

/** Nobody sends a request again after so long. */
const KEPT_MS = 24 * 3_600_000

const ALREADY_SENT = '您已提交过，以首次提交的内容为准'

/**
 * Does a write once for each `clientId` that its sender gives it: sent again after a lost reply, or tapped five
 * times, it answers what it answered first, and says so when something has been changed since. `write` gives plain
 * data, and what comes out is the route's reply.
 *
 * A form that can be saved again and again brings `rewrite`: it puts what has been changed since over what the first
 * one has made.
 */
export function once<Data>(
  context: Context,
  request: FastifyRequest,
  write: () => Data,
  rewrite?: (first: Data) => Data,
): Data {
  const { db, now } = context
  const clientId = text(request, 'clientId', 64)
  if (!clientId) return write()

  const user_id = requireUser(request)
  const name = `${request.routeOptions.url} ${clientId}`
  const sent = createHash('sha1')
    .update(JSON.stringify(request.body ?? null))
    .digest('base64')
  return db.transaction(() => {
    const known = db.get<{ answer: string | null; sent: string | null }>(
      'SELECT answer, sent FROM answered WHERE user_id = ? AND request = ?',
      user_id,
      name,
    )
    if (known) {
      const data = (known.answer === null ? undefined : JSON.parse(known.answer)) as Data
      if (known.sent === sent) return data
      if (!rewrite) return replyWith({ data: data ?? null, msg: ALREADY_SENT }) as Data

      const rewritten = rewrite(data)
      db.run(
        'UPDATE answered SET answer = ?, sent = ? WHERE user_id = ? AND request = ?',
        JSON.stringify(rewritten),
        sent,
        user_id,
        name,
      )
      return rewritten
    }

    const data = write()
    db.run('DELETE FROM answered WHERE at < ?', now() - KEPT_MS)
    db.insert('answered', { user_id, request: name, answer: JSON.stringify(data), sent, at: now() })
    return data
  })
}

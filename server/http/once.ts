import type { FastifyRequest } from 'fastify'
import type { Context } from '../context'
import { text } from './input'
import { requireUser } from './login'

/** Nobody sends a request again after so long. */
const KEPT_MS = 24 * 3_600_000

/**
 * Does a write once for each `clientId` that its sender gives it: sent again after a lost reply, or tapped five
 * times, it answers what it answered first. `write` gives plain data.
 */
export function once<Data>(context: Context, request: FastifyRequest, write: () => Data): Data {
  const { db, now } = context
  const clientId = text(request, 'clientId', 64)
  if (!clientId) return write()

  const user_id = requireUser(request)
  const name = `${request.routeOptions.url} ${clientId}`
  return db.transaction(() => {
    const known = db.get<{ answer: string | null }>(
      'SELECT answer FROM answered WHERE user_id = ? AND request = ?',
      user_id,
      name,
    )
    if (known) return (known.answer === null ? undefined : JSON.parse(known.answer)) as Data

    const data = write()
    db.run('DELETE FROM answered WHERE at < ?', now() - KEPT_MS)
    db.insert('answered', { user_id, request: name, answer: JSON.stringify(data), at: now() })
    return data
  })
}

import { createHash } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../context'
import { text } from './input'
import { requireUser } from './login'
import { replyWith } from './reply'

/** Nobody sends a request again after so long. */
const KEPT_MS = DAY_MS

const ALREADY_SENT = '您已提交过，以首次提交的内容为准'

/** What was answered may name people, who may have gone since. */
export const deleteExpiredAnswers = ({ db, now }: Context): void =>
  void db.run('DELETE FROM answered WHERE at < ?', now() - KEPT_MS)

interface Again<Data> {
  /** Whether what the first one did still stands. Left out where nothing takes it back. */
  isStillValid?: (first: Data) => boolean
}

/**
 * Does a write once for each `clientId` that its sender gives it: sent again after a lost reply, or tapped five
 * times, it answers what it answered first, and says so when something has been changed since. `write` gives plain
 * data, and what comes out is the route's reply.
 *
 * What has been taken back since, such as an order that was cancelled, is done anew: `isStillValid` tells.
 */
export function idempotent<Data>(
  context: Context,
  request: FastifyRequest,
  write: () => Data,
  { isStillValid = () => true }: Again<Data> = {},
): Data {
  const { db, now } = context
  if (!clientIdOf(request)) return write()

  const user_id = requireUser(request)
  const sent = createHash('sha1')
    .update(JSON.stringify(request.body ?? null))
    .digest('base64')
  return db.transaction(() => {
    const name = nameOf(request)
    const known = recall<Data>(context, request)
    if (known && isStillValid(known.first)) {
      const { first } = known
      if (known.sent === sent) return first
      return replyWith({ data: first ?? null, msg: ALREADY_SENT }) as Data
    }

    const data = write()
    db.run('DELETE FROM answered WHERE user_id = ? AND request = ?', user_id, name)
    db.insert('answered', { user_id, request: name, answer: JSON.stringify(data), sent, at: now() })
    return data
  })
}

/** For a GET at the address of such a write, by which somebody who got no reply asks whether it has arrived. */
export function hasArrived<Data>(
  context: Context,
  request: FastifyRequest,
  isStillValid: (first: Data) => boolean = () => true,
): boolean {
  const known = recall<Data>(context, request)
  return Boolean(known && isStillValid(known.first))
}

const clientIdOf = (request: FastifyRequest): string => text(request, 'clientId', 64)

const nameOf = (request: FastifyRequest): string => `${request.routeOptions.url} ${clientIdOf(request)}`

/** What was answered under this name, and to what. */
function recall<Data>(
  { db }: Context,
  request: FastifyRequest,
): { first: Data; sent: string | null } | undefined {
  const known = db.get<{ answer: string | null; sent: string | null }>(
    'SELECT answer, sent FROM answered WHERE user_id = ? AND request = ?',
    requireUser(request),
    nameOf(request),
  )
  return known && { first: (known.answer ? JSON.parse(known.answer) : undefined) as Data, sent: known.sent }
}

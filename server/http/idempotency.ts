import { createHash } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../context'
import { text } from './input'
import { requireUser } from './login'
import { replyWith } from './reply'

/** Nobody sends a request again after so long. */
const ANSWER_TTL_MS = DAY_MS

const ALREADY_SENT = '您已提交过，以首次提交的内容为准'

/** What was answered may name people, who may have gone since. */
export const deleteExpiredAnswers = ({ db, now }: Context): void =>
  void db.run('DELETE FROM answered WHERE at < ?', now() - ANSWER_TTL_MS)

interface IdempotencyOptions<Data> {
  /** Whether what the first one did still stands. Left out where nothing takes it back. */
  isStillValid?: (answer: Data) => boolean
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
  { isStillValid = () => true }: IdempotencyOptions<Data> = {},
): Data {
  const { db, now } = context
  if (!clientIdOf(request)) return write()

  const user_id = requireUser(request)
  const bodyHash = createHash('sha1')
    .update(JSON.stringify(request.body ?? null))
    .digest('base64')
  return db.transaction(() => {
    const key = requestKey(request)
    const stored = storedAnswer<Data>(context, request)
    if (stored && isStillValid(stored.answer)) {
      const { answer } = stored
      if (stored.bodyHash === bodyHash) return answer
      return replyWith({ data: answer ?? null, msg: ALREADY_SENT }) as Data
    }

    const data = write()
    db.run('DELETE FROM answered WHERE user_id = ? AND request = ?', user_id, key)
    db.insert('answered', { user_id, request: key, answer: JSON.stringify(data), sent: bodyHash, at: now() })
    return data
  })
}

/** For a GET at the address of such a write, by which somebody who got no reply asks whether it has arrived. */
export function hasArrived<Data>(
  context: Context,
  request: FastifyRequest,
  isStillValid: (answer: Data) => boolean = () => true,
): boolean {
  const stored = storedAnswer<Data>(context, request)
  return Boolean(stored && isStillValid(stored.answer))
}

const clientIdOf = (request: FastifyRequest): string => text(request, 'clientId', 64)

const requestKey = (request: FastifyRequest): string => `${request.routeOptions.url} ${clientIdOf(request)}`

/** What was answered under this name, and to what. */
function storedAnswer<Data>(
  { db }: Context,
  request: FastifyRequest,
): { answer: Data; bodyHash: string | null } | undefined {
  const row = db.get<{ answer: string | null; sent: string | null }>(
    'SELECT answer, sent FROM answered WHERE user_id = ? AND request = ?',
    requireUser(request),
    requestKey(request),
  )
  return row && { answer: (row.answer ? JSON.parse(row.answer) : undefined) as Data, bodyHash: row.sent }
}

import { createHash } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../context'
import { text } from './input'
import { requireUser } from './login'
import { replyWith } from './reply'

/** How long an answer is stored. The app doesn't repeat a request later. */
const ANSWER_TTL_MS = DAY_MS

const ALREADY_SENT = '您已提交过，以首次提交的内容为准'

/** Old answers may name users who have deleted their account since. */
export const deleteExpiredAnswers = ({ db, now }: Context): void =>
  void db.run('DELETE FROM answered WHERE at < ?', now() - ANSWER_TTL_MS)

interface IdempotencyOptions<Data> {
  /** Whether the first result still exists. Omitted if nothing can undo it. */
  isStillValid?: (answer: Data) => boolean
}

/**
 * Idempotency: runs a write once per user, path and `clientId`, the key that the app sends. A repeated request (lost
 * reply, double tap) gets the stored answer, and a message if its form was changed meanwhile. If the first result no
 * longer exists, such as a cancelled order, `isStillValid` returns false and the write runs again.
 *
 * `write` must return plain data, since its answer is stored as JSON.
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

/** Whether a write has arrived and still counts. The app asks with a GET at the same path if it got no reply. */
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

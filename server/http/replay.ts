import type { FastifyInstance } from 'fastify'
import { MINUTE_MS } from '#shared/durations'
import type { Context } from '../context'
import { sha256 } from '../services/secrets'

/** How long an answer is kept. The app repeats a request as soon as the first try has failed, after 30 s at most. */
const ANSWER_TTL_MS = 2 * MINUTE_MS

/**
 * Idempotency for all writes: a request that is repeated with the same `Idempotency-Key`, because its reply was lost,
 * gets the first answer. The first request may still be running, or have ended the session of both. Answers stay in
 * memory, since some contain a login token; refusals aren't kept, since a flood of them would fill it. For requests
 * that are repeated hours later, see `idempotent`.
 */
export function replayAnswers(app: FastifyInstance, { now }: Pick<Context, 'now'>): void {
  const answers = new Map<string, { answer: unknown; at: number }>() // oldest first

  app.addHook('onRoute', (route) => {
    if (route.method === 'GET' || route.method === 'HEAD') return
    const handler = route.handler
    route.handler = function (request, reply) {
      const { authorization, 'idempotency-key': key } = request.headers
      if (!key) return handler.call(this, request, reply)

      for (const [hash, { at }] of answers) {
        if (at > now() - ANSWER_TTL_MS) break
        answers.delete(hash)
      }
      const requestHash = sha256(JSON.stringify([authorization, request.url, key]))
      const stored = answers.get(requestHash)
      if (stored) return stored.answer

      const answer = Promise.resolve(handler.call(this, request, reply))
      answers.set(requestHash, { answer, at: now() })
      answer.catch(() => answers.delete(requestHash))
      return answer
    }
  })
}

import type { FastifyInstance } from 'fastify'
import { MINUTE_MS } from '#shared/durations'
import type { Context } from '../context'
import { sha256 } from '../services/secrets'

/** How long an answer is kept. The app repeats a request as soon as the first try has failed, after 30 s at most. */
const ANSWER_TTL_MS = 2 * MINUTE_MS

/**
 * Idempotency for every write: a request that is repeated with the same `Idempotency-Key`, because its reply was lost,
 * gets the answer of the first one. That one may still be running, or have ended the session that both were sent with.
 * Answers stay in memory, since some hold a login token; refusals don't, since a flood of them would fill it. What is
 * repeated hours later has a `clientId`: see `once`.
 */
export function replayAnswers(app: FastifyInstance, { now }: Pick<Context, 'now'>): void {
  const answers = new Map<string, { answer: unknown; at: number }>() // the oldest first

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

import type { FastifyInstance, FastifyRequest } from 'fastify'
import { MINUTE_MS } from '#shared/durations'
import type { Context } from '../context'
import { sha256 } from '../services/secrets'

declare module 'fastify' {
  interface FastifyInstance {
    storedAnswers: StoredAnswers
  }
}

/**
 * How long an answer is kept. The app only repeats a request in the first minute, since a later one would run again:
 * clearing a chat would also delete what has arrived meanwhile.
 */
const ANSWER_TTL_MS = 2 * MINUTE_MS

/** Answers to writes, by sender, URL and `Idempotency-Key`. */
class StoredAnswers {
  private readonly answers = new Map<string, { answer: Promise<unknown>; at: number }>() // oldest first

  constructor(private readonly now: () => number) {}

  /** The answer to an earlier request that this one repeats. It may still be pending. */
  find(request: FastifyRequest): Promise<unknown> | undefined {
    for (const [hash, { at }] of this.answers) {
      if (at > this.now() - ANSWER_TTL_MS) break
      this.answers.delete(hash)
    }
    return this.answers.get(hashOf(request))?.answer
  }

  add(request: FastifyRequest, answer: Promise<unknown>): void {
    const hash = hashOf(request)
    this.answers.set(hash, { answer, at: this.now() })
    answer.catch(() => this.answers.delete(hash))
  }
}

const hashOf = ({ headers, url }: FastifyRequest): string =>
  sha256(JSON.stringify([headers.authorization, url, headers['idempotency-key']]))

/** Tells apps that they may repeat a write. Older servers would run it twice. */
export function storeAnswers(app: FastifyInstance, { now }: Pick<Context, 'now'>): void {
  app.decorate('storedAnswers', new StoredAnswers(now))
  app.addHook('onRequest', async (_request, reply) => void reply.header('knows-idempotency-key', '1'))
}

/**
 * Idempotency for all writes: a request that is repeated with the same `Idempotency-Key`, because its reply was lost,
 * gets the first answer. The first request may still be running, or have ended the session of both. Answers stay in
 * memory, since some contain a login token; refusals aren't kept, since a flood of them would fill it. For requests
 * that are repeated hours later, see `idempotent`.
 */
export function replayAnswers(app: FastifyInstance): void {
  const { storedAnswers } = app
  app.addHook('onRoute', (route) => {
    if (route.method === 'GET' || route.method === 'HEAD') return
    const handler = route.handler
    route.handler = function (request, reply) {
      if (!request.headers['idempotency-key']) return handler.call(this, request, reply)
      const stored = storedAnswers.find(request)
      if (stored) return stored

      const answer = Promise.resolve(handler.call(this, request, reply))
      storedAnswers.add(request, answer)
      return answer
    }
  })
}

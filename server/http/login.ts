import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Context } from '../context'
import { userOfToken } from '../services/accounts/sessions'
import { Refusal } from './reply'

declare module 'fastify' {
  interface FastifyRequest {
    /** The signed-in user; 0 without a valid token. */
    userId: number
  }
}

/** Resolves the token of every request, once. */
export function resolveLogins(app: FastifyInstance, context: Context): void {
  app.decorateRequest('userId', 0)
  app.addHook('onRequest', async (request) => {
    const token = request.headers.authorization
    if (token) request.userId = userOfToken(context, token)
  })
}

/** The user's id, for what needs a login. */
export function requireUser(request: FastifyRequest): number {
  if (request.userId) return request.userId
  // Without a token the app opens its login page; with a stale one it also drops the session.
  if (!request.headers.authorization) throw new Refusal(401, '请先登录', 401)
  throw new Refusal(401, '登录已过期，请重新登录')
}

/** The user's id, or 0: for what everybody may read. */
export const viewer = (request: FastifyRequest): number => request.userId

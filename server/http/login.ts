import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Context } from '../context'
import { userOfToken } from '../services/accounts/sessions'
import { ApiError } from './reply'

declare module 'fastify' {
  interface FastifyRequest {
    /** The signed-in user; 0 without a valid token. */
    readonly userId: number
  }
}

/**
 * The token is looked up whenever the user is asked for. Between a request's first byte and its last the session
 * may have ended, so that nothing read earlier counts.
 */
export function resolveLogins(app: FastifyInstance, context: Context): void {
  app.decorateRequest('userId', {
    getter(this: FastifyRequest) {
      const token = this.headers.authorization
      return token ? userOfToken(context, token) : 0
    },
  })
}

/** The user's id, for what needs a login. */
export function requireUser(request: FastifyRequest): number {
  const { userId } = request
  if (userId) return userId
  // Without a token the app opens its login page; with a stale one it also drops the session.
  if (!request.headers.authorization) throw new ApiError(401, '请先登录', 401)
  throw new ApiError(401, '登录已过期，请重新登录')
}

/** The user's id, or 0: for what everybody may read. */
export const viewer = (request: FastifyRequest): number => request.userId

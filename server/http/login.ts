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
 * Adds `request.userId`. Each access looks up the token again, since the session may end while the request's body is
 * still arriving.
 */
export function resolveLogins(app: FastifyInstance, context: Context): void {
  app.decorateRequest('userId', {
    getter(this: FastifyRequest) {
      const token = this.headers.authorization
      return token ? userOfToken(context, token) : 0
    },
  })
}

/** The signed-in user's id. Refuses guests. */
export function requireUser(request: FastifyRequest): number {
  const { userId } = request
  if (userId) return userId
  // The app opens its login page. If the token has expired, it also drops the session.
  if (!request.headers.authorization) throw new ApiError(401, '请先登录', 401)
  throw new ApiError(401, '登录已过期，请重新登录')
}

/** The signed-in user's id, or 0 for a guest. */
export const viewerId = (request: FastifyRequest): number => request.userId

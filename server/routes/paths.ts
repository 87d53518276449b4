/*
 * Lists the endpoints by running the real route functions against a recorder that notes each
 * registration instead of serving it. The context is an empty object, so a route function must not
 * use it while registering, only inside handlers.
 */
import type { FastifyInstance, RouteShorthandOptions } from 'fastify'
import type { Context } from '../context'
import { routes } from './index'
import { storageRoutes } from './files/storage'

export interface Path {
  method: 'GET' | 'POST' | 'DELETE'
  url: string
  isRateLimited: boolean
}

/** All endpoints of the API and the file storage, for tests that cover every one. */
export function allPaths(): Path[] {
  const paths: Path[] = []
  // POST and DELETE count as limited even without an option of their own. A GET counts only with
  // perMinute in its config; if its second argument is the handler, config is undefined and the
  // result is false.
  const record = (method: Path['method']) => (url: string, options: RouteShorthandOptions) =>
    paths.push({ method, url, isRateLimited: method !== 'GET' || options.config?.perMinute !== undefined })
  const recorder = { get: record('GET'), post: record('POST'), delete: record('DELETE') }
  for (const add of [...routes, storageRoutes]) add(recorder as unknown as FastifyInstance, {} as Context)
  return paths
}

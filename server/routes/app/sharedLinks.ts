import type { FastifyInstance } from 'fastify'
import type { Context } from '../../context'
import { optionalId } from '../../http/input'
import { linkToContentId } from '../../services/content/content'

/** Paths of links that users share. One path may be used for several kinds of content. */
const CONTENT_LINKS = [
  '/info/txt',
  '/info/wenda',
  '/info/show',
  '/info/activity',
  '/video/info',
  '/group/info',
  '/visa/info',
]

/** Redirects shared links to the pages of the app. */
export function redirectSharedLinks(app: FastifyInstance, context: Context): void {
  for (const path of CONTENT_LINKS)
    app.get(path, (request, reply) => {
      const id = optionalId(request, 'id')
      return reply.redirect(id ? `/#${linkToContentId(context, id)}` : '/')
    })

  app.get('/user/info', (request, reply) => {
    const id = optionalId(request, 'id')
    return reply.redirect(id ? `/#/pages/user/user?userId=${id}` : '/')
  })
}

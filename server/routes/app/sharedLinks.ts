import type { FastifyInstance } from 'fastify'
import type { Context } from '../../context'
import { optionalId } from '../../http/input'
import { sharedPage } from '../../services/content/content'

/** Where the links lead that people share out of the app. One path may stand for several kinds of content. */
const CONTENT_LINKS = [
  '/info/txt',
  '/info/wenda',
  '/info/show',
  '/info/activity',
  '/video/info',
  '/group/info',
  '/visa/info',
]

/** Leads shared links to their pages in the app. */
export function sharedLinks(app: FastifyInstance, context: Context): void {
  for (const path of CONTENT_LINKS)
    app.get(path, (request, reply) => {
      const id = optionalId(request, 'id')
      return reply.redirect(id ? `/#${sharedPage(context, id)}` : '/')
    })

  app.get('/user/info', (request, reply) => {
    const id = optionalId(request, 'id')
    return reply.redirect(id ? `/#/pages/user/user?userId=${id}` : '/')
  })
}

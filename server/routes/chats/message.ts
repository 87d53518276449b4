/*
 * Registers the routes that list, count, mark as read and delete notices. The user always comes
 * from `requireUser` and goes along to the service, so a request can say which notices it means
 * but not whose. The lists share one helper for paging, and the rest differ mainly in how they
 * pick notices: by id, by type or all at once.
 */
import type { FastifyRequest } from 'fastify'
import { NOTICE, type NoticeType } from '#shared/messages'
import type { Routes } from '../../context'
import { id, ids, text } from '../../http/input'
import { requireUser } from '../../http/login'
import { pagesFrom1 } from '../../http/paging'
import {
  deleteNotices,
  deleteNoticesOfTypes,
  listNotices,
  markNoticesRead,
  readTypes,
} from '../../services/noticeList'
import { unreadNotices } from '../../services/notices'

/**
 * Each key becomes the last part of a path, and types may appear under several keys. A key such as
 * `list` or `unread` would clash with a route below, and Fastify refuses to register the same one
 * twice.
 */
const NOTICE_LISTS: Record<string, NoticeType[]> = {
  follow: [NOTICE.follow],
  like: [NOTICE.like],
  collect: [NOTICE.collect],
  zan: [NOTICE.like, NOTICE.collect],
  comment: [NOTICE.comment, NOTICE.at],
  system: [NOTICE.system],
  activity: [NOTICE.activity],
}

/** "/open/message": lists of notices. */
export const noticeRoutes: Routes = (app, context) => {
  const list = (request: FastifyRequest, types: NoticeType[]) =>
    listNotices(context, requireUser(request), types, pagesFrom1(request))

  for (const [name, types] of Object.entries(NOTICE_LISTS))
    app.get(`/open/message/${name}`, (request) => list(request, types))

  app.get('/open/message/list', (request) => {
    // `types` wins over `type` when both are sent. With neither, the list covers all types.
    const types = text(request, 'types') || text(request, 'type')
    return list(request, types ? readTypes(types) : Object.values(NOTICE))
  })

  for (const path of ['/open/message/unread', '/open/message/stats'])
    app.get(path, (request) => unreadNotices(context, requireUser(request)))

  app.post('/open/message/read', (request) =>
    markNoticesRead(context, requireUser(request), { ids: [id(request, 'messageId')] }),
  )
  // No field name is given, because the body itself is the list of ids, such as [5, 6].
  app.post('/open/message/read/batch', (request) =>
    markNoticesRead(context, requireUser(request), { ids: ids(request) }),
  )
  app.post('/open/message/readByType', (request) =>
    markNoticesRead(context, requireUser(request), { types: readTypes(text(request, 'type')) }),
  )
  // Passes neither ids nor types, so nothing narrows down the user's notices.
  app.post('/open/message/readAll', (request) => markNoticesRead(context, requireUser(request), {}))

  app.post('/open/message/delete', (request) =>
    deleteNotices(context, requireUser(request), [id(request, 'messageId')]),
  )
  app.post('/open/message/delete/batch', (request) =>
    deleteNotices(context, requireUser(request), ids(request)),
  )
  app.post('/open/message/deleteByType', (request) =>
    deleteNoticesOfTypes(context, requireUser(request), readTypes(text(request, 'types'))),
  )
}

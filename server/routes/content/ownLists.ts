/*
 * Serves the personal lists and their bulk removal. Every route takes the user from the login and
 * hands that id to the service, so a request can't name someone else's list. The lists are paged
 * from 1, and the removal routes all read their ids through `selectedIds`.
 */
import type { FastifyRequest } from 'fastify'
import type { Routes } from '../../context'
import { ids, text } from '../../http/input'
import { requireUser } from '../../http/login'
import { MAX_ROWS, pagesFrom1 } from '../../http/paging'
import { clearMarks } from '../../services/content/marks'
import { draftsOf, favouritesOrHistory, removeDrafts } from '../../services/content/ownLists'
import { clearViews } from '../../services/content/views'

/** The signed-in user's drafts, favourites and history, by type: work, zhan, product and activity. */
export const ownListRoutes: Routes = (app, context) => {
  app.get('/open/mine/draft', (request) =>
    draftsOf(context, requireUser(request), text(request, 'type'), pagesFrom1(request)),
  )
  // Apps may add a `type` to the address, but it isn't read: the ids alone decide what is removed.
  app.post('/open/mine/draft/batch-delete', (request) =>
    removeDrafts(context, requireUser(request), selectedIds(request)),
  )

  app.get('/open/mine/collect', (request) =>
    favouritesOrHistory(context, requireUser(request), 'collect', text(request, 'type'), pagesFrom1(request)),
  )
  app.post('/open/mine/collect/batch-cancel', (request) =>
    clearMarks(context, requireUser(request), 'collect', selectedIds(request)),
  )

  app.get('/open/mine/browse', (request) =>
    favouritesOrHistory(context, requireUser(request), 'view', text(request, 'type'), pagesFrom1(request)),
  )
  // History has its own service for removal, although it is listed by the same function as
  // favourites.
  app.post('/open/mine/browse/batch-delete', (request) =>
    clearViews(context, requireUser(request), selectedIds(request)),
  )
}

/**
 * No field name is given because the body itself is the list, such as `[12, 15]`. It may hold up
 * to `MAX_ROWS` ids.
 */
const selectedIds = (request: FastifyRequest): number[] => ids(request, undefined, MAX_ROWS)

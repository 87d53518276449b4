/*
 * Passes search words of up to 50 characters to the services. The search for people also gets the
 * viewer, whose blocks affect the result, and is paged; the one for topics is neither.
 */
import type { Routes } from '../context'
import { text } from '../http/input'
import { viewer } from '../http/login'
import { pagesFrom1 } from '../http/paging'
import { searchPeople } from '../services/accounts/people'
import { searchTopics } from '../services/content/topics'

/** Finds people and topics by name. */
export const searchRoutes: Routes = (app, context) => {
  app.get('/open/api/search/users', (request) =>
    searchPeople(context, viewer(request), text(request, 'keyword', 50), pagesFrom1(request, 30)),
  )
  app.get('/open/interaction/talks/search', (request) => searchTopics(context, text(request, 'keyword', 50)))
}

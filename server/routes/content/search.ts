/*
 * Maps the search URLs to service calls: a handler reads its query parameters with their limits,
 * asks who is viewing, and returns what the service gives back. Guests are served too, because a
 * missing viewer id is passed on to the service or answered with an empty result. The general
 * search also stores the keyword, and the history routes below read and clear what it stored.
 */
import type { Routes } from '../../context'
import { text, integer } from '../../http/input'
import { SEARCH } from '../../http/rateLimits'
import { viewerId } from '../../http/login'
import { MAX_PAGE_SIZE, pagesFrom1 } from '../../http/paging'
import { searchPeople } from '../../services/accounts/people'
import { searchContent } from '../../services/content/search'
import { listTopics, searchTopics, suggestTopics } from '../../services/content/topics'
import { clearSearchHistory, trendingSearches, rememberSearch, searchHistory } from '../../services/searches'

const MAX_KEYWORD_CHARS = 50

/** Search for content, users and topics, trending keywords, and the user's search history. */
export const searchRoutes: Routes = (app, context) => {
  app.get('/open/api/search', SEARCH, (request) => {
    const me = viewerId(request)
    const keyword = text(request, 'keyword', MAX_KEYWORD_CHARS)
    const paging = pagesFrom1(request)
    // Only page 1 stores the keyword, so loading page 2 or 3 of the same search does not store it
    // again. Guests and empty keywords are skipped.
    if (me && keyword && paging.page === 1) rememberSearch(context, me, keyword)
    return searchContent(context, me, keyword, integer(request, 'type', 0, 0, 7), paging)
  })
  // The same search as above with the type fixed to 0, and without adding to the history.
  app.get('/open/api/search/posts', SEARCH, (request) =>
    searchContent(
      context,
      viewerId(request),
      text(request, 'keyword', MAX_KEYWORD_CHARS),
      0,
      pagesFrom1(request),
    ),
  )
  app.get('/open/api/search/exhibitions', SEARCH, (request) =>
    searchContent(
      context,
      viewerId(request),
      text(request, 'keyword', MAX_KEYWORD_CHARS),
      1,
      pagesFrom1(request),
    ),
  )
  app.get('/open/api/search/users', SEARCH, (request) =>
    searchPeople(
      context,
      viewerId(request),
      text(request, 'keyword', MAX_KEYWORD_CHARS),
      pagesFrom1(request, 30),
    ),
  )

  app.get('/open/api/search/topics', SEARCH, (request) => {
    const size = integer(request, 'limit', 10, 1, MAX_PAGE_SIZE)
    const keyword = text(request, 'keyword', MAX_KEYWORD_CHARS)
    // suggestTopics takes no limit, so its result is cut to size here. Without a keyword the
    // hottest topics are listed instead, and the limit goes into the query as the range.
    return keyword
      ? suggestTopics(context, viewerId(request), keyword).slice(0, size)
      : listTopics(context, viewerId(request), 'hottest', { size, offset: 0 })
  })
  app.get('/open/interaction/talks/search', SEARCH, (request) =>
    searchTopics(context, viewerId(request), text(request, 'keyword', MAX_KEYWORD_CHARS)),
  )

  app.get('/open/api/search/hot', (request) =>
    trendingSearches(context, integer(request, 'limit', 10, 1, MAX_PAGE_SIZE)),
  )
  app.get('/open/api/search/history', (request) => {
    const me = viewerId(request)
    return me ? searchHistory(context, me, integer(request, 'limit', 20, 1, MAX_PAGE_SIZE)) : []
  })
  // Guests have no history on the server.
  app.delete('/open/api/search/history', (request) => {
    const me = viewerId(request)
    if (me) clearSearchHistory(context, me)
  })
}

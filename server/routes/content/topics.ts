/*
 * Serves the topic lists and the page of a single topic. The handlers turn the paging parameters
 * into a size and an offset, and the topic service does the querying for the current viewer, who
 * may be a guest. The lists differ in their order and in how they count pages, so a page number
 * means different things from one route to another.
 */
import type { Routes } from '../../context'
import { id, text, integer } from '../../http/input'
import { viewerId } from '../../http/login'
import { MAX_HEAVY_PAGE_SIZE, MAX_ROWS, MAX_PAGE_SIZE, pageWithTotal, pagesFrom0 } from '../../http/paging'
import { countTopics, listTopics, topicDetail, topicsNear } from '../../services/content/topics'

/** The app's list of nearby topics requests pages of this size, counted from 1. Its other lists count from 0. */
const NEARBY_PAGE_SIZE = 10

/** "/open/home/huati": topics. */
export const topicRoutes: Routes = (app, context) => {
  app.get('/open/home/huati/top', (request) =>
    listTopics(context, viewerId(request), 'hottest', {
      size: integer(request, 'limit', 12, 1, MAX_PAGE_SIZE),
      offset: 0,
    }),
  )

  app.get('/open/home/huati/bottom', (request) => {
    const size = integer(request, 'limit', 5, 1, MAX_PAGE_SIZE)
    const page = integer(request, 'page', 0, 0, 100_000)
    // For size 10, page 2 becomes index 1 and offset 10, and page 0 is treated like page 1. For
    // size 5, page 2 stays 2 and also gives offset 10.
    const index = size === NEARBY_PAGE_SIZE ? Math.max(0, page - 1) : page
    // The page may be as high as 100,000, so the offset is capped.
    const range = { size, offset: Math.min(index * size, MAX_ROWS) }
    const province = text(request, 'province', 20)
    return province
      ? topicsNear(context, viewerId(request), province, range)
      : listTopics(context, viewerId(request), 'mostWatched', range)
  })

  app.get('/open/home/huati/list', (request) => {
    const paging = pagesFrom0(request, 'p', 20)
    return pageWithTotal(
      listTopics(context, viewerId(request), 'hottest', paging),
      countTopics(context),
      paging,
    )
  })

  app.get('/open/home/huati/info', (request) =>
    topicDetail(
      context,
      viewerId(request),
      id(request, 'talkid'),
      pagesFrom0(request, 'p', 10, MAX_HEAVY_PAGE_SIZE),
    ),
  )
}

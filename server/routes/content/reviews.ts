/*
 * Serves reviews under three paths with one handler, which passes the viewer, the content, the
 * filter and a page of ten by default to listReviews.
 */
import type { Routes } from '../../context'
import { id, text } from '../../http/input'
import { viewerId } from '../../http/login'
import { pagesFrom1 } from '../../http/paging'
import { listReviews } from '../../services/content/reviews'

const LIST_PATHS = ['/open/exhibition/reviews', '/open/durad/pro/reviews', '/open/visa/reviews']

export const reviewRoutes: Routes = (app, context) => {
  for (const path of LIST_PATHS)
    app.get(path, (request) =>
      listReviews(
        context,
        viewerId(request),
        id(request, 'id'),
        text(request, 'filter'),
        pagesFrom1(request, 10),
      ),
    )
}

/*
 * Serves the same lists in two forms. The "user" routes take the owner from the request and accept
 * guests as viewers, whereas the "mine" routes require a login and pass the user as both viewer
 * and owner. The services decide by comparing these two what may be shown, so their order in the
 * calls matters.
 */
import type { Routes } from '../../context'
import { id, integer } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser, viewerId } from '../../http/login'
import { pagesFrom0, pagesFrom1 } from '../../http/paging'
import { publicRecord } from '../../services/accounts/homepage'
import { addHomeVisit } from '../../services/content/marks'
import { worksOf } from '../../services/content/works'
import { exhibitionsBy } from '../../services/exhibitions/lists'
import { viewedExhibitions } from '../../services/exhibitions/viewed'
import { productsBy } from '../../services/products/lists'

/** Profile and works on homepages: "/open/user" for any user, "/open/mine" for the signed-in one. */
export const homepageRoutes: Routes = (app, context) => {
  app.get('/open/user/info', (request) => publicRecord(context, viewerId(request), id(request, 'userId')))

  app.get('/open/user/lord', perMinute(120), (request) => {
    const [me, userId, paging] = [viewerId(request), id(request, 'userId'), pagesFrom0(request, 'page')]
    // Counts a visit only with the first page; otherwise scrolling through the list would count as
    // several visits.
    if (!paging.offset) addHomeVisit(context, me, userId) // only homepages request this list
    return worksOf(context, me, userId, paging)
  })

  app.get('/open/user/zhan', (request) =>
    exhibitionsBy(context, viewerId(request), id(request, 'userId'), pagesFrom1(request, 10)),
  )

  app.get('/open/user/product', (request) => {
    // Without a type, tours and visas are listed together; type 1 leaves only the tours.
    const type = integer(request, 'type', 0, 0, 2)
    return productsBy(context, viewerId(request), id(request, 'userId'), type, pagesFrom1(request, 10))
  })

  // There is no "mine" form of this list: owners read it here with their own id, and see it even
  // when it is hidden.
  app.get('/open/user/expo-history', (request) =>
    viewedExhibitions(context, viewerId(request), id(request, 'userId'), pagesFrom1(request, 6)),
  )

  app.get('/open/mine/lord', (request) => {
    const me = requireUser(request)
    return worksOf(context, me, me, pagesFrom0(request))
  })

  app.get('/open/mine/zhan', (request) => {
    const me = requireUser(request)
    return exhibitionsBy(context, me, me, pagesFrom1(request, 10))
  })

  app.get('/open/mine/product', (request) => {
    const me = requireUser(request)
    return productsBy(context, me, me, integer(request, 'type', 0, 0, 2), pagesFrom1(request, 10))
  })
}

/*
 * Registers the read-only routes of the home page and turns their query parameters into calls of
 * the content services. The index route serves several tabs: it tests the page type first, then
 * the recommendation flag, and only then settles which seed orders the recommendations. Signing in
 * isn't required, as the viewer's id is merely passed on to the services.
 */
import type { Routes } from '../../context'
import { flag, id, number, text, integer } from '../../http/input'
import { viewerId } from '../../http/login'
import { MAX_PAGE_SIZE, pagesFrom0 } from '../../http/paging'
import { randomAvatars } from '../../services/accounts/people'
import { MAX_SEED, newestPosts, recommendPosts, seedOfVisitor } from '../../services/content/homeFeed'
import { KIND } from '../../services/content/kinds'
import { exhibitionPostsNear } from '../../services/exhibitions/lists'
import { postDetail } from '../../services/content/postDetail'

/** "/open/home": feeds and details of posts. */
export const homeRoutes: Routes = (app, context) => {
  app.get('/open/home/index', (request) => {
    const me = viewerId(request)
    const paging = pagesFrom0(request)
    const type = text(request, 'pagetype')
    if (type === 'video') return newestPosts(context, me, KIND.video, paging)
    if (type === 'zhanhui') {
      const place = { province: text(request, 'province'), city: text(request, 'city') }
      const position = { latitude: number(request, 'latitude'), longitude: number(request, 'longitude') }
      return exhibitionPostsNear(context, me, { ...place, ...position }, paging)
    }
    // Reached by 'all' and by any page type not handled above. Without the flag, the list holds
    // picture posts only.
    if (!flag(request, 'istuijian')) return newestPosts(context, me, KIND.picturePost, paging)

    // 0 stands for a missing seed, so it can't be used to ask for a particular order.
    const seed = integer(request, 'seed', 0, 0, MAX_SEED)
    // A request with a scene but no seed passes 0 on. The app then reads the seed from the reply
    // and returns it with the next pages.
    if (seed || text(request, 'scene')) return recommendPosts(context, me, seed, paging)
    // Older apps send no seed while their user only browses.
    const visitor = `${request.ip} ${request.headers['user-agent']}`
    // The second argument is true only at offset 0, so the first page begins a new order and later
    // pages continue it.
    return recommendPosts(context, me, seedOfVisitor(visitor, !paging.offset), paging)
  })

  app.get('/open/home/wenda', (request) =>
    newestPosts(context, viewerId(request), KIND.question, pagesFrom0(request)),
  )

  app.get('/open/home/random-avatars', (request) =>
    randomAvatars(context, viewerId(request), integer(request, 'count', 9, 1, MAX_PAGE_SIZE)),
  )

  // `preview=0` returns the public version of a post. Otherwise, its author gets their unpublished changes.
  app.get('/open/home/detail', (request) =>
    postDetail(context, viewerId(request), id(request, 'lordid'), text(request, 'preview') !== '0'),
  )
}

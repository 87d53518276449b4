import type { Routes } from '../../context'
import { flag, id, number, text, integer } from '../../http/input'
import { viewer } from '../../http/login'
import { MAX_PAGE_SIZE, pagesFrom0 } from '../../http/paging'
import { randomAvatars } from '../../services/accounts/people'
import { MAX_SEED, newest, recommend } from '../../services/content/homeFeed'
import { KIND } from '../../services/content/kinds'
import { postsNear } from '../../services/exhibitions/lists'
import { postDetail } from '../../services/content/postDetail'

/** "/open/home": what the home pages show. */
export const homeRoutes: Routes = (app, context) => {
  app.get('/open/home/index', (request) => {
    const me = viewer(request)
    const paging = pagesFrom0(request)
    const type = text(request, 'pagetype')
    if (type === 'video') return newest(context, me, KIND.video, paging)
    if (type === 'zhanhui') {
      const place = { province: text(request, 'province'), city: text(request, 'city') }
      const position = { latitude: number(request, 'latitude'), longitude: number(request, 'longitude') }
      return postsNear(context, me, { ...place, ...position }, paging)
    }
    if (!flag(request, 'istuijian')) return newest(context, me, KIND.picturePost, paging)

    const seed = integer(request, 'seed', 0, 0, MAX_SEED)
    // Without a scene the app sends no seed either, and its pages have to fit together all the same.
    return recommend(context, me, seed || Number(!text(request, 'scene')), paging)
  })

  app.get('/open/home/wenda', (request) =>
    newest(context, viewer(request), KIND.question, pagesFrom0(request)),
  )

  app.get('/open/home/random-avatars', (request) =>
    randomAvatars(context, integer(request, 'count', 9, 1, MAX_PAGE_SIZE)),
  )

  // The page of a public post says 0 and gets what everybody sees; forms and previews get their author's changes.
  app.get('/open/home/detail', (request) =>
    postDetail(context, viewer(request), id(request, 'lordid'), text(request, 'preview') !== '0'),
  )
}

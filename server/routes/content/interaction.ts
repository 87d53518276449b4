/*
 * Binds the interaction routes to the mark and view services. Handlers only read the input and
 * pass on the user, so rules such as refusing a repeated like are kept in the services. Nearly all
 * routes demand a signed-in user; sharing makes do with the viewer's id.
 */
import type { Routes } from '../../context'
import { flag, id, ids } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser, viewerId } from '../../http/login'
import { replyWith } from '../../http/reply'
import {
  addShare,
  dislike,
  follow,
  markVisited,
  ownMarks,
  setLikeOrFavourite,
  unfollow,
} from '../../services/content/marks'
import { addView } from '../../services/content/views'

/** "/open/interaction": likes, favourites, views, shares and follows. */
export const interactionRoutes: Routes = (app, context) => {
  app.post('/open/interaction/like', (request) => {
    // The result isn't returned, so a successful like replies with an empty message, unlike the
    // route for favourites below.
    setLikeOrFavourite(context, requireUser(request), 'like', id(request, 'lordid'), flag(request, 'state'))
  })

  app.post('/open/interaction/collect', (request) => {
    // Kept in a variable because it decides both the change and the message. The message is sent
    // only if the service doesn't throw.
    const on = flag(request, 'state')
    setLikeOrFavourite(context, requireUser(request), 'collect', id(request, 'lordid'), on)
    return replyWith({ msg: on ? '收藏成功' : '已取消收藏' })
  })

  app.post('/open/interaction/go', (request) => ({
    goend: markVisited(context, requireUser(request), id(request, 'lordid'), flag(request, 'state')),
  }))

  app.post('/open/interaction/nolike', (request) =>
    dislike(context, requireUser(request), id(request, 'lordid')),
  )
  app.post('/open/interaction/view/add', (request) =>
    addView(context, requireUser(request), id(request, 'lordid')),
  )
  // The only route here that doesn't require signing in, and the only one with its own limit of 30
  // requests a minute.
  app.post('/open/interaction/share', perMinute(30), (request) =>
    addShare(context, viewerId(request), id(request, 'lordid')),
  )

  // Takes a comma-separated list, such as `ids=1,2,999`, and answers for the signed-in user only.
  app.get('/open/interaction/state', (request) =>
    ownMarks(context, requireUser(request), ids(request, 'ids')),
  )

  app.post('/open/interaction/follow/add', (request) =>
    follow(context, requireUser(request), id(request, 'usero')),
  )
  app.post('/open/interaction/follow/cancel', (request) =>
    unfollow(context, requireUser(request), id(request, 'usero')),
  )
}

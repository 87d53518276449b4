/*
 * Follows and unfollows users, lists the people around them and recommends others. The lists of
 * fans, following, friends and pending share `listCircle`, which reads login, page and keyword
 * from the request; their routes differ in the circle they name and in whether they accept a
 * `userId`.
 */
import type { FastifyRequest } from 'fastify'
import type { Routes } from '../../context'
import { id, optionalId, text, integer } from '../../http/input'
import { requireUser, viewerId } from '../../http/login'
import { pagesFrom1 } from '../../http/paging'
import { type Circle, listPeople, recommendPeople } from '../../services/accounts/people'
import { follow, unfollow } from '../../services/content/marks'
import { newestPictures } from '../../services/content/works'

/** "/open/user": following, friends and recommended users. */
export const userRoutes: Routes = (app, context) => {
  app.post('/open/user/follow', (request) =>
    follow(context, requireUser(request), id(request, 'targetUserId')),
  )
  app.post('/open/user/unfollow', (request) =>
    unfollow(context, requireUser(request), id(request, 'targetUserId')),
  )

  app.get('/open/user/fans', (request) => listCircle(request, 'fans', optionalId(request, 'userId')))
  app.get('/open/user/following', (request) =>
    listCircle(request, 'following', optionalId(request, 'userId')),
  )
  // Only the user's own friends: those of others are private.
  for (const path of ['/open/user/friends', '/open/chat/friends'])
    app.get(path, (request) => listCircle(request, 'friends'))
  app.get('/open/user/pending', (request) => listCircle(request, 'pending'))

  app.get('/open/user/recommend', (request) =>
    recommendPeople(context, requireUser(request), pagesFrom1(request, integer(request, 'count', 6, 1, 50))),
  )

  app.get('/open/user/works', (request) => ({
    works: newestPictures(
      context,
      viewerId(request),
      optionalId(request, 'userId'),
      integer(request, 'limit', 3, 1, 20),
    ),
  }))

  // Without a `userId`, `userId || me` falls back to the caller's own circle. The caller is still
  // passed separately, so a request for the fans of user 7 hands over both 7 and `me`. A circle
  // that must stay private has to leave the argument out, as friends and pending do.
  function listCircle(request: FastifyRequest, circle: Circle, userId = 0) {
    const me = requireUser(request)
    const paging = pagesFrom1(request, integer(request, 'limit', 20, 1, 200))
    return listPeople(context, me, { circle, user: userId || me, keyword: text(request, 'keyword') }, paging)
  }
}

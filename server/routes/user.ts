import type { FastifyRequest } from 'fastify'
import type { Routes } from '../context'
import { id, optionalId, text, whole } from '../http/input'
import { requireUser } from '../http/login'
import { type Page, pagesFrom1, selectPage } from '../http/paging'
import { follow, unfollow } from '../services/marks'
import { type ListedUser, listedUser, userItem } from '../services/users'

const FANS = `marks m JOIN users u ON u.id = m.user_id WHERE m.kind = 'follow' AND m.target_id = :user`
const FRIENDS = `users u LEFT JOIN marks m ON m.kind = 'follow' AND m.user_id = :user AND m.target_id = u.id
  WHERE (m.id IS NOT NULL AND EXISTS(SELECT 1 FROM marks WHERE kind = 'follow' AND user_id = u.id AND target_id = :user)
    OR EXISTS(SELECT 1 FROM cards WHERE status = 1 AND (from_id, to_id) IN (VALUES(u.id, :user), (:user, u.id))))`
const FOLLOWING = `marks m JOIN users u ON u.id = m.target_id WHERE m.kind = 'follow' AND m.user_id = :user`

/** "/open/user": other people. */
export const userRoutes: Routes = (app, context) => {
  app.post('/open/user/follow', (request) =>
    follow(context, requireUser(request), id(request, 'targetUserId')),
  )
  app.post('/open/user/unfollow', (request) =>
    unfollow(context, requireUser(request), id(request, 'targetUserId')),
  )

  app.get('/open/user/fans', (request) => people(request, FANS))
  // Who follow each other, or have exchanged cards.
  app.get('/open/user/friends', (request) => people(request, FRIENDS))
  app.get('/open/user/following', (request) => people(request, FOLLOWING))

  function people(request: FastifyRequest, source: string): Page<ReturnType<typeof userItem>> {
    const me = requireUser(request)
    return selectPage<ListedUser, ReturnType<typeof userItem>>(
      context.db,
      `SELECT ${listedUser('m.at')} FROM ${source}
       AND u.deleted_at IS NULL AND instr(lower(u.nickname), lower(:keyword)) ORDER BY m.at DESC, u.id DESC`,
      { me, user: optionalId(request, 'userId') || me, keyword: text(request, 'keyword') },
      pagesFrom1(request, whole(request, 'limit', 20, 1, 200)),
      userItem,
    )
  }
}

/*
 * Lets users follow each other and lists fans, followed users and friends. The three constants are
 * SQL fragments that people completes with columns, filters and order. Each must therefore end
 * inside a WHERE clause and provide the aliases u for the listed user and m for the follow mark.
 */
import type { FastifyRequest } from 'fastify'
import type { Routes } from '../context'
import { id, optionalId, text, whole } from '../http/input'
import { requireUser } from '../http/login'
import { type Page, pagesFrom1, selectPage } from '../http/paging'
import { follow, unfollow } from '../services/content/marks'
import { type ListedUser, listedUser, userItem } from '../services/accounts/users'

const FANS = `marks m JOIN users u ON u.id = m.user_id WHERE m.kind = 'follow' AND m.target_id = :user`
/**
 * The LEFT JOIN keeps friends known only through cards, whom the user doesn't follow. Their m.at
 * is null, which SQLite sorts last in descending order. UNION drops the duplicates of those who
 * qualify in several ways.
 */
const FRIENDS = `users u LEFT JOIN marks m ON m.kind = 'follow' AND m.user_id = :user AND m.target_id = u.id
  WHERE u.id IN (SELECT there.target_id FROM marks there
      JOIN marks back ON back.kind = 'follow' AND back.user_id = there.target_id AND back.target_id = :user
      WHERE there.kind = 'follow' AND there.user_id = :user
    UNION SELECT to_id FROM cards WHERE from_id = :user AND status = 1
    UNION SELECT from_id FROM cards WHERE to_id = :user AND status = 1)`
const FOLLOWING = `marks m JOIN users u ON u.id = m.target_id WHERE m.kind = 'follow' AND m.user_id = :user`

type People = Page<ReturnType<typeof userItem>>

/** "/open/user": other people. */
export const userRoutes: Routes = (app, context) => {
  app.post('/open/user/follow', (request) =>
    follow(context, requireUser(request), id(request, 'targetUserId')),
  )
  app.post('/open/user/unfollow', (request) =>
    unfollow(context, requireUser(request), id(request, 'targetUserId')),
  )

  app.get('/open/user/fans', (request) => people(request, FANS))
  app.get('/open/user/following', (request) => people(request, FOLLOWING))
  // Who follow each other, or have exchanged cards: nobody else's business.
  app.get('/open/user/friends', (request) => people(request, FRIENDS, requireUser(request)))

  // Without a third argument the list belongs to the userId in the request, or to the signed-in
  // user if none was sent. Friends are passed the signed-in user, so a userId in that request is
  // ignored.
  function people(request: FastifyRequest, source: string, of = optionalId(request, 'userId')): People {
    const me = requireUser(request)
    return selectPage<ListedUser, ReturnType<typeof userItem>>(
      context.db,
      `SELECT ${listedUser('m.at')} FROM ${source}
       AND u.deleted_at IS NULL AND instr(lower(u.nickname), lower(:keyword)) ORDER BY m.at DESC, u.id DESC`,
      { me, user: of || me, keyword: text(request, 'keyword') },
      pagesFrom1(request, whole(request, 'limit', 20, 1, 200)),
      userItem,
    )
  }
}

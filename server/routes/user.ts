import type { FastifyRequest } from 'fastify'
import type { Routes } from '../context'
import { id, optionalId, text, whole } from '../http/input'
import { requireUser } from '../http/login'
import { type Page, pagesFrom1, selectPage } from '../http/paging'
import { follow, unfollow } from '../services/marks'
import { type ListedUser, listedUser, userItem } from '../services/users'

const FANS = `marks m JOIN users u ON u.id = m.user_id WHERE m.kind = 'follow' AND m.target_id = :user`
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
  app.get('/open/user/following', (request) => people(request, FOLLOWING))

  function people(request: FastifyRequest, source: string): Page<ReturnType<typeof userItem>> {
    const me = requireUser(request)
    return selectPage<ListedUser, ReturnType<typeof userItem>>(
      context.db,
      `SELECT ${listedUser('m.at')} FROM ${source}
       AND u.deleted_at IS NULL AND instr(lower(u.nickname), lower(:keyword)) ORDER BY m.at DESC, m.id DESC`,
      { me, user: optionalId(request, 'userId') || me, keyword: text(request, 'keyword') },
      pagesFrom1(request, whole(request, 'limit', 20, 1, 200)),
      userItem,
    )
  }
}

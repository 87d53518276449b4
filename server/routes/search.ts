import type { Routes } from '../context'
import { text } from '../http/input'
import { viewer } from '../http/login'
import { mediaUrl } from '../http/media'
import { pagesFrom1, selectPage } from '../http/paging'
import { BLOCKED, type ListedUser, listedUser, userItem } from '../services/accounts/users'

const TOPIC_LIMIT = 20

/** Finds people and topics by name: the exact name first, then those that begin with the word. */
export const searchRoutes: Routes = (app, context) => {
  const { db } = context

  app.get('/open/api/search/users', (request) =>
    selectPage<ListedUser, ReturnType<typeof userItem>>(
      db,
      `SELECT ${listedUser()} FROM users u
       WHERE u.deleted_at IS NULL AND :word <> '' AND NOT ${BLOCKED}
         AND (instr(lower(u.nickname), lower(:word)) OR lower(u.username) = lower(:word))
       ORDER BY lower(u.nickname) = lower(:word) DESC, instr(lower(u.nickname), lower(:word)) = 1 DESC, u.id`,
      { me: viewer(request), word: text(request, 'keyword', 50) },
      pagesFrom1(request, 30),
      userItem,
    ),
  )

  app.get('/open/interaction/talks/search', (request) =>
    db
      .all<{ id: number; name: string; cover: string | null; info: string | null }>(
        `SELECT id, name, cover, info FROM topics WHERE :word <> '' AND instr(lower(name), lower(:word))
         ORDER BY lower(name) = lower(:word) DESC, instr(lower(name), lower(:word)) = 1 DESC, id LIMIT :limit`,
        { word: text(request, 'keyword', 50), limit: TOPIC_LIMIT },
      )
      .map(({ id, name, cover, info }) => ({
        talkid: id,
        talkname: name,
        title: name,
        urlimg: mediaUrl(cover),
        info: info ?? '',
      })),
  )
}

import type { Context } from '../../context'
import { type Page, type Paging, selectPage } from '../../http/paging'
import { BLOCKED, type ListedUser, listedUser, userItem } from './users'

/** Who belongs to ":user", by what binds them. */
const CIRCLES = {
  fans: `marks m JOIN users u ON u.id = m.user_id WHERE m.kind = 'follow' AND m.target_id = :user`,
  following: `marks m JOIN users u ON u.id = m.target_id WHERE m.kind = 'follow' AND m.user_id = :user`,
  /** They follow each other or have exchanged cards. */
  friends: `users u LEFT JOIN marks m ON m.kind = 'follow' AND m.user_id = :user AND m.target_id = u.id
    WHERE u.id IN (SELECT there.target_id FROM marks there
        JOIN marks back ON back.kind = 'follow' AND back.user_id = there.target_id AND back.target_id = :user
        WHERE there.kind = 'follow' AND there.user_id = :user
      UNION SELECT to_id FROM cards WHERE from_id = :user AND status = 1
      UNION SELECT from_id FROM cards WHERE to_id = :user AND status = 1)`,
}

export type People = Page<ReturnType<typeof userItem>>

/** The people around `user` as `me` sees them, the newest first. */
export function listPeople(
  { db }: Context,
  me: number,
  { circle, user, keyword }: { circle: keyof typeof CIRCLES; user: number; keyword: string },
  paging: Paging,
): People {
  return selectPage<ListedUser, ReturnType<typeof userItem>>(
    db,
    `SELECT ${listedUser('m.at')} FROM ${CIRCLES[circle]}
     AND u.deleted_at IS NULL AND instr(lower(u.nickname), lower(:keyword)) ORDER BY m.at DESC, u.id DESC`,
    { me, user, keyword },
    paging,
    userItem,
  )
}

/** Finds people by name: the exact name first, then those that begin with the word. */
export function searchPeople({ db }: Context, me: number, word: string, paging: Paging): People {
  return selectPage<ListedUser, ReturnType<typeof userItem>>(
    db,
    `SELECT ${listedUser()} FROM users u
     WHERE u.deleted_at IS NULL AND :word <> '' AND NOT ${BLOCKED}
       AND (instr(lower(u.nickname), lower(:word)) OR lower(u.username) = lower(:word))
     ORDER BY lower(u.nickname) = lower(:word) DESC, instr(lower(u.nickname), lower(:word)) = 1 DESC, u.id`,
    { me, word },
    paging,
    userItem,
  )
}

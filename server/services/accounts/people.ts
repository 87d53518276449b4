import { randomBytes } from 'node:crypto'
import { foldName } from '#shared/searchText'
import { CARD_STATE } from '#shared/states'
import type { Context } from '../../context'
import { bigramPhrase } from '../../db/bigrams'
import { mediaUrl } from '../../http/media'
import { MAX_ROWS, type Page, pageWithMore, type Paging } from '../../http/paging'
import { REQUEST_LIFETIME_MS } from '../cards/requests'
import { hasMark } from '../content/marks'
import { BLOCKED, isNamed, isSuspendedUser } from './anonymity'
import { ownSettings } from './ownSettings'
import { type ListedUser, listedUserColumns, type UserItem, userItem } from './users'

/** Subqueries for the people around ":user", and since when they belong to each circle (`at`). */
const CIRCLES = {
  fans: `SELECT user_id AS id, at FROM marks WHERE kind = 'follow' AND target_id = :user`,
  following: `SELECT target_id AS id, at FROM marks WHERE kind = 'follow' AND user_id = :user`,
  /** Users who follow each other or have exchanged cards, unless one has blocked the other. */
  friends: `SELECT id, max(at) AS at FROM (
      SELECT there.target_id AS id, there.at FROM marks there
        JOIN marks back ON back.user_id = there.target_id AND back.kind = 'follow' AND back.target_id = :user
        WHERE there.user_id = :user AND there.kind = 'follow'
      UNION ALL SELECT to_id, handled_at FROM cards WHERE from_id = :user AND status = ${CARD_STATE.exchanged}
      UNION ALL SELECT from_id, handled_at FROM cards WHERE to_id = :user AND status = ${CARD_STATE.exchanged}) f
    WHERE NOT EXISTS(SELECT 1 FROM marks WHERE kind = 'block'
      AND (user_id, target_id) IN (VALUES(f.id, :user), (:user, f.id)))
    GROUP BY id`,
  /** Users whose business card waits for the user's answer. */
  pending: `SELECT from_id AS id, created_at AS at FROM cards
    WHERE to_id = :user AND to_hid = 0 AND status = ${CARD_STATE.open} AND created_at > :open
      AND NOT ${isSuspendedUser('from_id')}`,
}

export type Circle = keyof typeof CIRCLES

interface Found {
  id: number
  at: number
}

/**
 * A page of the people in a circle of `user`, latest first. In others' circles, two users don't find each other if one
 * has blocked the other.
 */
export function listPeople(
  context: Context,
  me: number,
  { circle, user, keyword }: { circle: Circle; user: number; keyword: string },
  paging: Paging,
): Page<UserItem> {
  const found = context.db.all<Found>(
    `SELECT m.id, m.at FROM (${CIRCLES[circle]}) m JOIN users u ON u.id = m.id
     WHERE u.deleted_at IS NULL AND instr(folded_name(u.nickname), folded_name(:keyword))
       AND (:me = :user OR u.id NOT IN ${BLOCKED})
     ORDER BY m.at DESC, m.id LIMIT :size + 1 OFFSET :offset`,
    {
      me,
      user,
      keyword,
      open: context.now() - REQUEST_LIFETIME_MS,
      size: paging.size,
      offset: paging.offset,
    },
  )
  return pageWithMore(peopleOf(context, me, found), paging)
}

export const friendsAmong = ({ db }: Context, me: number, ids: number[]): number[] =>
  db
    .all<{ id: number }>(
      `SELECT m.id FROM (${CIRCLES.friends}) m JOIN users u ON u.id = m.id
       WHERE u.deleted_at IS NULL AND m.id <> :user AND m.id IN (SELECT value FROM json_each(:ids))`,
      { user: me, ids: JSON.stringify(ids) },
    )
    .map(({ id }) => id)

/** The users among `ids` whom a user may mention: fans and friends. */
export function mentionableAmong(context: Context, me: number, ids: number[]): number[] {
  const friends = friendsAmong(context, me, ids)
  return ids.filter((id) => friends.includes(id) || hasMark(context, id, 'follow', me))
}

/** Recommendations come from this many users with the most fans. */
const MAX_CANDIDATES = 1000

/** Users with many fans, first those from the user's own industry unless personalisation is off. */
export function recommendPeople(context: Context, me: number, paging: Paging): Page<UserItem> {
  const isPersonal = ownSettings(context, me).personalizedEnabled
  const found = context.db.all<Found>(
    `SELECT u.id, u.created_at AS at FROM
       (SELECT id, fans, industry, created_at FROM users
        WHERE deleted_at IS NULL AND suspended IS NULL AND fans BETWEEN 0 AND 1e12 ORDER BY fans DESC LIMIT ${MAX_CANDIDATES}) u
     WHERE u.id <> :me
       AND u.id NOT IN (SELECT target_id FROM marks WHERE user_id = :me AND kind = 'follow') AND u.id NOT IN ${BLOCKED}
     ORDER BY :isPersonal AND u.industry IS (SELECT industry FROM users WHERE id = :me) DESC, u.fans DESC, u.id
     LIMIT :size + 1 OFFSET :offset`,
    { me, isPersonal: Number(isPersonal), size: paging.size, offset: paging.offset },
  )
  return pageWithMore(peopleOf(context, me, found), paging)
}

/**
 * Finds users by part of their nickname, or by their full username or id: first followed users and friends, of
 * these and of the others exact matches of nickname or id, then nicknames that begin with the word.
 */
export function searchPeople(context: Context, me: number, word: string, paging: Paging): Page<UserItem> {
  const found = context.db.all<Found>(
    `SELECT u.id, u.created_at AS at FROM users u
     WHERE u.deleted_at IS NULL AND u.suspended IS NULL
       AND u.id IN (SELECT rowid FROM (SELECT rowid FROM user_names WHERE user_names MATCH :phrase LIMIT ${MAX_ROWS})
         UNION ALL SELECT id FROM users WHERE username = :word
         UNION ALL SELECT id FROM users WHERE id = :id)
       AND u.id NOT IN ${BLOCKED}
     ORDER BY u.id IN (SELECT id FROM (${CIRCLES.following}) UNION SELECT id FROM (${CIRCLES.friends})) DESC,
       folded_name(u.nickname) = folded_name(:word) DESC, u.id = :id DESC, instr(folded_name(u.nickname), folded_name(:word)) = 1 DESC, u.id
     LIMIT :size + 1 OFFSET :offset`,
    {
      ...{
        me,
        user: me,
        word,
        phrase: bigramPhrase(foldName(word)),
        size: paging.size,
        offset: paging.offset,
      },
      id: /^[1-9]\d{0,14}$/.test(word) ? Number(word) : 0,
    },
  )
  return pageWithMore(peopleOf(context, me, found), paging)
}

/**
 * Decorative faces, which the app shows beside exhibitions and activities. Starts at a random place among the pictures'
 * file names, which are random themselves.
 */
export function randomAvatars({ db }: Context, me: number, count: number): string[] {
  const start = randomBytes(16).toString('hex')
  const avatars = (rule: string, limit: number): string[] =>
    db.column<string>(
      `SELECT DISTINCT avatar FROM users WHERE ${rule} AND deleted_at IS NULL AND ${isNamed('users')}
       ORDER BY avatar LIMIT :limit`,
      { me, start, limit },
    )
  const next = avatars('avatar > :start', count)
  return [...next, ...avatars('avatar <= :start', count - next.length)].map(mediaUrl)
}

function peopleOf({ db }: Context, me: number, found: Found[]): UserItem[] {
  const users = db.all<ListedUser>(
    `SELECT ${listedUserColumns('asked.value ->> 1')} FROM json_each(:found) asked CROSS JOIN users u
     WHERE u.id = asked.value ->> 0 ORDER BY asked.key`,
    { me, found: JSON.stringify(found.map(({ id, at }) => [id, at])) },
  )
  return users.map(userItem)
}

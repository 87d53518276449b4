import { randomInt } from 'node:crypto'
import type { Context } from '../../context'
import type { Page, Paging } from '../../http/paging'
import { LISTED } from './content'
import { KIND, type Kind, POSTS } from './kinds'
import { type PostItem, selectPosts } from './posts'

/** So much older than it is may a post be taken for: chance mixes the recent posts and leaves old ones behind. */
const MIXED_MS = 30 * 24 * 3_600_000
/** The feed ends after so many of the newest posts: nobody looks further, and the rest need not be mixed. */
const MIXED_POSTS = 2000
/** A prime, so that the products below meet every rest. */
export const MAX_SEED = 2_147_483_647

const MIXED_ID = `((c.id * 1103515245 + :order) % ${MAX_SEED})`
/** From 0 to 1, by chance, and the same for one row "c" and ":order". The square keeps neighbours apart. */
const CHANCE = `(${MIXED_ID} * ${MIXED_ID} % ${MAX_SEED} * 1.0 / ${MAX_SEED})`

export interface Recommended extends Page<PostItem> {
  /** Asks for the next page of the same order. */
  seed: number
}

/** Posts of every kind in an order of chance, which stays the same for one `seed`; 0 draws a new one. */
export function recommend({ db }: Context, me: number, seed: number, paging: Paging): Recommended {
  const order = seed || randomInt(1, MAX_SEED)
  const page = selectPosts(
    db,
    `WHERE ${LISTED} AND c.id IN (SELECT id FROM content WHERE public = 1 AND kind IN(${POSTS})
       ORDER BY published_at DESC LIMIT ${MIXED_POSTS})
     ORDER BY c.published_at - ${CHANCE} * ${MIXED_MS} DESC, c.id`,
    { me, order },
    paging,
  )
  return { ...page, seed: order }
}

/** One kind alone, the newest first. */
export function newest({ db }: Context, me: number, kind: Kind, paging: Paging): Page<PostItem> {
  const rest = `WHERE c.kind = :kind AND ${LISTED} ORDER BY c.published_at DESC, c.id DESC`
  return selectPosts(db, rest, { me, kind }, paging)
}

const MAX_NEW = 99

/** How many posts those whom the user follows have published after `since`, up to 99; 0 when that was never. */
export function countNewOfFollowed({ db }: Context, me: number, since: number): number {
  if (since <= 0) return 0
  return db.value(
    `SELECT count(*) FROM (SELECT 1 FROM content c
       WHERE c.kind IN(${POSTS}) AND c.published_at > :since AND ${LISTED}
         AND EXISTS(SELECT 1 FROM marks WHERE user_id = :me AND kind = 'follow' AND target_id = c.user_id)
       LIMIT ${MAX_NEW})`,
    { me, since },
  )!
}

export interface Place {
  province: string
  city: string
  latitude: number
  longitude: number
}

/** Exhibitions that are not over, the nearest first, else the soonest. A place without any has none: the app looks further. */
export function exhibitionsAt(
  { db, now }: Context,
  me: number,
  place: Place,
  paging: Paging,
): Page<PostItem> {
  const rest = `WHERE c.kind = ${KIND.exhibition} AND c.end_at >= :now AND ${LISTED}
    AND substr(c.city, 1, length(:city)) = :city
    AND (:province = '' OR EXISTS(SELECT 1 FROM dics r JOIN dics p ON p.id = r.parent_id
      WHERE r.id = c.region_id AND substr(p.name, 1, length(:province)) = :province))
    ORDER BY CASE WHEN :latitude THEN abs(c.lat - :latitude) + abs(c.lng - :longitude) END, c.start_at, c.id`
  return selectPosts(db, rest, { ...place, me, now: now() }, paging)
}

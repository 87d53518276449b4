import { randomInt } from 'node:crypto'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { type Page, pageWithMore, type Paging } from '../../http/paging'
import { LISTED } from './content'
import { type Kind, POSTS } from './kinds'
import { listPosts } from './listing'
import { listPostRows, type PostRowItem } from './postRows'
import { type PostItem, postsOf } from './posts'

/** So much older than it is may a post be taken for: chance mixes the recent posts and leaves old ones behind. */
const MAX_SHUFFLE_MS = 30 * DAY_MS
/** Nobody looks further than so many of the newest posts, so the rest is neither mixed nor counted. */
const MAX_POSTS = 2000
/** A prime, so that the products below meet every rest. */
export const MAX_SEED = 2_147_483_647

export interface Recommended extends Page<PostItem> {
  /** Asks for the next page of the same order. */
  seed: number
}

/** Posts of every kind in an order of chance, which stays the same for one `seed`; 0 draws a new one. */
export function recommend(context: Context, me: number, seed: number, paging: Paging): Recommended {
  const usedSeed = seed || randomInt(1, MAX_SEED)
  const newest = context.db.all<{ id: number; at: number }>(
    `SELECT id, published_at AS at FROM content WHERE public = 1 AND kind IN(${POSTS})
     ORDER BY published_at DESC LIMIT ${MAX_POSTS}`,
  )
  const shuffled = newest
    .map(({ id, at }) => ({ id, at: at - seededRandom(id, usedSeed) * MAX_SHUFFLE_MS }))
    .sort((one, other) => other.at - one.at || one.id - other.id)
  const ids = shuffled.map(({ id }) => id)
  return { ...listPosts(context, me, ids, paging), seed: usedSeed }
}

/** From 0 to 1, always the same for one content and order. The second round keeps neighbours apart. */
export function seededRandom(id: number, seed: number): number {
  const mix = (value: number) => Math.imul(value ^ (value >>> 15), 0x2c1b3c6d) ^ (value >>> 13)
  return (mix(mix(id * 31 + seed)) >>> 0) / 2 ** 32
}

/** One kind alone, the newest first. The index has this order, so that only the rows up to the page are looked at. */
export function newest(context: Context, me: number, kind: Kind, paging: Paging): Page<PostItem> {
  const ids = context.db.column(
    `SELECT c.id FROM content c WHERE c.public = 1 AND c.kind = :kind AND ${LISTED}
     ORDER BY c.published_at DESC, c.id DESC LIMIT :size + 1 OFFSET :offset`,
    { me, kind, size: paging.size, offset: paging.offset },
  )
  return pageWithMore(postsOf(context, ids), paging)
}

/** Who follows more people than this finds their posts among everybody's latest, others go from author to author. */
const MANY_FOLLOWED = 200
const MAX_SCANNED_POSTS = 20_000

/** What those whom the user follows have published, the newest first. */
export function listOfFollowed(context: Context, me: number, paging: Paging): Page<PostRowItem> {
  const { db } = context
  const newest = 'ORDER BY published_at DESC'
  const followed = "SELECT target_id FROM marks WHERE user_id = :me AND kind = 'follow'"
  const posts = `WHERE public = 1 AND kind IN(${POSTS})`
  const followsMany = db.value('SELECT follows FROM users WHERE id = ?', me)! > MANY_FOLLOWED
  const ids = db.column(
    followsMany
      ? `SELECT id FROM (SELECT id, user_id FROM content ${posts} ${newest} LIMIT ${MAX_SCANNED_POSTS})
         WHERE user_id IN (${followed}) LIMIT ${MAX_POSTS}`
      : `SELECT id FROM content INDEXED BY content_a ${posts} AND user_id IN (${followed}) ${newest} LIMIT ${MAX_POSTS}`,
    { me },
  )
  return listPostRows(context, me, ids, paging)
}

/** How many of the latest posts are by somebody whom the user follows and newer than `since`; 0 when that was never. */
export function countNewOfFollowed({ db }: Context, me: number, since: number): number {
  if (since <= 0) return 0
  return db.value(
    `SELECT count(*) FROM content c
     WHERE c.id IN (SELECT id FROM content WHERE public = 1 AND published_at > :since AND kind IN(${POSTS})
         ORDER BY published_at DESC LIMIT ${MAX_POSTS})
       AND c.user_id IN (SELECT target_id FROM marks WHERE user_id = :me AND kind = 'follow') AND ${LISTED}`,
    { me, since },
  )!
}

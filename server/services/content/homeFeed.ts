import { randomInt } from 'node:crypto'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { type Page, pageWithMore, type Paging } from '../../http/paging'
import { LISTED, SUSPENDED } from './content'
import { type Kind, POSTS } from './kinds'
import { listPosts } from './listing'
import { listPostRows, type PostRowItem } from './postRows'
import { type PostItem, postsOf } from './posts'

/**
 * How far the feed is shuffled: a seeded random value makes each post count as up to 30 days older. Recent
 * posts are mixed, old ones stay at the end.
 */
const MAX_SHUFFLE_MS = 30 * DAY_MS
/** Maximum length of the recommendations and of the followed users' feed: older posts are left out. */
const MAX_POSTS = 2000
/** Maximum seed: a signed 32-bit integer. */
export const MAX_SEED = 2_147_483_647

export interface RecommendedPage extends Page<PostItem> {
  /** Seed of this order, for requesting the next page. */
  seed: number
}

/**
 * Recommended posts of all kinds, in a random order that is the same for one `seed`. Seed 0 starts a new
 * order.
 */
export function recommendPosts(context: Context, me: number, seed: number, paging: Paging): RecommendedPage {
  const usedSeed = seed || randomInt(1, MAX_SEED)
  const candidates = context.db.all<{ id: number; at: number }>(
    `SELECT id, published_at AS at FROM content c WHERE public = 1 AND kind IN(${POSTS}) AND NOT ${SUSPENDED}
     ORDER BY published_at DESC LIMIT ${MAX_POSTS}`,
  )
  const shuffled = candidates
    .map(({ id, at }) => ({ id, at: at - seededRandom(id, usedSeed) * MAX_SHUFFLE_MS }))
    .sort((one, other) => other.at - one.at || one.id - other.id)
  const ids = shuffled.map(({ id }) => id)
  return { ...listPosts(context, me, ids, paging), seed: usedSeed }
}

/** Maximum number of visitors whose seeds are remembered. */
const MAX_VISITORS = 10_000
const visitorSeeds = new Map<string, number>()

/**
 * Seed for an older app that sends none, since its user only browses without an account: new for the first page, and
 * the same for the pages after it. `visitor` is the IP address with the browser's name; it is only kept in memory.
 */
export function seedOfVisitor(visitor: string, isFirstPage: boolean): number {
  const seed = (!isFirstPage && visitorSeeds.get(visitor)) || randomInt(1, MAX_SEED)
  visitorSeeds.delete(visitor) // the latest visitor is the last entry
  visitorSeeds.set(visitor, seed)
  const [oldest] = visitorSeeds.keys()
  if (visitorSeeds.size > MAX_VISITORS) visitorSeeds.delete(oldest)
  return seed
}

/** Seeded hash of an id, from 0 to 1. The second round keeps neighbouring ids apart. */
export function seededRandom(id: number, seed: number): number {
  const mix = (value: number) => Math.imul(value ^ (value >>> 15), 0x2c1b3c6d) ^ (value >>> 13)
  return (mix(mix(id * 31 + seed)) >>> 0) / 2 ** 32
}

/** Posts of one kind, newest first. The index has this order, so SQLite reads no rows after the page. */
export function newestPosts(context: Context, me: number, kind: Kind, paging: Paging): Page<PostItem> {
  const ids = context.db.column(
    `SELECT c.id FROM content c WHERE c.public = 1 AND c.kind = :kind AND ${LISTED}
     ORDER BY c.published_at DESC, c.id DESC LIMIT :size + 1 OFFSET :offset`,
    { me, kind, size: paging.size, offset: paging.offset },
  )
  return pageWithMore(postsOf(context, ids), paging)
}

/** Above this number of followed users, it is faster to filter everybody's newest posts. */
const MANY_FOLLOWED = 200
const MAX_SCANNED_POSTS = 20_000

/** Posts of followed users, newest first. */
export function postsOfFollowed(context: Context, me: number, paging: Paging): Page<PostRowItem> {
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

/**
 * Number of posts by followed users since `since` (ms), among the newest `MAX_POSTS`. 0 without a `since`.
 */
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

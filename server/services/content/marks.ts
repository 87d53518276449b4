import { INTERACTION_RIGHT } from '#shared/audience'
import { NOTICE } from '#shared/messages'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { firstPicture, linkToContent, visibleContent } from './content'
import { addNotice } from '../notices'
import { hasBlocked } from '../accounts/anonymity'
import { requireExistingUser } from '../accounts/users'

export type MarkKind = 'like' | 'collect' | 'go' | 'nolike' | 'view' | 'clike' | 'follow' | 'block' | 'hide'

export interface NewEvent {
  kind: 'view' | 'home' | 'share' | 'follow' | 'unfollow' | 'match' | 'met'
  /** Only set for matches. Views, shares and follows are counted anonymously. */
  user_id?: number
  /** Owner of the content or homepage; in a follow or match, the other user. */
  owner_id?: number
  content_id?: number
}

/** Returns whether the mark is new. */
export function setMark({ db, now }: Context, userId: number, kind: MarkKind, targetId: number): boolean {
  const sql = 'INSERT OR IGNORE INTO marks(user_id, kind, target_id, at) VALUES(?, ?, ?, ?)'
  return db.run(sql, userId, kind, targetId, now()) > 0
}

/** Returns whether there was a mark. */
export function clearMark({ db }: Context, userId: number, kind: MarkKind, targetId: number): boolean {
  return (
    db.run('DELETE FROM marks WHERE user_id = ? AND kind = ? AND target_id = ?', userId, kind, targetId) > 0
  )
}

/** Removes several marks. Idempotent: the returned number includes marks removed earlier. */
export function clearMarks({ db }: Context, userId: number, kind: MarkKind, targetIds: number[]): number {
  db.run(
    'DELETE FROM marks WHERE user_id = ? AND kind = ? AND target_id IN (SELECT value FROM json_each(?))',
    userId,
    kind,
    JSON.stringify(targetIds),
  )
  return targetIds.length
}

export const hasMark = (
  { db }: Pick<Context, 'db'>,
  userId: number,
  kind: MarkKind,
  targetId: number,
): boolean =>
  db.value('SELECT 1 FROM marks WHERE user_id = ? AND kind = ? AND target_id = ?', userId, kind, targetId) ===
  1

/** Whether an author's setting for comments or shares, one of `INTERACTION_RIGHT`, includes the user. */
export function hasRight(context: Pick<Context, 'db'>, me: number, author: number, right: number): boolean {
  if (author === me || right === INTERACTION_RIGHT.all) return true
  if (right === INTERACTION_RIGHT.author || !hasMark(context, me, 'follow', author)) return false
  return right === INTERACTION_RIGHT.fans || hasMark(context, author, 'follow', me)
}

/** Records an event for statistics and quotas. */
export function addEvent({ db, now }: Context, event: NewEvent): void {
  db.insert('events', { ...event, at: now() })
}

/** Messages from which the app reads the real state of a mark, to correct its button. */
const CONFLICTS = {
  like: { on: '已点赞', off: '未点赞' },
  collect: { on: '已收藏', off: '未收藏' },
}

export function setLikeOrFavourite(
  context: Context,
  userId: number,
  kind: 'like' | 'collect',
  id: number,
  on: boolean,
): void {
  context.db.transaction(() => {
    if (!on) {
      if (!clearMark(context, userId, kind, id)) fail(409, CONFLICTS[kind].off)
      return
    }

    const content = visibleContent(context, userId, id)
    if (!setMark(context, userId, kind, id)) fail(409, CONFLICTS[kind].on)
    addNotice(context, {
      user_id: content.user_id,
      type: NOTICE[kind],
      actor_id: userId,
      link: linkToContent(content),
      img: firstPicture(content),
    })
  })
}

/** Marks an exhibition as visited or not, and returns its number of visitors. Idempotent. */
export function markVisited(context: Context, userId: number, id: number, on: boolean): number {
  visibleContent(context, userId, id)
  const change = on ? setMark : clearMark
  change(context, userId, 'go', id)
  return context.db.value('SELECT visits FROM content WHERE id = ?', id) ?? 0
}

/** Hides an entry from the user's lists. */
export function dislike(context: Context, userId: number, id: number): void {
  setMark(context, userId, 'nolike', visibleContent(context, userId, id).id)
}

/** Counts a signed-in user's visit to another user's homepage. */
export function addHomeVisit(context: Context, userId: number, ownerId: number): void {
  if (userId && userId !== ownerId) addEvent(context, { kind: 'home', owner_id: ownerId })
}

/** Counts a share by a user or a guest (0), but none by the author. */
export function addShare(context: Context, userId: number, id: number): void {
  const { user_id: owner_id } = visibleContent(context, userId, id)
  if (userId !== owner_id) addEvent(context, { kind: 'share', owner_id, content_id: id })
}

export function ownMarks({ db }: Context, userId: number, ids: number[]) {
  const marks = db.all<{ kind: string; target_id: number }>(
    `SELECT m.kind, m.target_id FROM json_each(?) asked CROSS JOIN marks m
     WHERE m.user_id = ? AND m.kind IN('like', 'collect') AND m.target_id = asked.value`,
    JSON.stringify(ids),
    userId,
  )
  const has = (kind: string, id: number) => marks.some((mark) => mark.kind === kind && mark.target_id === id)
  return Object.fromEntries(ids.map((id) => [id, { liked: has('like', id), collected: has('collect', id) }]))
}

export function follow(context: Context, userId: number, targetId: number): void {
  if (userId === targetId) fail(400, '不能关注自己')
  requireExistingUser(context.db, targetId)
  if (hasBlocked(context, targetId, userId)) fail(460, '无权关注该用户')
  if (hasBlocked(context, userId, targetId)) fail(460, '你已拉黑该用户，请先将其移出黑名单')

  context.db.transaction(() => {
    if (!setMark(context, userId, 'follow', targetId)) fail(409, '已关注')
    addEvent(context, { kind: 'follow', owner_id: targetId })
    addNotice(context, {
      user_id: targetId,
      type: NOTICE.follow,
      actor_id: userId,
      link: `/pages/user/user?userId=${userId}`,
    })
  })
}

export function unfollow(context: Context, userId: number, targetId: number): void {
  context.db.transaction(() => {
    if (!clearMark(context, userId, 'follow', targetId)) fail(409, '未关注')
    addEvent(context, { kind: 'unfollow', owner_id: targetId })
  })
}

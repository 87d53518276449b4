import { homeApi } from '@/api/home'
import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import { type InteractionKind, listInteractionState } from '@/utils/marks/listInteractionState'
import { logger } from '@/utils/logger'
import { ensureLogin } from '@/utils/login/loginGuard'

/** State of a like or favourite on the screen. */
export interface ShownMark {
  active: boolean
  count: number
}

type MarkKind = InteractionKind | 'follow'

/** Refusals such as "已点赞" and "未点赞" tell the actual state of the mark. */
const ACTUAL_STATE = /(已|未)(点赞|收藏|关注)/

/** Submit lock of each mark, shared by all pages. */
const inFlight = new Set<string>()
const changedAt = new Map<string, number>()

/** State of a mark after a tap. Without `isAccepted` nothing was sent, or the request failed. */
export interface ToggledMark extends ShownMark {
  isAccepted: boolean
}

/** Toggles a like. The event "lord:interaction" updates all cards and pages that show the post. */
export function toggleLike(lordId: Id, shown: ShownMark): Promise<ToggledMark> {
  return toggleOnContent('like', lordId, shown, (state) => homeApi.like(lordId, state))
}

/** Toggles a favourite, with the same event as `toggleLike`. `typeid` is the type of the content. */
export function toggleCollect(
  lordId: Id,
  shown: ShownMark,
  typeid?: number,
  options?: { silent: boolean },
): Promise<ToggledMark> {
  return toggleOnContent('collect', lordId, shown, (state) => homeApi.collect(lordId, typeid, state, options))
}

/** Payload of the event "user:follow". */
export interface FollowChange {
  userId: string
  follows: boolean
}

/**
 * Follows or unfollows a user. Returns whether they are followed now, which the event "user:follow" tells other pages.
 * `toast` confirms a new follow.
 */
export async function toggleFollow(userId: Id, follows: boolean, toast = '关注成功'): Promise<boolean> {
  const { active, isAccepted } = await toggle('follow', userId, follows, () =>
    follows ? homeApi.unfollow(userId) : homeApi.follow(userId),
  )
  if (isAccepted) dialogs.toast(active ? toast : '已取消关注')
  if (active !== follows)
    events.emit('user:follow', { userId: String(userId), follows: active } satisfies FollowChange)
  return active
}

/** Whether the mark has been toggled since `time`, or is being sent: a state from then is outdated. */
export function hasToggledSince(kind: MarkKind, id: Id, time: number): boolean {
  const key = `${kind}:${id}`
  return inFlight.has(key) || (changedAt.get(key) ?? 0) >= time
}

/** State of a mark after a change on any page. If the change lacks the new count, the shown one is adjusted. */
export function stateAfterToggle({ active, count }: Partial<ShownMark>, shown: ShownMark): ShownMark {
  const step = active === shown.active ? 0 : active ? 1 : -1
  return { active: Boolean(active), count: count ?? Math.max(0, shown.count + step) }
}

async function toggleOnContent(
  kind: InteractionKind,
  lordId: Id,
  shown: ShownMark,
  send: (state: 0 | 1) => Promise<unknown>,
): Promise<ToggledMark> {
  const { active, isAccepted } = await toggle(kind, lordId, shown.active, () => send(shown.active ? 0 : 1))
  if (active === shown.active) {
    listInteractionState.setLordIdState(lordId, kind, active)
    return { ...shown, isAccepted }
  }

  const { count } = isAccepted ? stateAfterToggle({ active }, shown) : shown // a refusal keeps the count
  listInteractionState.broadcastInteraction({ lordId, kind, active, count })
  return { active, count, isAccepted }
}

async function toggle(
  kind: MarkKind,
  id: Id,
  active: boolean,
  send: () => Promise<unknown>,
): Promise<{ active: boolean; isAccepted: boolean }> {
  const key = `${kind}:${id}`
  if (!id || !ensureLogin() || inFlight.has(key)) return { active, isAccepted: false }

  inFlight.add(key)
  try {
    await send()
    changedAt.set(key, Date.now())
    return { active: !active, isAccepted: true }
  } catch (error) {
    const { message } = error as Error
    logger.log(`[marks] ${key} 没有更改：`, message)
    const [, word] = ACTUAL_STATE.exec(message) ?? []
    if (word) changedAt.set(key, Date.now())
    return { active: word ? word === '已' : active, isAccepted: false }
  } finally {
    inFlight.delete(key)
  }
}

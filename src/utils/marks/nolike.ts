import * as events from '@/platform/events'
import { createIdSet } from './idSet'
import { logger } from '@/utils/logger'

const ids = createIdSet('nolike_lord_ids', 500, '[nolike]')

/** Remembers a post as "not interesting"; every list on the stack drops it. */
export function markNolike(lordId: string | number | null | undefined): void {
  const id = String(lordId ?? '')
  if (!id) return

  ids.add(id)
  events.emit('lord:nolike', { lordId: id })
  logger.log('[nolike] 已记录并广播「不喜欢」，lordId=', id)
}

/** Takes a post that turned out to be deleted off the lists on the stack. */
export function dropFromLists(lordId: string): void {
  events.emit('lord:gone', { lordId })
}

/** The posts that no list shows. */
export function getNolikeIds(): Set<string> {
  return ids.all()
}

export function clearNolikeIds(): void {
  ids.clear()
}

/** A list item's post id; empty when it has none. The lists name it in four ways. */
export function lordIdOf(item: unknown): string {
  if (typeof item !== 'object' || item === null) return ''

  const { lordid, lordId, lord_id, id } = item as Record<string, string | number | null | undefined>
  return String([lordid, lordId, lord_id, id].find((value) => value != null && value !== '') ?? '')
}

import * as events from '@/platform/events'
import { createIdSet } from './idSet'
import { logger } from '@/utils/logger'

const ids = createIdSet('nolike_lord_ids', 500, '[nolike]')

/** Marks a post as "not interested", and removes it from open feeds and search results. */
export function markNolike(lordId: string | number | null | undefined): void {
  const id = String(lordId ?? '')
  if (!id) return

  ids.add(id)
  events.emit('lord:nolike', { lordId: id })
  logger.log('[nolike] 已记录并广播「不喜欢」，lordId=', id)
}

/** Removes deleted content from open feeds, lists, search results and homepages. */
export function dropFromLists(lordId: string): void {
  events.emit('lord:gone', { lordId })
}

/** Posts marked as "not interested", which feeds and search results leave out. */
export function getNolikeIds(): Set<string> {
  return ids.all()
}

export function clearNolikeIds(): void {
  ids.clear()
}

/** The id of a list item, which may be in any of four fields; empty if there is none. */
export function lordIdOf(item: unknown): string {
  if (typeof item !== 'object' || item === null) return ''

  const { lordid, lordId, lord_id, id } = item as Record<string, string | number | null | undefined>
  return String([lordid, lordId, lord_id, id].find((value) => value != null && value !== '') ?? '')
}

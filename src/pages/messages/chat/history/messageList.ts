import { reactive } from 'vue'
import { parseMoment } from '#shared/date'
import { isOnServer, type ListedMessage } from '../listedMessage'

/** The smallest id in the list: older messages stand before it. Null when none has come from the server. */
export function oldestId(list: ListedMessage[]): number | null {
  const first = list.find(isOnServer)
  return first ? Number(first.messageId) : null
}

/** The id of the last message in the list that has come from the server. */
export const newestId = (list: ListedMessage[]): number => Number(list.findLast(isOnServer)?.messageId ?? 0)

/**
 * Puts a page of older messages in front of the list. What is listed as unsent and stands in that page has
 * arrived after all.
 */
export function prependOlder(list: ListedMessage[], older: ListedMessage[]): ListedMessage[] {
  const oldest = oldestId(list) ?? Infinity
  const added = older.filter(({ messageId }) => Number(messageId) < oldest)
  const arrived = new Set(added.map(({ clientMsgId }) => clientMsgId).filter(Boolean))
  return [...added, ...list.filter((message) => isOnServer(message) || !arrived.has(message.clientMsgId))]
}

/** Whether the newest messages reach back to the listed ones, so that none is missing between them. */
export function overlapsList(list: ListedMessage[], newest: ListedMessage[]): boolean {
  const last = list.findLast(isOnServer)
  return last !== undefined && newest.some(({ messageId }) => Number(messageId) <= Number(last.messageId))
}

/** Those of a page that don't stand before the list. */
export const withoutOlder = (list: ListedMessage[], page: ListedMessage[]): ListedMessage[] =>
  page.filter(({ messageId }) => Number(messageId) >= (oldestId(list) ?? 0))

/** Whether a page meets the list and goes back to `since`, in ms, or to where the list begins. */
export function reachesBackTo(since: number, list: ListedMessage[], page: ListedMessage[]): boolean {
  const isAtStart = Number(page[0].messageId) <= (oldestId(list) ?? 0)
  return overlapsList(list, page) && (isAtStart || parseMoment(page[0].addtime).getTime() < since)
}

/**
 * Brings the list up to date with the newest messages of the server. Own ones that this phone is still sending,
 * or holds for failed, have arrived after all; those of the user's other devices are new here like anybody's.
 */
export function mergeNewest(list: ListedMessage[], newest: ListedMessage[]): ListedMessage[] {
  const fetchedById = new Map(newest.map((message) => [message.messageId, message]))
  const ownByClientId = new Map(
    newest.filter(({ clientMsgId }) => clientMsgId).map((own) => [own.clientMsgId, own]),
  )
  for (const listed of list) {
    const fetched = isOnServer(listed)
      ? fetchedById.get(listed.messageId)
      : ownByClientId.get(listed.clientMsgId)
    if (!fetched) continue

    fetchedById.delete(fetched.messageId)
    if (!isOnServer(listed)) markSent(listed, fetched)
    if (fetched.isRecall && !listed.isRecall) markRecalled(list, listed, fetched.recallTime)
  }
  return inServerOrder(fetchedById.size ? [...list, ...fetchedById.values()] : list)
}

export function markSent(message: ListedMessage, { messageId, addtime }: Partial<ListedMessage>): void {
  const stored = { messageId: messageId || message.messageId, addtime: addtime || message.addtime }
  Object.assign(reactive(message), stored, { _status: 'sent' })
}

/** What was taken back can't be read in answers to it either. */
export function markRecalled(
  list: ListedMessage[],
  message: ListedMessage,
  recallTime: string | undefined,
): void {
  Object.assign(reactive(message), { isRecall: true, recallTime, content: '', imageUrl: '' })
  for (const reply of list)
    if (reply.quoteContent && String(reply.quoteId) === String(message.messageId))
      reactive(reply).quoteContent = '消息已撤回'
}

/**
 * The order in which the server took the messages, which is the one that everybody else sees. One that is not
 * there yet stays behind the message that it was written after.
 */
export function inServerOrder(list: ListedMessage[]): ListedMessage[] {
  let last = 0
  const sortKeys = list.map((message) => (last = isOnServer(message) ? Number(message.messageId) : last))
  if (sortKeys.every((key, i) => !i || key >= sortKeys[i - 1])) return list

  const indexes = [...list.keys()].sort((a, b) => sortKeys[a] - sortKeys[b] || a - b)
  return indexes.map((index) => list[index])
}

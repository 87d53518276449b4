import { reactive } from 'vue'
import { parseMoment } from '#shared/date'
import { isOnServer, type ListedMessage } from '../listedMessage'

/** Pagination cursor: the smallest message id in the list. Null if no message is from the server. */
export function oldestId(list: ListedMessage[]): number | null {
  const first = list.find(isOnServer)
  return first ? Number(first.messageId) : null
}

/** The newest message id from the server; 0 if there is none. */
export const newestId = (list: ListedMessage[]): number => Number(list.findLast(isOnServer)?.messageId ?? 0)

/**
 * Adds a page of older messages at the start. Unsent messages that the page contains have arrived after all.
 */
export function prependOlder(list: ListedMessage[], older: ListedMessage[]): ListedMessage[] {
  const oldest = oldestId(list) ?? Infinity
  const added = older.filter(({ messageId }) => Number(messageId) < oldest)
  const arrived = new Set(added.map(({ clientMsgId }) => clientMsgId).filter(Boolean))
  return [...added, ...list.filter((message) => isOnServer(message) || !arrived.has(message.clientMsgId))]
}

/** Gap detection: whether the newest messages reach back to the listed ones. */
export function overlapsList(list: ListedMessage[], newest: ListedMessage[]): boolean {
  const last = list.findLast(isOnServer)
  return last !== undefined && newest.some(({ messageId }) => Number(messageId) <= Number(last.messageId))
}

/** The messages of a page that aren't older than the list. */
export const withoutOlder = (list: ListedMessage[], page: ListedMessage[]): ListedMessage[] =>
  page.filter(({ messageId }) => Number(messageId) >= (oldestId(list) ?? 0))

/** Whether a page overlaps the list and reaches back to `since` (ms), or to the start of the list. */
export function reachesBackTo(since: number, list: ListedMessage[], page: ListedMessage[]): boolean {
  const isAtStart = Number(page[0].messageId) <= (oldestId(list) ?? 0)
  return overlapsList(list, page) && (isAtStart || parseMoment(page[0].addtime).getTime() < since)
}

/**
 * Merges the server's newest messages into the list. Own messages that are listed as sending or failed are
 * recognised by `clientMsgId`, and become sent.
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

/** Also replaces the quotes of the message in replies. */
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
 * Sorts messages as the server does, so that all members see the same order. An unsent message stays behind
 * the one it was written after.
 */
export function inServerOrder(list: ListedMessage[]): ListedMessage[] {
  let last = 0
  const sortKeys = list.map((message) => (last = isOnServer(message) ? Number(message.messageId) : last))
  if (sortKeys.every((key, i) => !i || key >= sortKeys[i - 1])) return list

  const indexes = [...list.keys()].sort((a, b) => sortKeys[a] - sortKeys[b] || a - b)
  return indexes.map((index) => list[index])
}

import { reactive } from 'vue'
import { isOnServer, type ListedMessage } from './listedMessage'

const idsOf = (list: ListedMessage[]): Set<string> => new Set(list.map(({ messageId }) => String(messageId)))

/** The smallest id in the list: older messages stand before it. Null when none has come from the server. */
export function oldestId(list: ListedMessage[]): number | null {
  const first = list.find(isOnServer)
  return first ? Number(first.messageId) : null
}

/**
 * Puts a page of older messages in front of the list. What is listed as unsent and stands in that page has
 * arrived after all.
 */
export function withOlder(list: ListedMessage[], older: ListedMessage[]): ListedMessage[] {
  const known = idsOf(list)
  const fresh = older.filter(({ messageId }) => !known.has(String(messageId)))
  const arrived = new Set(fresh.map(({ clientMsgId }) => clientMsgId).filter(Boolean))
  return [...fresh, ...list.filter((message) => isOnServer(message) || !arrived.has(message.clientMsgId))]
}

/** Whether the newest messages reach back to the listed ones, so that none is missing between them. */
export function meetsList(list: ListedMessage[], newest: ListedMessage[]): boolean {
  const known = idsOf(list)
  return newest.some(({ messageId }) => known.has(String(messageId)))
}

/**
 * Brings the list up to date with the newest messages of the server. Own ones that this phone is still sending,
 * or holds for failed, have arrived after all; those of the user's other devices are new here like anybody's.
 */
export function withNewest(list: ListedMessage[], newest: ListedMessage[]): ListedMessage[] {
  const byId = new Map(list.map((message) => [String(message.messageId), message]))
  const unsent = new Map(
    list.flatMap((message) => (isOnServer(message) ? [] : [[message.clientMsgId, message] as const])),
  )

  const fresh = newest.filter((message) => {
    const listed = byId.get(String(message.messageId))
    if (listed) {
      if (message.isRecall && !listed.isRecall) markRecalled(listed, message.recallTime)
      return false
    }
    const sent = message.isMe && message.clientMsgId ? unsent.get(message.clientMsgId) : undefined
    if (sent) markSent(sent, message)
    return !sent
  })
  return inOrder(fresh.length ? [...list, ...fresh] : list)
}

export function markSent(message: ListedMessage, { messageId, addtime }: Partial<ListedMessage>): void {
  const known = { messageId: messageId || message.messageId, addtime: addtime || message.addtime }
  Object.assign(reactive(message), known, { _status: 'sent' })
}

export function markRecalled(message: ListedMessage, recallTime: string | undefined): void {
  Object.assign(reactive(message), { isRecall: true, recallTime, content: '', imageUrl: '' })
}

/**
 * The order in which the server took the messages, which is the one that everybody else sees. One that is not
 * there yet stays behind the message that it was written after.
 */
export function inOrder(list: ListedMessage[]): ListedMessage[] {
  let last = 0
  const places = list.map((message) => (last = isOnServer(message) ? Number(message.messageId) : last))
  if (places.every((place, i) => !i || place >= places[i - 1])) return list

  const indexes = [...list.keys()].sort((a, b) => places[a] - places[b] || a - b)
  return indexes.map((index) => list[index])
}

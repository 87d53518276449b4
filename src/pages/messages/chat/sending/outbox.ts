import { reactive } from 'vue'
import * as events from '@/platform/events'
import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { localDataOwner } from '@/utils/login/session'
import { logger } from '@/utils/logger'
import { OUTBOX_PREFIX } from '@/utils/login/userData'
import type { ListedMessage } from '../listedMessage'

/** The unsent messages of each conversation of the user, whose session may have expired. */
type Unsent = Record<string, ListedMessage[]>

/**
 * Read once in a run of the app. A chat that is closed and opened again gets the same records, so it also sees
 * how the sending of one that was still on its way ends.
 */
let unsent: Unsent | null = null

events.on('bz:logout', () => (unsent = null))

/** What the user has written in a conversation and the server doesn't have, oldest first. */
export function outboxOf(conversation: string): ListedMessage[] {
  return all()[conversation] ?? []
}

export const isInOutbox = (
  conversation: string,
  { clientMsgId }: Pick<ListedMessage, 'clientMsgId'>,
): boolean => outboxOf(conversation).some((message) => message.clientMsgId === clientMsgId)

/** Keeps a message until it is forgotten, also over a restart of the app. */
export function addToOutbox(conversation: string, message: ListedMessage): void {
  all()[conversation] = [...outboxOf(conversation), message]
  saveOutbox()
}

export function removeFromOutbox(
  conversation: string,
  { clientMsgId }: Pick<ListedMessage, 'clientMsgId'>,
): void {
  if (!isInOutbox(conversation, { clientMsgId })) return

  const rest = outboxOf(conversation).filter((message) => message.clientMsgId !== clientMsgId)
  if (rest.length) all()[conversation] = rest
  else delete all()[conversation]
  saveOutbox()
}

function all(): Unsent {
  return (unsent ??= readStored())
}

const storageKey = (): string => OUTBOX_PREFIX + localDataOwner()

/** What was on its way when the app ended has failed. A file that is gone can't be sent any more. */
function readStored(): Unsent {
  const stored = Object.entries(storage.get<Unsent>(storageKey()) ?? {})
  return Object.fromEntries(
    stored.map(([conversation, messages]) => [
      conversation,
      messages
        .filter(({ _localPath, _remoteUrl }) => !_localPath || _remoteUrl || files.exists(_localPath))
        .map((message) => reactive({ ...message, _status: 'failed' as const })),
    ]),
  )
}

/** After a kept message has changed, such as by the upload of its file. */
export function saveOutbox(): void {
  try {
    if (Object.keys(all()).length) storage.set(storageKey(), all())
    else storage.remove(storageKey())
  } catch (error) {
    logger.warn('[chat] 未发送消息保存失败:', error)
  }
}

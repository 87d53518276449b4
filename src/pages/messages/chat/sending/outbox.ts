import { reactive } from 'vue'
import * as events from '@/platform/events'
import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { localDataOwner } from '@/utils/login/session'
import { logger } from '@/utils/logger'
import { OUTBOX_PREFIX } from '@/utils/login/userData'
import type { ListedMessage } from '../listedMessage'

/** The unsent messages of each conversation of the user, whose session may have expired. */
type Outbox = Record<string, ListedMessage[]>

/**
 * Read once in a run of the app. A chat that is closed and opened again gets the same records, so it also sees
 * how the sending of one that was still on its way ends.
 */
let outbox: Outbox | null = null

events.on('bz:logout', () => (outbox = null))

/** What the user has written in a conversation and the server doesn't have, oldest first. */
export function outboxOf(conversation: string): ListedMessage[] {
  return currentOutbox()[conversation] ?? []
}

export const isInOutbox = (
  conversation: string,
  { clientMsgId }: Pick<ListedMessage, 'clientMsgId'>,
): boolean => outboxOf(conversation).some((message) => message.clientMsgId === clientMsgId)

/** Keeps a message until it is forgotten, also over a restart of the app. */
export function addToOutbox(conversation: string, message: ListedMessage): void {
  currentOutbox()[conversation] = [...outboxOf(conversation), message]
  saveOutbox()
}

export function removeFromOutbox(
  conversation: string,
  { clientMsgId }: Pick<ListedMessage, 'clientMsgId'>,
): void {
  if (!isInOutbox(conversation, { clientMsgId })) return

  const remaining = outboxOf(conversation).filter((message) => message.clientMsgId !== clientMsgId)
  if (remaining.length) currentOutbox()[conversation] = remaining
  else delete currentOutbox()[conversation]
  saveOutbox()
}

function currentOutbox(): Outbox {
  return (outbox ??= loadOutbox())
}

const storageKey = (): string => OUTBOX_PREFIX + localDataOwner()

/** What was on its way when the app ended has failed. A file that is gone can't be sent any more. */
function loadOutbox(): Outbox {
  const stored = Object.entries(storage.get<Outbox>(storageKey()) ?? {})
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
    if (Object.keys(currentOutbox()).length) storage.set(storageKey(), currentOutbox())
    else storage.remove(storageKey())
  } catch (error) {
    logger.warn('[chat] 未发送消息保存失败:', error)
  }
}

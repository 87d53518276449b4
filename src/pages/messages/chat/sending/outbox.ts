import { reactive } from 'vue'
import * as events from '@/platform/events'
import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { localDataOwner } from '@/utils/login/session'
import { logger } from '@/utils/logger'
import { OUTBOX_PREFIX } from '@/utils/login/userData'
import type { ListedMessage } from '../listedMessage'

/** Unsent messages by conversation. */
type Outbox = Record<string, ListedMessage[]>

/** Loaded once. A reopened chat gets the same records, so it sees how a pending send ends. */
let outbox: Outbox | null = null

events.on('bz:logout', () => (outbox = null))

/** Outbox: unsent messages of a conversation, oldest first. Kept across restarts and expired sessions. */
export function outboxOf(conversation: string): ListedMessage[] {
  return currentOutbox()[conversation] ?? []
}

export const isInOutbox = (
  conversation: string,
  { clientMsgId }: Pick<ListedMessage, 'clientMsgId'>,
): boolean => outboxOf(conversation).some((message) => message.clientMsgId === clientMsgId)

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

/**
 * Messages that were being sent when the app ended have failed. Those without their local file are dropped.
 */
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

/** Call this after changing a message in the outbox, such as after its upload. */
export function saveOutbox(): void {
  try {
    if (Object.keys(currentOutbox()).length) storage.set(storageKey(), currentOutbox())
    else storage.remove(storageKey())
  } catch (error) {
    logger.warn('[chat] 未发送消息保存失败:', error)
  }
}

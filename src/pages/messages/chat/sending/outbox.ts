import { reactive } from 'vue'
import * as events from '@/platform/events'
import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { localDataOwner } from '@/utils/login/session'
import { OUTBOX_PREFIX } from '@/utils/login/userData'
import { serverNow } from '@/utils/serverTime'
import { parseMoment } from '#shared/date'
import { DAY_MS } from '#shared/durations'
import type { ListedMessage } from '../listedMessage'

/** Unsent messages by conversation, oldest first. */
type Outbox = Record<string, ListedMessage[]>

/**
 * This window's records of the stored messages, by `clientMsgId`. A reopened chat gets the same records, so it sees how
 * a pending send ends.
 */
const records = new Map<string | undefined, ListedMessage>()

events.on('bz:logout', () => records.clear())

/** Outbox: unsent messages of a conversation, oldest first. Kept across restarts and expired sessions. */
export function outboxOf(conversation: string): ListedMessage[] {
  return (storedOutbox()[conversation] ?? []).filter(hasFile).map(recordOf)
}

export const isInOutbox = (
  conversation: string,
  { clientMsgId }: Pick<ListedMessage, 'clientMsgId'>,
): boolean => (storedOutbox()[conversation] ?? []).some((message) => message.clientMsgId === clientMsgId)

/** Does nothing if the message is in the outbox already. */
export function addToOutbox(conversation: string, message: ListedMessage): void {
  records.set(message.clientMsgId, message)
  if (!isInOutbox(conversation, message)) changeOutbox(conversation, (messages) => [...messages, message])
}

/** Stores a change of a message, such as after its upload. */
export function updateOutbox(conversation: string, message: ListedMessage): void {
  changeOutbox(conversation, (messages) =>
    messages.map((stored) => (stored.clientMsgId === message.clientMsgId ? message : stored)),
  )
}

export function removeFromOutbox(
  conversation: string,
  { clientMsgId }: Pick<ListedMessage, 'clientMsgId'>,
): void {
  if (!isInOutbox(conversation, { clientMsgId })) return

  records.delete(clientMsgId)
  changeOutbox(conversation, (messages) => messages.filter((message) => message.clientMsgId !== clientMsgId))
}

const storageKey = (): string => OUTBOX_PREFIX + localDataOwner()

const storedOutbox = (): Outbox => storage.get<Outbox>(storageKey()) ?? {}

/** Messages that were being sent when the app ended have failed. */
function recordOf(stored: ListedMessage): ListedMessage {
  const record = records.get(stored.clientMsgId) ?? reactive({ ...stored, _status: 'failed' as const })
  records.set(stored.clientMsgId, record)
  return record
}

const hasFile = ({ _localPath, _remoteUrl }: ListedMessage): boolean =>
  !_localPath || Boolean(_remoteUrl) || files.exists(_localPath)

/** Only the window that has picked a file knows its `blob:` URL, so the message stays for a day. */
const isInOtherWindow = ({ _localPath = '', addtime }: ListedMessage): boolean =>
  _localPath.startsWith('blob:') && serverNow() - parseMoment(addtime).getTime() < DAY_MS

/** Applies a change to the stored messages: other windows may have changed them, too. Drops those without their file. */
function changeOutbox(conversation: string, change: (messages: ListedMessage[]) => ListedMessage[]): void {
  const stored = storedOutbox()
  const changed = { ...stored, [conversation]: change(stored[conversation] ?? []) }
  const outbox = Object.entries(changed)
    .map(
      ([key, messages]) =>
        [key, messages.filter((message) => hasFile(message) || isInOtherWindow(message))] as const,
    )
    .filter(([, messages]) => messages.length)
  if (outbox.length) storage.setWithFallback(storageKey(), Object.fromEntries(outbox))
  else storage.remove(storageKey())
}

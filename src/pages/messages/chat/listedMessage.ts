import { reactive } from 'vue'
import type { ChatMessage } from '@/api/chat'
import { serverDate } from '@/utils/serverTime'

/** A message in the list. Fields that begin with "_" exist only on this device. */
export interface ListedMessage extends Omit<ChatMessage, 'sessionId'> {
  /** Null until the conversation exists. */
  sessionId: number | null
  /** Missing in messages from the server. */
  _status?: 'sending' | 'sent' | 'failed'
  /** A local file to upload before sending, and its kind. */
  _localPath?: string
  _uploadKind?: 'image' | 'video' | 'audio' | 'file'
  /** Address of the picture or file. If it is set, no upload is needed. */
  _remoteUrl?: string
  /** Loaded when a card is first shown; missing until then. */
  _cardDesc?: string
  _contactWorks?: string[]
  _groupCount?: number | null
  _groupPicture?: string
}

/** The message that the next one quotes. */
export interface ChatQuote {
  message: ListedMessage
  messageId: number
  sender: string
  summary: string
}

const BASE36_DIGITS = '0123456789abcdefghijklmnopqrstuvwxyz'

const randomBase36 = (length: number): string =>
  Array.from({ length }, () => BASE36_DIGITS[Math.floor(Math.random() * BASE36_DIGITS.length)]).join('')

/** Idempotency key: the server stores a repeated message only once. */
export const newChatClientMsgId = (): string => `c${Date.now()}${randomBase36(6)}`

/** Type and content of a message to send. */
export type OutgoingMessage = Pick<ListedMessage, 'messageType'> & Partial<ListedMessage>

/** A new message of the user, listed before the server has it (optimistic update). */
export function newMessage(
  sessionId: number | null,
  quote: ChatQuote | null,
  fields: OutgoingMessage,
): ListedMessage {
  return reactive({
    messageId: `temp_${Date.now()}${randomBase36(4)}`,
    sessionId,
    userId: '',
    nickname: '',
    avatar: '',
    isMe: true,
    content: '',
    imageUrl: '',
    addtime: serverDate().toISOString(),
    isRecall: false,
    clientMsgId: newChatClientMsgId(),
    quoteId: quote?.messageId ?? 0,
    quoteContent: quote?.summary ?? '',
    quoteSender: quote?.sender ?? '',
    _status: 'sending',
    ...fields,
  })
}

/** Unsent messages have a temporary id. */
export const isOnServer = ({ messageId }: Pick<ListedMessage, 'messageId'>): boolean => Number(messageId) > 0

/** List key that stays the same when the server assigns the id. */
export const messageKey = ({ clientMsgId, messageId }: ListedMessage): PropertyKey => clientMsgId || messageId

export const messageElementId = ({ messageId }: ListedMessage): string => `msg-${messageId}`

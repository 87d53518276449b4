import { reactive } from 'vue'
import type { ChatMessage } from '@/api/chat'
import { serverDate } from '@/utils/serverTime'

/** A message on the page. What begins with "_" stays on this phone. */
export interface ListedMessage extends Omit<ChatMessage, 'sessionId'> {
  /** Null as long as the conversation has none. */
  sessionId: number | null
  /** Absent on messages that came from the server. */
  _status?: 'sending' | 'sent' | 'failed'
  /** A file of this phone that has to be uploaded first, and what it is. */
  _localPath?: string
  _uploadKind?: 'image' | 'video' | 'audio' | 'file'
  /** Where the message's picture or file can be found; no upload is needed then. */
  _remoteUrl?: string
  /** What cards show beside their content; absent until it has been looked up. */
  _cardDesc?: string
  _contactWorks?: string[]
  _groupCount?: number | null
  _groupPicture?: string
}

/** What the next message answers. */
export interface ChatQuote {
  message: ListedMessage
  messageId: number
  sender: string
  summary: string
}

const BASE36_DIGITS = '0123456789abcdefghijklmnopqrstuvwxyz'

const randomBase36 = (length: number): string =>
  Array.from({ length }, () => BASE36_DIGITS[Math.floor(Math.random() * BASE36_DIGITS.length)]).join('')

/** The sender's own name for a message: sent twice, it is still one. */
export const newChatClientMsgId = (): string => `c${Date.now()}${randomBase36(6)}`

/** What is special about a message that the user wants to send. */
export type OutgoingMessage = Pick<ListedMessage, 'messageType'> & Partial<ListedMessage>

/** An own message that is about to be sent. */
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

/** Whether the server knows the message. */
export const isOnServer = ({ messageId }: Pick<ListedMessage, 'messageId'>): boolean => Number(messageId) > 0

/** Stays the same when the server gives the message its id. */
export const messageKey = ({ clientMsgId, messageId }: ListedMessage): PropertyKey => clientMsgId || messageId

/** The element of a message in the page. */
export const messageElementId = ({ messageId }: ListedMessage): string => `msg-${messageId}`

import type { RequestOptions } from '@/utils/request'
import type { ListedMessage } from './listedMessage'

/** What a page of a conversation adds to `conversationMixin`. */
export interface ConversationHost {
  /**
   * Finds out about the conversation; `sessionId` is known afterwards if there is one. False after a failure:
   * the next look tries again.
   */
  findConversation(options?: RequestOptions): Promise<boolean>
  /** Makes the conversation that a first message needs; rejects when it can't. */
  ensureSession?(): Promise<void>
  /** The lines above a conversation in which nobody has said anything; "" for none. */
  systemTip: string
  placeholder: string
  /** Each message says whose it is. */
  namesSenders: boolean
  senderName(message: ListedMessage): string
  senderAvatar(message: ListedMessage): string
  openSender(message: ListedMessage): void
}

/** Where the list shall go: to its end, or to the message with this id. Each new record is a new wish. */
export interface ScrollWish {
  messageId: string | null
}

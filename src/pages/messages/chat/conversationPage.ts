import type { RequestOptions } from '@/utils/request'
import type { conversationMixin } from './conversationMixin'
import type { ListedMessage } from './listedMessage'
import type { chatMediaSendMixin } from './sending/chatMediaSendMixin'

/** Members that each chat page defines itself, in addition to its mixins. */
export interface ConversationHost {
  /**
   * Looks up the conversation and sets `sessionId` if it exists. Returns false after a failure: the next
   * check tries again.
   */
  findConversation(options?: RequestOptions): Promise<boolean>
  /** Text above a conversation without messages; "" for none. */
  systemTip: string
  placeholder: string
  /** Shows the names of other senders above their messages. */
  namesSenders: boolean
  senderName(message: ListedMessage): string
  senderAvatar(message: ListedMessage): string
  openSender(message: ListedMessage): void
}

type Conversing = InstanceType<typeof conversationMixin>
type Sending = InstanceType<typeof chatMediaSendMixin>

/** A chat page, as its components see it. */
export interface ConversationPage
  extends Omit<Conversing, `$${string}`>, Omit<Sending, `$${string}`>, ConversationHost {}

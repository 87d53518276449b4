import type { RequestOptions } from '@/utils/request'
import type { conversationMixin } from './conversationMixin'
import type { ListedMessage } from './listedMessage'
import type { chatMediaSendMixin } from './sending/chatMediaSendMixin'

/** What a page of a conversation adds to `conversationMixin` and `chatMediaSendMixin`. */
export interface ConversationHost {
  /**
   * Finds out about the conversation; `sessionId` is known afterwards if there is one. False after a failure:
   * the next look tries again.
   */
  findConversation(options?: RequestOptions): Promise<boolean>
  /** The lines above a conversation in which nobody has said anything; "" for none. */
  systemTip: string
  placeholder: string
  /** Each message says whose it is. */
  namesSenders: boolean
  senderName(message: ListedMessage): string
  senderAvatar(message: ListedMessage): string
  openSender(message: ListedMessage): void
}

type Conversing = InstanceType<typeof conversationMixin>
type Sending = InstanceType<typeof chatMediaSendMixin>

/** The page of a conversation, as its components see it. */
export interface ConversationPage
  extends Omit<Conversing, `$${string}`>, Omit<Sending, `$${string}`>, ConversationHost {}

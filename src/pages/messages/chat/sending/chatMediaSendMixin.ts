import { defineComponent } from 'vue'
import { chatApi, type MessageExtras, type SentMessage } from '@/api/chat'
import * as dialogs from '@/platform/dialogs'
import { logger } from '@/utils/logger'
import { isInFront } from '@/utils/page/isInFront'
import { ApiError, quietly } from '@/utils/request'
import { type ChatMessageType, MESSAGE } from '#shared/messages'
import { historyMixin } from '../history/historyMixin'
import { inServerOrder, markSent } from '../history/messageList'
import {
  type ChatQuote,
  isOnServer,
  type ListedMessage,
  type OutgoingMessage,
  newMessage,
} from '../listedMessage'
import { UploadError, uploadAttachment } from './attachments'
import { saveFieldDraft, getFieldDraft } from '@/utils/form/fieldDrafts'
import { removeFromOutbox, isInOutbox, addToOutbox, updateOutbox } from './outbox'

const SEND_TIMEOUT_MS = 15_000

interface SendingHost {
  syncMessages(sessionId?: number): Promise<void>
  /** Creates the conversation for its first message. Rejects if that fails. */
  ensureSession?(): Promise<void>
}

/** Sends chat messages with optimistic updates: listed at once, stored in the outbox, sent by a queue. */
export const chatMediaSendMixin = defineComponent({
  mixins: [historyMixin],

  data() {
    return {
      inputText: '',
      quoteMessage: null as ChatQuote | null,
      /** Tail of the send queue: a request waits for the previous one, so quick messages keep their order. */
      _lastSend: Promise.resolve() as Promise<unknown>,
    }
  },

  onHide() {
    this.saveInputText()
  },

  onUnload() {
    this.saveInputText()
  },

  methods: {
    restoreInputText(): void {
      this.inputText = getFieldDraft(this.conversationKey)
    },

    saveInputText(): void {
      saveFieldDraft(this.conversationKey, this.inputText)
    },

    async sendTextMessage(): Promise<void> {
      const content = this.inputText.trim()
      if (!content) return

      this.inputText = ''
      this.saveInputText()
      await this.send({ messageType: MESSAGE.text, content })
    },

    takeQuote(): ChatQuote | null {
      const quote = this.quoteMessage
      this.quoteMessage = null
      return quote
    },

    /** Lists messages at once and sends them one by one. Resolves with whether all have arrived. */
    async send(...outgoing: OutgoingMessage[]): Promise<boolean> {
      const messages = outgoing.map((fields) => newMessage(this.sessionId, this.takeQuote(), fields))
      this.returnToNewest()
      for (const message of messages) {
        this.messageList.push(message)
        addToOutbox(this.conversationKey, message)
      }
      this.scrollToBottom()

      let allSent = true
      for (const message of messages) allSent = (await this.deliverMessage(message)) && allSent
      return allSent
    },

    async retrySendMessage(message: ListedMessage): Promise<void> {
      if (message._status !== 'failed') return

      message._status = 'sending'
      addToOutbox(this.conversationKey, message) // another window may have removed it
      await this.deliverMessage(message)
    },

    async deliverMessage(message: ListedMessage): Promise<boolean> {
      const { content, messageType, quoteId, clientMsgId } = message
      // False once the message has arrived, or the user has deleted it.
      const isWanted = () => isInOutbox(this.conversationKey, message)
      try {
        if (isWanted() && (await uploadAttachment(message))) updateOutbox(this.conversationKey, message)
        const { _remoteUrl } = message
        const sent = await this.sendMsg(content, messageType, _remoteUrl, { quoteId, clientMsgId }, isWanted)
        if (!sent) return true

        markSent(message, sent)
        removeFromOutbox(this.conversationKey, message)
        this.messageList = inServerOrder(this._list())
        return true
      } catch (error) {
        // If only the reply was lost, the history contains the message.
        if (!this._isCertainFailure(error) && isWanted())
          await (this as unknown as SendingHost).syncMessages(this.sessionId ?? undefined)
        if (!isWanted()) return true

        logger.warn('[chat] 发送失败:', error)
        message._status = 'failed'
        if (isInFront(this)) dialogs.toast(this._failureText(error))
        return false
      }
    },

    /** Removes a message that was deleted on the server, or never sent. */
    forgetMessage(message: ListedMessage): void {
      this.messageList = this._list().filter(({ clientMsgId, messageId }) =>
        isOnServer(message) ? messageId !== message.messageId : clientMsgId !== message.clientMsgId,
      )
      removeFromOutbox(this.conversationKey, message)
    },

    /** Send queue for all types of messages. Resolves with null if the message isn't wanted any more. */
    sendMsg(
      content: string,
      type: ChatMessageType,
      imageUrl = '',
      extras: MessageExtras = {},
      isWanted: () => boolean = () => true,
    ): Promise<SentMessage | null> {
      const send = async (): Promise<SentMessage | null> => {
        if (!isWanted()) return null
        if (!this.sessionId) await (this as unknown as SendingHost).ensureSession?.()
        const options = { errorToast: false, timeout: SEND_TIMEOUT_MS }
        const post = () => chatApi.sendMessage(this.sessionId!, content, type, imageUrl, extras, options)
        return (await quietly(post)).data // no toast here: `deliverMessage` shows failures
      }
      const sent = this._lastSend.then(send, send)
      this._lastSend = sent
      return sent
    },

    /** The message has certainly not arrived, and the error has a text for the user. */
    _isCertainFailure: (error: unknown): error is ApiError | UploadError =>
      error instanceof ApiError || error instanceof UploadError,

    _failureText(error: unknown): string {
      if (this._isCertainFailure(error)) return error.message
      return this.sessionId ? '发送失败，点击红色感叹号重发' : '会话创建失败，请重试'
    },
  },
})

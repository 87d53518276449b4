import { defineComponent } from 'vue'
import { chatApi, type ChatMessageType, type MessageExtras, type SentMessage } from '@/api/chat'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import { getUserInfo } from '@/utils/login/session'
import { logger } from '@/utils/logger'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { delayedStepMixin } from '@/utils/page/delayedStepMixin'
import { endWith } from '@/utils/page/endWith'
import { goBackOr } from '@/utils/page/goBack'
import { isInFront } from '@/utils/page/isInFront'
import { ApiError, type RequestOptions } from '@/utils/request'
import { UploadError, uploadAttachment } from './attachments'
import { isInGroup } from './cardLookups'
import type { ConversationHost, ScrollWish } from './conversationHost'
import { historyMixin } from './historyMixin'
import {
  type ChatQuote,
  isOnServer,
  type ListedMessage,
  type MessageDraft,
  newMessage,
} from './listedMessage'
import { liveUpdatesMixin } from './liveUpdatesMixin'
import { inOrder, markSent } from './messageList'
import type { PressedMessage } from './messageActions'
import { forgetUnsent, isUnsent, keepUnsent, storeUnsent } from './unsentMessages'
import { stopVoicePlayback } from './voicePlayback'

const SEND_TIMEOUT_MS = 15_000
const WRONG_ADDRESS_MS = 1500
const FOUND_MARK_MS = 4000
const QUOTE_MARK_MS = 3000
const MAX_PAGES_SEARCHED = 10

/** The page of a conversation, as its components see it. */
export type ConversationPage = InstanceType<typeof conversationMixin> & ConversationHost

/** One conversation, private or of a group: it opens, keeps up to date, and sends. */
export const conversationMixin = defineComponent({
  mixins: [historyMixin, liveUpdatesMixin, delayedStepMixin],

  data() {
    return {
      /** The server has answered: an empty list is an empty conversation. */
      opened: false,
      /** Why the server lets the user neither read nor write here. */
      refusal: '',
      openedAt: Date.now(),
      inputText: '',
      /** The text field has the focus. */
      keyboardVisible: false,
      quoteMessage: null as ChatQuote | null,
      /** Its menu is open. */
      pressed: null as PressedMessage | null,
      scrollWish: { messageId: null } as ScrollWish,
      /** The message to begin with, once. */
      highlightMessageId: '',
      highlightedMessageId: '',
      /** Groups that invitations lead to: whether the user is in them. */
      groupJoinedMap: {} as Record<string, boolean>,
      _opening: null as Promise<void> | null,
      /** One after the other, or two quick messages could change places. */
      _lastSend: Promise.resolve() as Promise<unknown>,
    }
  },

  computed: {
    myAvatar(): string {
      return resolveMediaUrl(getUserInfo()?.avatar)
    },

    myName(): string {
      return getUserInfo()?.nickname ?? ''
    },
  },

  created() {
    endWith(this, events.on('bz:chat-cleared', this.onChatCleared))
  },

  onShow() {
    if (this.opened) this.lookForNews()
  },

  onHide() {
    this.pressed = null
    stopVoicePlayback()
  },

  onUnload() {
    this.markMessagesRead()
    stopVoicePlayback()
  },

  methods: {
    refuseAddress(): void {
      this.refusal = '参数错误'
      dialogs.toast(this.refusal)
      this.stepLater(this.goBack, WRONG_ADDRESS_MS)
    },

    /** Opens the conversation. Until that has worked once, a retry and every look for news come here again. */
    initData(options?: RequestOptions): Promise<void> {
      this._opening ??= this._open(options).finally(() => (this._opening = null))
      return this._opening
    },

    async _open(options?: RequestOptions): Promise<void> {
      if (!this.messageList.length) this.showUnsent()
      const isFound = await (this as unknown as ConversationHost).findConversation(options)
      const isUpToDate = isFound && (!this.sessionId || (await this.loadMessages(options)))
      this.opened ||= isUpToDate
      this.loadFailed = !this.opened
      if (this.opened) await this.tryScrollToHighlight()
    },

    /** What the reader asks for after a failure: the conversation, or the next older page. */
    async retryLoad(): Promise<void> {
      this.loadFailed = false
      if (this.opened) await this.loadMessages()
      else await this.initData()
    },

    /** News of a conversation that isn't known yet may be the first message of this one. */
    lookForNews(sessionId?: number): void {
      if (this.refusal) return
      if (!this.opened || !this.sessionId) void this.initData({ silent: true })
      else if (!sessionId || sessionId === this.sessionId) void this.checkNewMessages()
    },

    /** Who fetches messages has seen the conversation. */
    markMessagesRead(): void {
      if (!this.opened || !this.sessionId) return
      chatApi
        .getMessages(this.sessionId, null, 1, { silent: true })
        .catch((error) => logger.warn('[chat] 标记已读失败:', error))
    },

    async sendTextMessage(): Promise<void> {
      const content = this.inputText.trim()
      if (!content) return

      this.inputText = ''
      await this.send({ messageType: 0, content })
    },

    /** The user has emptied a conversation. What hasn't been sent yet stays. */
    onChatCleared({ sessionId }: { sessionId: number }): void {
      if (sessionId === this.sessionId) this.showUnsent()
    },

    takeQuote(): ChatQuote | null {
      const quote = this.quoteMessage
      this.quoteMessage = null
      return quote
    },

    /** Lists own messages at once, and sends one after the other. Resolves with whether all have arrived. */
    async send(...drafts: MessageDraft[]): Promise<boolean> {
      const messages = drafts.map((draft) => newMessage(this.sessionId, this.takeQuote(), draft))
      for (const message of messages) {
        this.messageList.push(message)
        keepUnsent(this.conversationKey, message)
      }
      this.scrollToBottom()

      let haveArrived = true
      for (const message of messages) haveArrived = (await this.deliverMessage(message)) && haveArrived
      return haveArrived
    },

    async retrySendMessage(message: ListedMessage): Promise<void> {
      if (message._status !== 'failed') return

      message._status = 'sending'
      await this.deliverMessage(message)
    },

    async deliverMessage(message: ListedMessage): Promise<boolean> {
      const { content, messageType, quoteId, clientMsgId } = message
      try {
        if (await uploadAttachment(message)) storeUnsent()
        const { _remoteUrl } = message
        markSent(message, await this.sendMsg(content, messageType, _remoteUrl, { quoteId, clientMsgId }))
        forgetUnsent(this.conversationKey, message)
        this.messageList = inOrder(this._list())
        return true
      } catch (error) {
        // Only the answer was lost: the message stands in the history that has come meanwhile.
        if (!isUnsent(this.conversationKey, message)) return true

        logger.warn('[chat] 发送失败:', error)
        message._status = 'failed'
        if (isInFront(this)) dialogs.toast(this._failureText(error))
        return false
      }
    },

    /** Takes a message out of the list that the server has deleted, or never had. */
    forgetMessage(message: ListedMessage): void {
      this.messageList = this._list().filter(({ clientMsgId, messageId }) =>
        isOnServer(message) ? messageId !== message.messageId : clientMsgId !== message.clientMsgId,
      )
      forgetUnsent(this.conversationKey, message)
    },

    /** The one way to the server, for every kind of message. */
    sendMsg(
      content: string,
      type: ChatMessageType,
      imageUrl = '',
      extras: MessageExtras = {},
    ): Promise<SentMessage> {
      const send = async (): Promise<SentMessage> => {
        if (!this.sessionId) await (this as unknown as ConversationHost).ensureSession?.()
        const options = { errorToast: false, timeout: SEND_TIMEOUT_MS }
        return (await chatApi.sendMessage(this.sessionId!, content, type, imageUrl, extras, options)).data
      }
      const sent = this._lastSend.then(send, send)
      this._lastSend = sent
      return sent
    },

    _failureText(error: unknown): string {
      if (error instanceof ApiError || error instanceof UploadError) return error.message
      return this.sessionId ? '发送失败，点击红色感叹号重发' : '会话创建失败，请重试'
    },

    scrollToBottom(): void {
      this.scrollWish = { messageId: null }
    },

    async tryScrollToHighlight(): Promise<void> {
      const id = this.highlightMessageId
      this.highlightMessageId = ''
      if (id) await this.jumpToMessage(id, FOUND_MARK_MS)
    },

    onQuoteBlockTap({ quoteId }: ListedMessage): void {
      if (quoteId) void this.jumpToMessage(String(quoteId), QUOTE_MARK_MS)
    },

    /** Goes to a message and marks it for a while. Older pages are loaded until it is there. */
    async jumpToMessage(messageId: string, markedMs: number): Promise<void> {
      const isListed = () => this._list().some((message) => String(message.messageId) === messageId)
      for (let pages = 0; !isListed() && this.hasMore && pages < MAX_PAGES_SEARCHED; pages++)
        if (!(await this.loadMessages())) break
      if (!isListed()) return dialogs.toast('原消息已删除或不在当前聊天记录里')

      this.scrollWish = { messageId }
      this.highlightedMessageId = messageId
      this.stepLater(() => {
        if (this.highlightedMessageId === messageId) this.highlightedMessageId = ''
      }, markedMs)
    },

    async loadGroupJoinState(groupId: string): Promise<void> {
      if (!/^\d+$/.test(groupId) || groupId in this.groupJoinedMap) return

      this.groupJoinedMap[groupId] = false
      this.groupJoinedMap[groupId] ||= await isInGroup(groupId)
    },

    goBack(): void {
      void goBackOr('/pages/messages/messages')
    },
  },
})

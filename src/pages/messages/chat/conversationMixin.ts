import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import { getUserInfo } from '@/utils/login/session'
import { logger } from '@/utils/logger'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { delayedStepMixin } from '@/utils/page/delayedStepMixin'
import { onUnmount } from '@/utils/page/onUnmount'
import { goBackOr } from '@/utils/page/goBack'
import { ApiError, type RequestOptions } from '@/utils/request'
import { isInGroup } from './kinds/cardLookups'
import type { ConversationHost } from './conversationPage'
import { historyMixin } from './history/historyMixin'
import { isOnServer, type ListedMessage } from './listedMessage'
import { liveUpdatesMixin } from './liveUpdatesMixin'
import type { PressedMessage } from './menu/messageActions'
import { stopVoicePlayback } from './kinds/voicePlayback'
import { serverNow } from '@/utils/serverTime'

const LEAVE_DELAY_MS = 1500
const SEARCH_HIGHLIGHT_MS = 4000
const QUOTE_HIGHLIGHT_MS = 3000
const MAX_PAGES_SEARCHED = 10

/** Opens a private or group conversation and keeps it up to date. */
export const conversationMixin = defineComponent({
  mixins: [historyMixin, liveUpdatesMixin, delayedStepMixin],

  data() {
    return {
      /** Loaded at least once: an empty list now means an empty conversation. */
      opened: false,
      openedAt: serverNow(),
      /** The text field has the focus. */
      keyboardVisible: false,
      /** The video in the full-screen viewer. */
      shownVideo: null as { src: string; from: number } | null,
      /** The message whose menu is open. */
      pressed: null as PressedMessage | null,
      /** The message to scroll to once after opening, such as a search result. */
      highlightMessageId: '',
      highlightedMessageId: '',
      /** Group id → whether the user is a member, for invitation cards. */
      groupJoinedMap: {} as Record<string, boolean>,
      _opening: null as Promise<void> | null,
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

  watch: {
    syncFailed(): void {
      if (this._isShown) this.startPolling()
    },
  },

  created() {
    onUnmount(this, events.on('bz:chat-cleared', this.onChatCleared))
    onUnmount(this, events.on('bz:message', this.removeDeletedMessages))
  },

  onShow() {
    if (this.opened) void this.syncMessages()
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
      this.leaveLater(this.goBack, LEAVE_DELAY_MS)
    },

    /** Stores the server's refusal, if there is one: then automatic retries stop. */
    noteRefusal(error: unknown): void {
      this.refusal = error instanceof ApiError ? error.message : ''
    },

    reloadForOfflineRetry(): Promise<void> {
      return this.initData()
    },

    /**
     * Opens the conversation. Retries and checks for new messages call this until it has succeeded once. The
     * page shows failures inline.
     */
    initData(options: RequestOptions = { errorToast: false }): Promise<void> {
      this._opening ??= this._open(options).finally(() => {
        this._opening = null
        if (!this._rtPending) return
        this._rtPending = false
        return this.syncMessages(this.sessionId ?? undefined)
      })
      return this._opening
    },

    async _open(options?: RequestOptions): Promise<void> {
      if (!this.messageList.length) this.showOnlyOutbox()
      if (this.highlightMessageId) this._isEndVisible = false
      const isFound = await (this as unknown as ConversationHost).findConversation(options)
      const isLoaded = isFound && (!this.sessionId || (await this.loadMessages(options)))
      this.opened ||= isLoaded
      this.loadFailed = !this.opened
      if (this.opened) await this.tryScrollToHighlight()
    },

    /** Retries what has failed: opening the conversation, or loading an older page. */
    async retryLoad(): Promise<void> {
      this.loadFailed = false
      if (this.opened) await this.loadMoreMessages()
      else await this.initData()
    },

    /**
     * Checks for new messages. Until the conversation's id is known, any message may belong to it. Messages that
     * arrive while it is opened may be missing from the reply, so another check follows.
     */
    async syncMessages(sessionId?: number): Promise<void> {
      if (this.refusal) return
      this._checksRecalls ||= !sessionId
      if (this.opened && this.sessionId) {
        if (!sessionId || sessionId === this.sessionId) await this.checkNewMessages()
        return
      }
      this._rtPending = Boolean(this._opening)
      await this.initData({ silent: true })
    },

    /** Unsent messages stay when the user clears the history. */
    onChatCleared({ sessionId }: { sessionId: number }): void {
      if (sessionId === this.sessionId) this.showOnlyOutbox()
    },

    /** The user has deleted messages, perhaps on another device. `gone`: the first and the last id. */
    removeDeletedMessages({ sessionId, gone }: { sessionId?: number; gone?: [number, number] }): void {
      if (!gone || sessionId !== this.sessionId) return

      const [first, last] = gone
      const isDeleted = (id: number): boolean => id >= first && id <= last
      this.messageList = this._list().filter(
        (message) => !isOnServer(message) || !isDeleted(Number(message.messageId)),
      )
    },

    async tryScrollToHighlight(): Promise<void> {
      const id = this.highlightMessageId
      if (!id) return

      await this.jumpToMessage(id, SEARCH_HIGHLIGHT_MS)
      this.highlightMessageId = ''
      if (this.scrollTarget.messageId !== id) this.noteEndVisible(true) // not found: the list stays at its end
    },

    /** Called when the message list has scrolled. Its end doesn't count as seen before the jump to a search result. */
    noteEndVisible(isVisible: boolean): void {
      this._isEndVisible = isVisible && !this.highlightMessageId
      this.markMessagesRead()
    },

    onQuoteBlockTap({ quoteId }: ListedMessage): void {
      if (quoteId) void this.jumpToMessage(String(quoteId), QUOTE_HIGHLIGHT_MS)
    },

    /**
     * Scrolls to a message and highlights it for a while. If it isn't listed, loads some older pages, and if that
     * isn't enough, the messages around it.
     */
    async jumpToMessage(messageId: string, highlightMs: number): Promise<void> {
      const isListed = () => this._list().some((message) => String(message.messageId) === messageId)
      for (let pages = 0; !isListed() && this.hasMore && pages < MAX_PAGES_SEARCHED; pages++)
        if (!(await this.loadMessages())) return // the error was shown
      try {
        if (!isListed() && this.hasMore) await this.showAround(Number(messageId))
      } catch (error) {
        return logger.warn('[chat] 加载消息失败:', error) // the error was shown
      }
      if (!isListed()) return dialogs.toast('原消息已删除或不在当前聊天记录里')

      this.scrollTarget = { messageId }
      this.highlightedMessageId = messageId
      setTimeout(() => {
        if (this.highlightedMessageId === messageId) this.highlightedMessageId = ''
      }, highlightMs)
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

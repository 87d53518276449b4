import { defineComponent, toRaw } from 'vue'
import { chatApi } from '@/api/chat'
import { PlatformError } from '@/platform/errors'
import { currentUserId } from '@/utils/login/session'
import { logger } from '@/utils/logger'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { ApiError, type RequestOptions } from '@/utils/request'
import { wantsToast } from '@/utils/request/reply'
import { serverNow } from '@/utils/serverTime'
import { isOnServer, type ListedMessage } from '../listedMessage'
import {
  overlapsList,
  newestId,
  oldestId,
  reachesBackTo,
  mergeNewest,
  prependOlder,
  withoutOlder,
} from './messageList'
import { removeFromOutbox, outboxOf } from '../sending/outbox'

const PAGE_SIZE = 20
/** The server's answer to whoever takes no part in a conversation, or not any more. */
const NOT_A_MEMBER = 460
/** Whoever has missed more than so many pages begins anew at the end. */
const MAX_CATCH_UP_PAGES = 10
/** So long after it was sent a message may be taken back, and some seconds more: clocks differ. */
const RECALL_CHECK_WINDOW_MS = 100_000
/** A request that has no answer by then may hang for good, while the next one gets through. */
const FIRST_TRY_TIMEOUT_MS = 5000
/** News wait for a look that is under way. */
const SYNC_TIMEOUT_MS = 10_000

/** Where the list shall go: to its end, or to the message with this id. Each new record is a new wish. */
export interface ScrollTarget {
  messageId: string | null
}

/** The messages of one conversation: older ones page by page, and those that come meanwhile. */
export const historyMixin = defineComponent({
  data() {
    return {
      sessionId: null as number | null,
      /** Names the conversation on this phone, also before the server has one. */
      conversationKey: '',
      /** Oldest first. */
      messageList: [] as ListedMessage[],
      hasMore: true,
      /** The reader has jumped far back: the list ends before the newest messages, and news wait there for him. */
      hasNewer: false,
      /** Why the server lets the user neither read nor write here. */
      refusal: '',
      loading: false,
      /** The last try to load a page has failed, and the reader may ask again. */
      loadFailed: false,
      scrollTarget: { messageId: null } as ScrollTarget,
      _pageLoad: null as Promise<boolean> | null,
      _isLoadingNewer: false,
      _runningChecks: null as Promise<void> | null,
      /** Something has asked for news since the last look began. */
      _rtPending: false,
      /** The last look for news has got no answer. */
      syncFailed: false,
      /** Older messages may have been taken back while nobody told this page. */
      _checksRecalls: false,
      /** When it last knew of all that were, in ms of the server. */
      _recallsCheckedAt: serverNow(),
      /** The page is on the screen. */
      _isSeen: false,
      /** The last message of others that has come, and the last one that the server knows to be seen. */
      _newestReceivedId: 0,
      _seenId: 0,
    }
  },

  onShow() {
    this._isSeen = true
    this.markMessagesRead()
  },

  onHide() {
    this._isSeen = false
  },

  methods: {
    /** Tells the server how far the conversation has been seen. What is still on its way here has not. */
    markMessagesRead(): void {
      const seenId = this._newestReceivedId
      if (!this._isSeen || !this.sessionId || seenId <= this._seenId) return

      this._seenId = seenId
      chatApi.getMessages(this.sessionId, null, 1, seenId, { silent: true }).catch((error) => {
        logger.warn('[chat] 标记已读失败:', error)
        this._seenId = 0
      })
    },

    showUnsent(): void {
      this.hasNewer = false
      this.messageList = [...outboxOf(this.conversationKey)]
    },

    scrollToBottom(): void {
      this.scrollTarget = { messageId: null }
    },

    /** The newest page, then the one before it, and so on. Resolves with whether it has come. */
    loadMessages(options?: RequestOptions): Promise<boolean> {
      this._pageLoad ??= this._loadPage(options).finally(() => {
        this._pageLoad = null
      })
      return this._pageLoad
    },

    /**
     * What is older than the listed ones: the first page comes when the conversation opens. A failure is told above
     * them.
     */
    async loadMoreMessages(): Promise<void> {
      if (this.hasMore && oldestId(this._list())) await this.loadMessages({ errorToast: false })
    },

    /** The history around a message that lies far back, in place of the list; unless that message is gone. */
    async showAround(messageId: number): Promise<void> {
      const [older, newer] = await Promise.all([this._fetch(messageId + 1), this._fetchAfter(messageId)])
      if (newestId(older) !== messageId) return

      this.hasMore = older.length >= PAGE_SIZE
      this._appendNewer(older, newer)
    },

    /** For a reader who comes down from far back: what follows the listed ones, until the newest are there. */
    async loadNewerMessages(): Promise<void> {
      if (!this.hasNewer || this._isLoadingNewer) return

      this._isLoadingNewer = true
      try {
        const last = newestId(this._list())
        const page = await this._fetchAfter(last)
        if (this.hasNewer && newestId(this._list()) === last) this._appendNewer(this._list(), page)
      } catch (error) {
        logger.warn('[chat] 加载消息失败:', error) // the user has been told
      } finally {
        this._isLoadingNewer = false
      }
    },

    _appendNewer(list: ListedMessage[], newer: ListedMessage[]): void {
      const messages = [...list, ...newer]
      this.hasNewer = newer.length >= PAGE_SIZE
      this._show(
        this.hasNewer ? messages : prependOlder([...outboxOf(this.conversationKey)], messages),
        newer,
      )
      if (!this.hasNewer) void this.checkNewMessages()
    },

    /** Before the user says something, which stands at the end. */
    leavePast(): void {
      if (!this.hasNewer) return

      this.showUnsent()
      void this.checkNewMessages()
    },

    async _loadPage(options?: RequestOptions): Promise<boolean> {
      if (!this.sessionId) return false

      this.loading = true
      try {
        const before = oldestId(this._list())
        const page = await this._fetch(before, options)
        const list = this._list()
        if (before && oldestId(list) !== before) return true // emptied or begun anew meanwhile: it would leave a gap

        this._show(prependOlder(list, page), page)
        this.hasMore = page.length >= PAGE_SIZE && (!before || this.messageList.length > list.length)
        this.loadFailed = false
        return true
      } catch (error) {
        logger.warn('[chat] 加载消息失败:', error)
        this.loadFailed = true
        return false
      } finally {
        this.loading = false
      }
    },

    /**
     * Fetches what has come since the last look, and what has been taken back. One look at a time; resolves after one
     * that has begun later than the call.
     */
    async checkNewMessages(): Promise<void> {
      if (!this.sessionId) return

      this._rtPending = true
      await (this._runningChecks ??= this._runChecks())
    },

    async _runChecks(): Promise<void> {
      while (this._rtPending) {
        this._rtPending = false
        await this._runCheck()
      }
      this._runningChecks = null
    },

    async _runCheck(): Promise<void> {
      const [now, checksRecalls] = [serverNow(), this._checksRecalls]
      this._checksRecalls = false
      try {
        const newest = await this._fetchMissed(
          checksRecalls ? this._recallsCheckedAt - RECALL_CHECK_WINDOW_MS : Infinity,
        )
        this.syncFailed = false
        if (this.hasNewer) return this._removeDeliveredFromOutbox(newest)

        const list = this._list()
        this._show(oldestId(list) === null ? prependOlder(list, newest) : mergeNewest(list, newest), newest)
        if (checksRecalls) this._recallsCheckedAt = now
      } catch (error) {
        this._checksRecalls ||= checksRecalls
        this.syncFailed = error instanceof PlatformError
        if (error instanceof ApiError && error.code === NOT_A_MEMBER) this.refusal = error.message
        logger.warn('[poll] 检查新消息失败:', error)
      }
    },

    /**
     * The newest messages, as far back as it takes to leave no gap behind the listed ones, and to have those again that
     * were sent after `since`.
     */
    async _fetchMissed(since: number): Promise<ListedMessage[]> {
      let missed: ListedMessage[] = []
      for (let pages = 1; pages <= MAX_CATCH_UP_PAGES; pages++) {
        const page = await this._fetch(oldestId(missed), { silent: true, timeout: SYNC_TIMEOUT_MS })
        if (this.hasNewer) return page
        const list = this._list()
        // Behind the news only listed messages matter. Others come when the reader gets there, and move nothing now.
        missed = [...(overlapsList(list, missed) ? withoutOlder(list, page) : page), ...missed]
        if (oldestId(list) === null) {
          this.hasMore = page.length >= PAGE_SIZE // until now there was nothing
          return missed
        }
        if (page.length < PAGE_SIZE || reachesBackTo(since, list, page)) return missed
      }
      if (overlapsList(this._list(), missed)) return missed

      this.messageList = this._list().filter((message) => !isOnServer(message))
      this.hasMore = true
      return missed
    },

    /** One page of the server's messages, oldest first. Where nobody is told of a failure, a lost one is asked for again. */
    async _fetch(before: number | null, options: RequestOptions = {}): Promise<ListedMessage[]> {
      const request = (timeout = options.timeout) =>
        chatApi.getMessages(this.sessionId!, before, PAGE_SIZE, this._seenId, { ...options, timeout })
      const retry = (error: unknown) => (error instanceof PlatformError ? request() : Promise.reject(error))
      const { data } = await (wantsToast(options) ? request() : request(FIRST_TRY_TIMEOUT_MS).catch(retry))
      return (data ?? []).map(toListed).reverse()
    },

    async _fetchAfter(messageId: number): Promise<ListedMessage[]> {
      const { data } = await chatApi.getMessagesAfter(this.sessionId!, messageId, PAGE_SIZE, this._seenId)
      return (data ?? []).map(toListed).reverse()
    },

    /** What has arrived after all, though its answer was lost. */
    _removeDeliveredFromOutbox(fetched: ListedMessage[]): void {
      for (const message of fetched) if (message.clientMsgId) removeFromOutbox(this.conversationKey, message)
    },

    _show(list: ListedMessage[], fetched: ListedMessage[]): void {
      this.messageList = list
      this._removeDeliveredFromOutbox(fetched)
      this._newestReceivedId = Math.max(
        this._newestReceivedId,
        ...fetched.filter(({ isMe }) => !isMe).map(({ messageId }) => Number(messageId)),
      )
      this.markMessagesRead()
    },

    /** Without what makes them reactive: reading thousands of messages through that takes longer than a frame. */
    _list(): ListedMessage[] {
      return toRaw(this.messageList)
    },
  },
})

/** In a group the sender may stand under other names. */
type ServerMessage = ListedMessage & { senderId?: number; senderName?: string; senderAvatar?: string }

function toListed(message: ServerMessage): ListedMessage {
  const userId = message.userId || message.senderId || ''
  return {
    ...message,
    userId,
    nickname: message.nickname || message.senderName || '',
    avatar: message.avatar || message.senderAvatar || '',
    isMe: message.isMe || (userId !== '' && String(userId) === currentUserId()),
    imageUrl: message.imageUrl && resolveMediaUrl(message.imageUrl),
  }
}

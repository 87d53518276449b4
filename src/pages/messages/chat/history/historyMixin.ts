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
/** Error code of a refusal: here, the user isn't a member (any more), or the group was dissolved. */
const REFUSED = 460
/** Catch-up limit: if more pages were missed, the list restarts with the newest messages. */
const MAX_CATCH_UP_PAGES = 10
/** Age up to which a message may still be recalled: the server allows 90 s, and clocks differ. */
const RECALL_CHECK_WINDOW_MS = 100_000
/** Timeout of the first try: some requests hang forever, while a new one gets through. */
const FIRST_TRY_TIMEOUT_MS = 5000
/** Timeout of the retry of a check. It is short, because further checks wait. */
const SYNC_TIMEOUT_MS = 10_000

/** The message to scroll to, or null for the end of the list. Each new object scrolls again. */
export interface ScrollTarget {
  messageId: string | null
}

/** Message history: cursor pagination, catch-up with gap detection, and read receipts. */
export const historyMixin = defineComponent({
  data() {
    return {
      sessionId: null as number | null,
      /** Identifies the conversation on this device, even before the server has created it. */
      conversationKey: '',
      /** Oldest first. */
      messageList: [] as ListedMessage[],
      hasMore: true,
      /** After a jump far back: the list ends before the newest messages, and new ones aren't added. */
      hasNewer: false,
      /** The server's reason why the user can't read or write here. */
      refusal: '',
      loading: false,
      /** Opening the chat or loading a page has failed, and the user can retry. */
      loadFailed: false,
      scrollTarget: { messageId: null } as ScrollTarget,
      _pageLoad: null as Promise<boolean> | null,
      _isLoadingNewer: false,
      _runningChecks: null as Promise<void> | null,
      /** A check for new messages is due. */
      _rtPending: false,
      /** The last check got no reply. */
      syncFailed: false,
      /** The next check also looks for recalled messages, since some recalls may not have been announced. */
      _checksRecalls: false,
      /** When a check last looked for recalled messages, in ms of the server's clock. */
      _recallsCheckedAt: serverNow(),
      _isShown: false,
      /** False while the user reads older messages: then the newest ones don't count as read. */
      _isEndVisible: true,
      /** The newest message of other users, and the newest one that was reported as read. */
      _newestReceivedId: 0,
      _seenId: 0,
    }
  },

  onShow() {
    this._isShown = true
    this.markMessagesRead()
  },

  onHide() {
    this._isShown = false
  },

  methods: {
    /** Read receipt up to the newest loaded message: later ones don't count as read. */
    markMessagesRead(): void {
      const seenId = this._newestReceivedId
      if (!this._isShown || !this._isEndVisible || !this.sessionId || seenId <= this._seenId) return

      this._seenId = seenId
      chatApi.getMessages(this.sessionId, null, 1, seenId, { silent: true }).catch((error) => {
        logger.warn('[chat] 标记已读失败:', error)
        this._seenId = 0
      })
    },

    showOnlyOutbox(): void {
      this.hasNewer = false
      this.messageList = [...outboxOf(this.conversationKey)]
    },

    scrollToBottom(): void {
      this.scrollTarget = { messageId: null }
    },

    /** Loads the newest page, or the next older one. Resolves with whether it has succeeded. */
    loadMessages(options?: RequestOptions): Promise<boolean> {
      this._pageLoad ??= this._loadPage(options).finally(() => {
        this._pageLoad = null
      })
      return this._pageLoad
    },

    /** Loads an older page on scroll, once the first page is there. Failures are shown inline. */
    async loadMoreMessages(): Promise<void> {
      if (this.hasMore && oldestId(this._list())) await this.loadMessages({ errorToast: false })
    },

    /** Replaces the list with the messages around an old one, unless that was deleted. */
    async showAround(messageId: number): Promise<void> {
      const [older, newer] = await Promise.all([this._fetch(messageId + 1), this._fetchAfter(messageId)])
      if (newestId(older) !== messageId) return

      this.hasMore = older.length >= PAGE_SIZE
      this._appendNewer(older, newer)
    },

    /** After a jump far back: loads the next newer page when the user scrolls down. */
    async loadNewerMessages(): Promise<void> {
      if (!this.hasNewer || this._isLoadingNewer) return

      this._isLoadingNewer = true
      try {
        const last = newestId(this._list())
        const page = await this._fetchAfter(last)
        if (this.hasNewer && newestId(this._list()) === last) this._appendNewer(this._list(), page)
      } catch (error) {
        logger.warn('[chat] 加载消息失败:', error) // the error was shown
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

    /** Returns from old messages to the newest ones, before the user's own message is added there. */
    returnToNewest(): void {
      if (!this.hasNewer) return

      this.showOnlyOutbox()
      void this.checkNewMessages()
    },

    async _loadPage(options?: RequestOptions): Promise<boolean> {
      if (!this.sessionId) return false

      this.loading = true
      try {
        const before = oldestId(this._list())
        const page = await this._fetch(before, options)
        const list = this._list()
        if (before && oldestId(list) !== before) return true // the list has changed: this would leave a gap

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
     * Fetches new messages and recalls. One check runs at a time; a call during a check queues another one,
     * and resolves after it.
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
        if (error instanceof ApiError && error.code === REFUSED) this.refusal = error.message
        logger.warn('[poll] 检查新消息失败:', error)
      }
    },

    /**
     * Fetches the newest pages until they overlap the list (gap detection) and reach back to `since` (ms), so
     * that recalled messages are updated.
     */
    async _fetchMissed(since: number): Promise<ListedMessage[]> {
      let missed: ListedMessage[] = []
      for (let pages = 1; pages <= MAX_CATCH_UP_PAGES; pages++) {
        const page = await this._fetch(oldestId(missed), { silent: true, timeout: SYNC_TIMEOUT_MS })
        if (this.hasNewer) return page
        const list = this._list()
        // Once the gap is closed, only listed messages matter. Adding older ones would move the list.
        missed = [...(overlapsList(list, missed) ? withoutOlder(list, page) : page), ...missed]
        if (oldestId(list) === null) {
          this.hasMore = page.length >= PAGE_SIZE // the list was empty
          return missed
        }
        if (page.length < PAGE_SIZE || reachesBackTo(since, list, page)) return missed
      }
      if (overlapsList(this._list(), missed)) return missed

      this.messageList = this._list().filter((message) => !isOnServer(message))
      this.hasMore = true
      return missed
    },

    /** Fetches a page, oldest message first. Retries a request without a reply, unless a toast reports it. */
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

    /** Messages in the history have arrived, even if the reply to sending them was lost. */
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

    /** The raw list: reading thousands of messages through Vue's proxies takes longer than a frame. */
    _list(): ListedMessage[] {
      return toRaw(this.messageList)
    },
  },
})

/** Group messages may name the sender in other fields. */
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

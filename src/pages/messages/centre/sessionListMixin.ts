import { defineComponent } from 'vue'
import { chatApi } from '@/api/chat'
import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import { logger } from '@/utils/logger'
import { offlineListMixin } from '@/utils/offline/offlineListMixin'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'
import { fetchSessions } from '../shared/fetchSessions'
import { type SessionRecord, toSessionRecord } from './sessionOrder'
import { serverNow } from '@/utils/serverTime'

const SHORT_TOAST = { duration: 1200 }

/** The paginated list of conversations, with actions to pin, mute and delete them. */
export const sessionListMixin = defineComponent({
  mixins: [submitGuardMixin, confirmDialogMixin, offlineListMixin],

  data() {
    return {
      sessionList: [] as SessionRecord[],
      /** When this device pinned a conversation, in ms. */
      topTimeMap: {} as Record<Id, number>,
      loading: false,
      /** Loading has failed, and there are no rows to show. */
      sessionsFailed: false,
      hasMoreSessions: false,
      /** How many pages to load. Each request starts with the first one. */
      sessionPages: 1,
      /** The last request for conversations has failed. */
      moreFailed: false,
      /** Guards against race conditions: the reply to an earlier request is dropped. */
      _latestSessionsRequest: 0,
    }
  },

  methods: {
    /** `silent` shows no loading indicator, and failures only as a retry row below the list. */
    async loadSessions(silent = false, skipCache = false): Promise<void> {
      const request = ++this._latestSessionsRequest
      if (!silent) this.loading = true
      try {
        // Reloads all pages: an old conversation may have been read on another device.
        const { sessions, hasMore } = await this.showCacheIfSlow(() =>
          fetchSessions(this.sessionPages, { silent }),
        )
        if (request !== this._latestSessionsRequest) return

        this.showSessions(sessions.map(toSessionRecord))
        this.hasMoreSessions = hasMore
        this.moreFailed = false
        if (!skipCache) this.saveOfflineCache(true)
      } catch (error) {
        logger.error('[消息] 加载会话失败:', error)
        if (request !== this._latestSessionsRequest) return
        this.moreFailed = true
        if (silent) return
        this.sessionsFailed = !this.sessionList.length
        await this.handleLoadError()
      } finally {
        if (request === this._latestSessionsRequest) this.loading = false
      }
    },

    async loadMoreSessions(): Promise<void> {
      if (!this.hasMoreSessions) return

      this.sessionPages++
      await this.loadSessions(true, true)
    },

    showSessions(sessions: SessionRecord[]): void {
      this.sessionList = sessions
      this.sessionsFailed = false
      const pinned = new Set(sessions.filter(({ isTop }) => isTop).map(({ sessionId }) => String(sessionId)))
      for (const id of Object.keys(this.topTimeMap)) if (!pinned.has(id)) delete this.topTimeMap[id]
    },

    async toggleSessionTop(session: SessionRecord): Promise<void> {
      const { sessionId, isTop } = session
      const change = () => chatApi.updateMemberSettings(sessionId, undefined, isTop ? 0 : 1)
      if (!(await this.writeSession(`session-top-${sessionId}`, change, '操作失败，请重试'))) return

      session.isTop = !isTop
      if (isTop) delete this.topTimeMap[sessionId]
      else this.topTimeMap[sessionId] = serverNow()
      dialogs.toast(isTop ? '已取消置顶' : '已置顶', SHORT_TOAST)
      void this.loadSessions(true)
    },

    async toggleSessionMute(session: SessionRecord): Promise<void> {
      const { sessionId, isMute } = session
      const change = () => chatApi.updateMemberSettings(sessionId, isMute ? 0 : 1)
      if (!(await this.writeSession(`session-mute-${sessionId}`, change, '操作失败，请重试'))) return

      session.isMute = !isMute
      dialogs.toast(isMute ? '已取消免打扰' : '已开启免打扰', SHORT_TOAST)
      void this.loadSessions(true)
    },

    confirmRemoveSession(session: SessionRecord): void {
      const { type, name } = session
      const content =
        type === 'group'
          ? `确定删除群聊「${name || '该群聊'}」吗？删除后不再显示在消息列表，群里有新消息时会重新出现。`
          : `确定删除与「${name || '该用户'}」的会话吗？删除后该会话不再显示在消息列表，聊天记录仍会保留。`
      this.openConfirm({ content, confirmText: '删除', confirmColor: '#FF3B30' }, () =>
        this.removeSession(session),
      )
    },

    /** `session` is as it was when the user was asked: a message that has arrived since brings it back. */
    async removeSession({ sessionId, lastMessageId }: SessionRecord): Promise<void> {
      const remove = () => chatApi.deleteSession(sessionId, lastMessageId)
      if (!(await this.writeSession(`session-delete-${sessionId}`, remove, '删除失败，请重试', '删除中...')))
        return

      this.sessionList = this.sessionList.filter((session) => session.sessionId !== sessionId)
      this.updateOfflineCache()
      dialogs.toast('已删除')
      void this.loadSessions(true)
    },

    /** Returns whether `write` succeeded. Reload the list then: a running load may bring back the old state. */
    async writeSession(
      key: string,
      write: () => Promise<unknown>,
      failToast: string,
      loading = '',
    ): Promise<boolean> {
      return (await this.guardedSubmit(() => write().then(() => true), { key, loading, failToast })) ?? false
    },
  },
})

import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { goBackOr } from '@/utils/page/goBack'
import { mayReplaceRows } from '@/utils/page/mayReplaceRows'
import { logger } from '@/utils/logger'
import { watchForLogout } from '@/utils/login/accountSwitch'
import { msSince } from '@/utils/msSince'
import { quietly } from '@/utils/request/inlineErrors'
import { NETWORK_SETTINGS_CONFIRM, networkState } from './networkState'
import { offlineCache, SLOW_LOAD_MS } from './offlineCache'
import { onReconnect, type ReloadingPage } from './onReconnect'

/** Optional members of the page. */
interface OfflineListHost extends ReloadingPage {
  /** From `pagedListMixin`: name of the field that holds the rows. */
  pagedListField?(): string
  page?: number
  hasMore?: boolean
  /** From `backExitRefreshMixin`. */
  _exitRefreshAt?: number
  syncListInteractionState?(list: object[]): unknown
  goBack?(): unknown
}

/** Time after leaving the app in which the list isn't cached: its refresh may be incomplete. */
const EXIT_REFRESH_MS = 8000

/**
 * Offline support for a list page: if the network fails, shows the cached first screen or an error state, and reloads
 * on reconnect. The cache is only for a page that opens: later, its user knows more, such as what they have deleted.
 * The page overrides `offlineCacheKey`, and other methods if its data differ.
 */
export const offlineListMixin = defineComponent({
  data() {
    return {
      offline: networkState.isOffline(),
      /** Shows a `DetailState` of `offlineStateType` instead of the list. */
      offlineBlocked: false,
      offlineStateType: 'network' as 'network' | 'error',
      /** The list comes from the cache, or has lost its rows by a failed load: it is reloaded when the network is back. */
      offlineRendering: false,
      /** When the cached list was saved; 0 for a list from the server. */
      offlineUpdatedAt: 0,
      /** The server has replied, so the page isn't opening any more. */
      hasServerData: false,
      _networkWatches: [] as (() => void)[],
      _hasUserLeft: watchForLogout(),
    }
  },

  onLoad() {
    this._watchNetwork()
  },

  mounted() {
    this._watchNetwork()
  },

  onShow() {
    networkState.setOfflineToastSuppressed(!this.offlineCacheKey())
  },

  onHide() {
    networkState.setOfflineToastSuppressed(false)
  },

  onUnload() {
    networkState.setOfflineToastSuppressed(false)
    this._unwatchNetwork()
  },

  unmounted() {
    this._unwatchNetwork()
  },

  methods: {
    /** The list's key in the cache; empty disables caching. */
    offlineCacheKey(): string {
      return ''
    },

    /** False while a filter is active: the cache belongs to the list with which the page opens. */
    isCachedList(): boolean {
      return true
    },

    offlineCacheData(): unknown {
      const { page, hasMore } = this as OfflineListHost
      return { list: this._offlineRows(), page, hasMore }
    },

    /** Shows a cached payload. Returns false if it is unusable. */
    offlineCacheRestore(payload: any): boolean {
      if (!Array.isArray(payload?.list) || !payload.list.length) return false

      const host = this as OfflineListHost
      ;(this as Record<string, any>)[this._offlineField()] = payload.list
      host.page = payload.page ?? 1
      host.hasMore = payload.hasMore !== false
      void host.syncListInteractionState?.(this._offlineRows())
      return true
    },

    /** Call it after each load. Only the first page is cached, unless `force` is set after a refresh. */
    saveOfflineCache(force = false): void {
      const { page = 1 } = this as OfflineListHost
      this.hasServerData = true
      this.offlineUpdatedAt = 0
      if (force) this.offlineRendering = false // or the page would reload when it is shown again
      if (force || page <= 1) this.updateOfflineCache()
    },

    /** Call it after a deletion: the row must not return when the page opens without a network. */
    updateOfflineCache(): void {
      const key = this.offlineCacheKey()
      const { _exitRefreshAt = 0 } = this as OfflineListHost
      if (!key || !this.isCachedList() || this._hasUserLeft()) return
      if (msSince(_exitRefreshAt) < EXIT_REFRESH_MS) {
        logger.log('[offline] 退出前刷新，跳过缓存写入:', key)
        return
      }

      const payload = this.offlineCacheData()
      if (payload && !offlineCache.save(key, payload))
        logger.log('[offline] 缓存写入被跳过（体积超限或存储不可用）:', key)
    },

    /** Call it after a failed load. Returns false for an error reply, which the page has to show itself. */
    async handleLoadError(): Promise<boolean> {
      if (await this.checkOfflineBlock()) return true
      if (!networkState.hasRecentRequestFail()) return false

      this.applyOfflineFallback('error')
      return true
    },

    /** Call it before a load. Returns true if the device is offline, which the page then shows. */
    async checkOfflineBlock(): Promise<boolean> {
      const isOffline = await networkState.confirmOffline()
      if (isOffline) this.applyOfflineFallback('network')
      return isOffline
    },

    applyOfflineFallback(type: 'network' | 'error' = 'network'): void {
      if (this.hasServerData || this.hasListData()) {
        // Reloads at the next reconnect: rows from the cache, or those that are missing.
        this.offlineRendering = this.offlineUpdatedAt > 0 || !this.hasListData()
        return
      }

      this.offlineBlocked = !this.showOfflineCache()
      if (!this.offlineBlocked) return
      this.offlineStateType = type
      logger.log('[offline] 无缓存 → 整页提示 type =', type)
    },

    /** Runs a load of the page. If there is no reply for a while, the cached first screen appears meanwhile. */
    async showCacheIfSlow<Reply>(load: () => Promise<Reply>): Promise<Reply> {
      const timer = setTimeout(this.showOfflineCache, SLOW_LOAD_MS)
      try {
        return await load()
      } finally {
        clearTimeout(timer)
      }
    },

    /** Shows the cached first screen. Returns false if there is none, or the page isn't opening any more. */
    showOfflineCache(): boolean {
      if (this.hasServerData || this.hasListData() || !this.isCachedList()) return false

      const key = this.offlineCacheKey()
      const record = offlineCache.read(key)
      this.offlineRendering = record !== null && this.offlineCacheRestore(record.payload)
      if (!this.offlineRendering) return false

      this.offlineUpdatedAt = record!.ts
      logger.log('[offline] 已用本地缓存渲染首屏:', key, 'ts =', record!.ts)
      return true
    },

    /** Pages with more than one list override it. */
    hasListData(): boolean {
      return (this._offlineRows()?.length ?? 0) > 0
    },

    onOfflineStatePrimary(): unknown {
      return this.offlineStateType === 'network' ? this.onOpenNetworkSettings() : this.onOfflineRetry()
    },

    onOfflineStateSecondary(): unknown {
      if (this.offlineStateType === 'network') return this.onOfflineRetry()

      const { goBack } = this as OfflineListHost
      return goBack ? goBack() : goBackOr()
    },

    /** Only explains the way to the system's settings, because a web page can't open them. */
    onOpenNetworkSettings(): void {
      void dialogs.modal(NETWORK_SETTINGS_CONFIRM)
    },

    onOfflineRetry(): unknown {
      this.offlineBlocked = false
      this.offlineRendering = false
      this.offlineStateType = 'network'
      this.resetOfflinePaging()
      const page = this as OfflineListHost
      if (page.reloadForOfflineRetry) return page.reloadForOfflineRetry()

      logger.warn('[offline] 页面未提供可用的重试方法，请覆写 reloadForOfflineRetry()')
      return null
    },

    resetOfflinePaging(): void {
      const host = this as OfflineListHost
      if (host.page !== undefined) host.page = 0
      if (host.hasMore !== undefined) host.hasMore = true
    },

    _offlineField(): string {
      return (this as OfflineListHost).pagedListField?.() ?? 'postList'
    },

    _offlineRows(): object[] {
      return (this as Record<string, any>)[this._offlineField()]
    },

    _watchNetwork(): void {
      if (this._networkWatches.length) return

      networkState.initNet()
      this._networkWatches = [
        networkState.subscribe((offline) => (this.offline = offline)),
        // Deferred, because the reply that caused the reconnect may itself bring the missing content.
        onReconnect(this, () => void setTimeout(() => quietly(this._reloadAfterOffline))),
      ]
    },

    /** A cached list that is scrolled down stays, until the page is shown again at its top. */
    _reloadAfterOffline(): void {
      if (this.offlineBlocked) logger.log('[offline] 网络恢复，自动重试首屏')
      else if (this.offlineRendering && mayReplaceRows(this))
        logger.log('[offline] 网络恢复，静默刷新缓存内容')
      else return

      void this.onOfflineRetry()
    },

    _unwatchNetwork(): void {
      this._networkWatches.forEach((stop) => stop())
    },
  },
})

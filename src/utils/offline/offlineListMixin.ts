import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { goBackOr } from '@/utils/page/goBack'
import { isAtTop } from '@/utils/page/isAtTop'
import { logger } from '@/utils/logger'
import { watchForLogout } from '@/utils/login/accountSwitch'
import { quietly } from '@/utils/request/inlineErrors'
import { NETWORK_SETTINGS_CONFIRM, networkState } from './networkState'
import { offlineCache } from './offlineCache'
import { onReconnect, type ReloadingPage } from './onReconnect'

/** What the mixin reads of the page, where the page has it. */
interface OfflineListHost extends ReloadingPage {
  postList?: object[]
  page?: number
  hasMore?: boolean
  /** From `backExitRefreshMixin`. */
  _exitRefreshAt?: number
  syncListInteractionState?(list: object[]): unknown
  goBack?(): unknown
}

const EXIT_REFRESH_MS = 8000

/**
 * Shows the last first screen of a list when the network fails, or says why there is none, and loads again
 * when it is back. The page overrides `offlineCacheKey`, and the other three where its data differ.
 */
export const offlineListMixin = defineComponent({
  data() {
    return {
      offline: networkState.isOffline(),
      /** A `DetailState` of `offlineStateType` stands in place of the list. */
      offlineBlocked: false,
      offlineStateType: 'network' as 'network' | 'error',
      /** The list comes from the cache. */
      offlineRendering: false,
      /** When that was saved; 0 for a list that was loaded. */
      offlineUpdatedAt: 0,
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
    /** Names the list in the cache; empty: it is not kept. */
    offlineCacheKey(): string {
      return ''
    },

    offlineCacheData(): unknown {
      const { postList, page, hasMore } = this as OfflineListHost
      return { list: postList, page, hasMore }
    },

    /** Puts a kept payload into the page; false when it is of no use. */
    offlineCacheRestore(payload: any): boolean {
      if (!Array.isArray(payload?.list) || !payload.list.length) return false

      const host = this as OfflineListHost
      host.postList = payload.list
      host.page = payload.page ?? 1
      host.hasMore = payload.hasMore !== false
      void host.syncListInteractionState?.(host.postList!)
      return true
    },

    /** Call it after each load: only the first screen is kept. `force` is for a refresh. */
    saveOfflineCache(force = false): void {
      const key = this.offlineCacheKey()
      const { page = 1, _exitRefreshAt = 0 } = this as OfflineListHost
      this.offlineUpdatedAt = 0
      if (force) this.offlineRendering = false // or the page would load once more when it is shown again
      if (!key || (!force && page > 1) || this._hasUserLeft()) return
      if (Date.now() - _exitRefreshAt < EXIT_REFRESH_MS) {
        logger.log('[offline] 退出前刷新，跳过缓存写入:', key)
        return
      }

      const payload = this.offlineCacheData()
      if (payload && !offlineCache.save(key, payload))
        logger.log('[offline] 缓存写入被跳过（体积超限或存储不可用）:', key)
    },

    /** After a failed load: true when the user has been shown why, so that the page adds no toast. */
    async handleLoadError(): Promise<boolean> {
      if (await this.checkOfflineBlock()) return true
      if (!networkState.hasRecentRequestFail()) return false

      this.applyOfflineFallback('error')
      return true
    },

    /** Before a load: true when the device is offline and the page shows what it has. */
    async checkOfflineBlock(): Promise<boolean> {
      const isOffline = await networkState.confirmOffline()
      if (isOffline) this.applyOfflineFallback('network')
      return isOffline
    },

    applyOfflineFallback(type: 'network' | 'error' = 'network'): void {
      if (this.hasListData()) {
        this.offlineRendering = this.offlineUpdatedAt > 0 // a retry that failed: the next one is still due
        return
      }

      const key = this.offlineCacheKey()
      const record = offlineCache.read(key)
      this.offlineRendering = record !== null && this.offlineCacheRestore(record.payload)
      this.offlineBlocked = !this.offlineRendering
      if (this.offlineRendering) {
        this.offlineUpdatedAt = record!.ts
        logger.log('[offline] 已用本地缓存渲染首屏:', key, 'ts =', record!.ts)
      } else {
        this.offlineStateType = type
        logger.log('[offline] 无缓存 → 整页提示 type =', type)
      }
    },

    /** Whether there is something to see. A page with more than its one list says so itself. */
    hasListData(): boolean {
      const page = this as Record<string, any>
      return page[page.pagedListField?.() ?? 'postList']?.length > 0
    },

    onOfflineStatePrimary(): unknown {
      return this.offlineStateType === 'network' ? this.onOpenNetworkSettings() : this.onOfflineRetry()
    },

    onOfflineStateSecondary(): unknown {
      if (this.offlineStateType === 'network') return this.onOfflineRetry()

      const { goBack } = this as OfflineListHost
      return goBack ? goBack() : goBackOr()
    },

    /** Only explains: the settings themselves are out of reach. */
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

    _watchNetwork(): void {
      if (this._networkWatches.length) return

      networkState.initNet()
      this._networkWatches = [
        networkState.subscribe((offline) => (this.offline = offline)),
        // The reply that has told of it may bring all that is missing.
        onReconnect(this, () => void setTimeout(() => quietly(this._reloadAfterOffline))),
      ]
    },

    /** Who reads further down keeps what he reads: it is renewed when the page next comes to the front. */
    _reloadAfterOffline(): void {
      if (this.offlineBlocked) logger.log('[offline] 网络恢复，自动重试首屏')
      else if (this.offlineRendering && isAtTop(this)) logger.log('[offline] 网络恢复，静默刷新缓存内容')
      else return

      void this.onOfflineRetry()
    },

    _unwatchNetwork(): void {
      this._networkWatches.forEach((stop) => stop())
    },
  },
})

import { defineComponent, toRaw } from 'vue'
import { logger } from '@/utils/logger'
import { lordIdOf } from '@/utils/marks/nolike'
import { mayReplaceRows } from '@/utils/page/mayReplaceRows'
import { withInlineErrors } from '@/utils/request'
import { mergePages } from './mergePages'
import type FeedColumns from '@/components/feed/FeedColumns.vue'
import type VirtualList from './VirtualList.vue'
import { showFailure } from '@/utils/request/showFailure'

export interface ListPage<Row = any> {
  rows: Row[]
  hasMore: boolean
  /** Next page to request, if it is not simply the next number. */
  nextPage?: number
  /**
   * Stale-while-revalidate: `rows` come from the phone's cache, and this promise brings the server's page that
   * replaces them. If it fails, the cached rows stay, with a retry row below them.
   */
  freshPage?: Promise<ListPage<Row> | null>
}

/** Methods that the mixin calls on its page or component. */
export interface PagedListHost {
  /** Requests one page. Null stands for a reply without content: the rows stay, with a way to retry. */
  loadListPage(page: number, isRefresh: boolean): Promise<ListPage | null>
  /** Receives each reply after its rows are in the list, for its other data. */
  onListPage?(reply: ListPage): void
  syncListInteractionState?(rows: any[]): Promise<void>
  saveOfflineCache?(isRefresh: boolean): void
  /** Resolves to true if the offline display takes over. */
  handleLoadError?(): Promise<boolean>
}

/** Changes rows, which it finds by their ids. It must be idempotent, because it may run on the same rows again. */
type ListChange = (rows: any[]) => void

const MIN_INDICATOR_MS = 320

/** Props and listeners of `ListStates`. */
export interface ListStatesProps {
  count: number
  loading: boolean
  refreshing: boolean
  failed: boolean
  hasMore: boolean
  onRetry(): void
  onMore(): void
}

/**
 * Infinite scroll for one list: pagination, pull-to-refresh, revalidation, retries. `loadData` starts it, and
 * the template shows the rows in `<ListStates v-bind="listStates">`. Several lists on a page are components of
 * their own.
 */
export const pagedListMixin = defineComponent({
  data() {
    return {
      /** Next page to request. Lists that count from 1 set it in their own `data`. */
      page: 0,
      hasMore: true,
      loading: false,
      /** Shows the pull-to-refresh indicator. */
      refreshing: false,
      listFailed: false,
      _firstListPage: undefined as number | undefined,
      _listPageSize: 0,
      /** Guards against race conditions: the reply to an older request is dropped. */
      _latestListRequest: 0,
      /**
       * Request number of the latest pull-to-refresh. If the user has scrolled down when the reply arrives, it
       * is dropped and the rows stay.
       */
      _pullRequest: 0,
      /** True if a retry repeats a refresh; otherwise it loads the next page. */
      _wasRefresh: false,
      /** A revalidation was delayed or interrupted by a load, and runs after it. */
      _isRevalidationDue: false,
      /** Changes since the latest request was sent. Its reply may be older, so they are applied to it as well. */
      _listChanges: [] as ListChange[],
    }
  },

  computed: {
    listStates(): ListStatesProps {
      return {
        count: this._shownRows().length,
        loading: this.loading,
        refreshing: this.refreshing,
        failed: this.listFailed,
        hasMore: this.hasMore,
        onRetry: () => void this.retryList(),
        onMore: () => void this.continueList(),
      }
    },
  },

  beforeUnmount() {
    this._latestListRequest += 1
  },

  methods: {
    /** Name of the field that holds the rows. */
    pagedListField(): string {
      return 'postList'
    },

    listRowId(row: unknown): string {
      return lordIdOf(row)
    },

    /** The toast reports a failed refresh, which keeps the rows. Other failures show in the list. */
    listFailureTexts(): { log: string; toast: string } {
      return { log: '[list] 加载数据失败', toast: '加载失败' }
    },

    /**
     * Loads the next page. A refresh loads the first one instead, which replaces all rows, and overrides a
     * running load.
     */
    async loadData(isRefresh = false): Promise<void> {
      if (!isRefresh && (this.loading || !this.hasMore)) return

      const request = this._beginListRequest()
      const isCurrent = (): boolean => request === this._latestListRequest
      const firstPage = (this._firstListPage ??= this.page)
      const page = isRefresh ? firstPage : this.page
      this._wasRefresh = isRefresh
      if (isRefresh) this._isRevalidationDue = false
      this.loading = true
      this.listFailed = false
      let showsCachedRows = false
      try {
        const load = () => this._listHost().loadListPage(page, isRefresh)
        let reply = await (this._showsErrorInline(isRefresh) ? withInlineErrors(load) : load())
        let replaces = isRefresh
        while (reply?.freshPage && isCurrent()) {
          this._showListPage(reply, page, replaces)
          replaces = showsCachedRows = this._wasRefresh = true // a retry starts from the first page
          reply = await reply.freshPage
        }
        if (!isCurrent() || (request === this._pullRequest && !mayReplaceRows(this))) return
        if (reply) this._showListPage(reply, page, replaces)
        else this.listFailed = true
      } catch (error) {
        if (isCurrent()) await this._onListFailed(error, isRefresh && !showsCachedRows)
      } finally {
        if (isCurrent()) {
          this.loading = false
          if (this._isRevalidationDue) void this.revalidateList()
        }
      }
    },

    reloadForOfflineRetry(): unknown {
      return this.loadData(true)
    },

    /** At the end of the list: loads the next page, or retries a failed load. */
    continueList(): Promise<void> {
      return this.listFailed ? this.retryList() : this.loadData()
    },

    /** Repeats the failed load. `_onListFailed` reports another failure, so the HTTP client shows no toast. */
    retryList(): Promise<void> {
      return withInlineErrors(() => this.loadData(this._wasRefresh || !this._listRows().length))
    },

    /** Applies a change that the server has accepted, also to rows that are being reloaded. */
    changeListRows(change: ListChange): void {
      this._listChanges.push(change)
      change(this._shownRows())
    },

    /**
     * Removes rows that the server's list no longer contains. The rows behind them have moved up there, so the
     * first incomplete page is loaded again.
     */
    removeListRows(...ids: string[]): void {
      const isRefreshing = this.loading && this._wasRefresh
      const isPulled = isRefreshing && this._pullRequest === this._latestListRequest
      this._dropListRequest()
      this._setRemainingRows(this._listRows().filter((row) => !ids.includes(this.listRowId(row))))
      if (isRefreshing || this.hasMore) void this.loadData(isRefreshing)
      else if (this._isRevalidationDue) void this.revalidateList()
      if (isPulled) this._pullRequest = this._latestListRequest
    },

    _setRemainingRows(rows: unknown[]): void {
      this._setListRows(rows)
      const first = this._firstListPage ?? this.page
      const fullPages = Math.floor(rows.length / (this._listPageSize || 1))
      this.page = Math.max(first, Math.min(this.page - 1, first + fullPages))
    },

    /**
     * Revalidates the list, such as when the user returns to the page, and keeps the scroll position. A running
     * load goes first, and a failure changes nothing.
     */
    async revalidateList(): Promise<void> {
      const isEmpty = !this._listRows().length
      if (isEmpty && this.loading) return
      if (isEmpty && (this.listFailed || this._firstListPage === undefined)) return this.loadData(true)

      this._isRevalidationDue = true
      if (this.loading) return

      const request = this._beginListRequest()
      const visibleRange = isEmpty ? undefined : this._virtualList()?.visibleRange?.()
      try {
        await (visibleRange
          ? this._revalidateVisible(request, ...visibleRange)
          : this._revalidateAll(request))
      } catch (error) {
        logger.warn('[list] 刷新列表失败', error)
      }
      if (request === this._latestListRequest) this._isRevalidationDue = false
    },

    /** For `refreshWhenStale`: doesn't start a list that still waits, such as for the user's location. */
    async revalidateLoadedList(): Promise<void> {
      if (this._firstListPage !== undefined) await this.revalidateList()
    },

    /** The virtual list, if the template marks it with `ref="rows"`. */
    _virtualList(): Partial<InstanceType<typeof VirtualList>> | undefined {
      const rows = this.$refs.rows as InstanceType<typeof FeedColumns | typeof VirtualList> | undefined
      return rows && 'virtualList' in rows ? rows.virtualList() : rows
    },

    /** Reloads the visible pages and the first one, to which a row that was just used may have moved. */
    async _revalidateVisible(request: number, top: number, end: number): Promise<void> {
      const size = this._listPageSize
      const first = this._firstListPage ?? this.page
      const offsets = [0]
      for (let offset = Math.max(1, Math.floor(top / size)); offset <= Math.floor(end / size); offset++)
        offsets.push(offset)
      const replies = await Promise.all(offsets.map((offset) => this._reloadPage(first + offset)))
      if (request !== this._latestListRequest) return

      this._listPageSize = Math.max(size, replies[0]?.rows.length ?? 0) // was too low if the first page was incomplete
      const pages = replies.flatMap((reply, i) => (reply ? { ...reply, from: offsets[i] * size } : []))
      const shown = this._listRows()
      const rows = mergePages(shown, pages, this.listRowId, top === 0)
      const last = offsets.indexOf(this.page - 1 - first)
      if (replies[last]) this.hasMore = replies[last].hasMore
      const restoreScroll = top ? this._virtualList()?.captureScrollAnchor?.() : undefined
      if (rows.length < shown.length) this._setRemainingRows(rows)
      else this._setListRows(rows)
      await restoreScroll?.()
    },

    async _revalidateAll(request: number): Promise<void> {
      const rows: unknown[] = []
      let reply: ListPage | null
      let page = this._firstListPage ?? this.page
      do {
        reply = await this._reloadPage(page)
        if (request !== this._latestListRequest || !reply) return

        rows.push(...this._newRows(reply.rows, rows))
        page = reply.nextPage ?? page + 1
      } while (reply.hasMore && reply.rows.length && page < this.page)
      this._showListPage({ ...reply, rows, nextPage: page }, page, true)
    },

    async _reloadPage(page: number): Promise<ListPage | null> {
      const isFirst = page === this._firstListPage
      let reply = await withInlineErrors(() => this._listHost().loadListPage(page, isFirst))
      while (reply?.freshPage) reply = await reply.freshPage
      return reply
    },

    /** Empties the list without a request. */
    clearList(): void {
      this._dropListRequest()
      this._setListRows([])
      this.hasMore = false
    },

    _beginListRequest(): number {
      this._listChanges = []
      return ++this._latestListRequest
    },

    /** Ignores the reply to the running request. */
    _dropListRequest(): void {
      this._latestListRequest += 1
      this.loading = false
    },

    async onPullRefresh(): Promise<void> {
      if (!this.refreshing && !this.loading) await this.refreshList()
    },

    /** A refresh with an indicator, which stays long enough not to flicker. */
    async refreshList(): Promise<void> {
      this.refreshing = true
      const minDuration = new Promise((resolve) => setTimeout(resolve, MIN_INDICATOR_MS))
      const load = this.loadData(true)
      this._pullRequest = mayReplaceRows(this) ? this._latestListRequest : 0
      await Promise.all([load, minDuration])
      this.refreshing = false
    },

    _showListPage(reply: ListPage, page: number, isRefresh: boolean): void {
      const { rows, hasMore, nextPage } = reply
      const shown = isRefresh ? [] : this._listRows()
      const host = this._listHost()
      this._listPageSize ||= rows.length
      this._setListRows([...shown, ...this._newRows(rows, shown)])
      this.page = nextPage ?? page + 1
      this.hasMore = hasMore && rows.length > 0 // an empty page with `hasMore` would cause endless requests

      host.onListPage?.(reply)
      void host.syncListInteractionState?.(this._listRows())
      host.saveOfflineCache?.(isRefresh)
    },

    /** Removes duplicates: new posts move others to the next page, which then contains them again. */
    _newRows(rows: unknown[], shown: unknown[]): unknown[] {
      const known = new Set(shown.map(this.listRowId))
      return rows.filter((row) => {
        const id = this.listRowId(row)
        const isNew = !id || !known.has(id)
        known.add(id)
        return isNew
      })
    },

    async _onListFailed(error: unknown, isRefresh: boolean): Promise<void> {
      const { log, toast } = this.listFailureTexts()
      logger.error(log, error)
      this.listFailed = this._showsErrorInline(isRefresh)
      if (await this._listHost().handleLoadError?.()) return
      if (!this.listFailed) showFailure(error, toast)
    },

    /** Whether a retry row reports the failure. A failed refresh keeps the rows and shows a toast instead. */
    _showsErrorInline(isRefresh: boolean): boolean {
      return !isRefresh || !this._listRows().length
    },

    _listHost(): PagedListHost {
      return this as unknown as PagedListHost
    },

    /** The rows without Vue's reactive proxy: reading a thousand rows through it takes longer than a frame. */
    _listRows(): unknown[] {
      return toRaw(this._shownRows())
    },

    _shownRows(): unknown[] {
      return (this as unknown as Record<string, unknown[]>)[this.pagedListField()]
    },

    _setListRows(rows: unknown[]): void {
      for (const change of this._listChanges) change(rows)
      ;(this as unknown as Record<string, unknown[]>)[this.pagedListField()] = rows
    },
  },
})

import { defineComponent, toRaw } from 'vue'
import { logger } from '@/utils/logger'
import { lordIdOf } from '@/utils/marks/nolike'
import { isAtTop } from '@/utils/page/isAtTop'
import { withInlineErrors } from '@/utils/request'
import { mergePages } from './mergePages'
import type FeedColumns from '@/components/feed/FeedColumns.vue'
import type VirtualList from './VirtualList.vue'
import { showFailure } from '@/utils/request/showFailure'

/** One page of a list as its endpoint gave it. */
export interface ListPage<Row = any> {
  rows: Row[]
  hasMore: boolean
  /** What to ask for next, where that is not simply the next number. */
  nextPage?: number
  /**
   * What the server answers in place of these rows, which the phone knew. Until then the list goes on; if it fails, they
   * stay, and below them is offered to try again.
   */
  freshPage?: Promise<ListPage<Row> | null>
}

/** What a page or component brings along to take `pagedListMixin`. The optional methods come with other mixins. */
export interface PagedListHost {
  /** Asks for one page. Null for a reply without content: the list stays and offers to try again. */
  loadListPage(page: number, isRefresh: boolean): Promise<ListPage | null>
  /** Takes what else came with a page, once its rows are shown. */
  onListPage?(reply: ListPage): void
  syncListInteractionState?(rows: any[]): Promise<void>
  saveOfflineCache?(isRefresh: boolean): void
  /** True when the offline display takes over. */
  handleLoadError?(): Promise<boolean>
}

/** Finds the rows that it changes by their ids, and leaves them alone where they have changed already. */
type ListChange = (rows: any[]) => void

const MIN_REFRESH_MS = 320

/** The list as `ListStates` takes it. */
export interface ListStatesOfPages {
  count: number
  loading: boolean
  refreshing: boolean
  failed: boolean
  hasMore: boolean
  onRetry(): void
  onMore(): void
}

/**
 * One list that grows page by page, for a page or a component. `loadData` begins it; the template shows its
 * rows in `<ListStates v-bind="listStates">`. Where a page has several lists, each is a component of its own.
 */
export const pagedListMixin = defineComponent({
  data() {
    return {
      /** What to ask for next. A list that counts from 1 says so in its own `data`. */
      page: 0,
      hasMore: true,
      loading: false,
      /** The user has pulled the list down and is shown that it loads. */
      refreshing: false,
      listFailed: false,
      _firstListPage: undefined as number | undefined,
      _listPageSize: 0,
      /** Each request has a number; the reply of an older one is dropped. */
      _latestListRequest: 0,
      /** Of the refresh that the reader has pulled for: if he reads on meanwhile, he keeps his rows. */
      _pullRequest: 0,
      /** What another try repeats. */
      _wasRefresh: false,
      /** Rows on show may be old: a load that came between them and their renewal is followed by it. */
      _isRevalidationDue: false,
      /** What the user has changed since the latest request was sent: its answer may not know of it. */
      _listChanges: [] as ListChange[],
    }
  },

  computed: {
    listStates(): ListStatesOfPages {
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
    /** The page's field that holds the rows. */
    pagedListField(): string {
      return 'postList'
    },

    listRowId(row: unknown): string {
      return lordIdOf(row)
    },

    /** What a failure says in the log; and in a toast, where a refresh fails and the rows stay. */
    listFailureTexts(): { log: string; toast: string } {
      return { log: '[list] 加载数据失败', toast: '加载失败' }
    },

    /** The next page; or, as a refresh, the first one in place of all rows, whatever is still loading. */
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
          replaces = showsCachedRows = this._wasRefresh = true // another try begins anew
          reply = await reply.freshPage
        }
        if (!isCurrent() || (request === this._pullRequest && !isAtTop(this))) return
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

    /** For a reader who comes to the end: the next page, or once more what has failed. */
    continueList(): Promise<void> {
      return this.listFailed ? this.retryList() : this.loadData()
    },

    /** The way to do so stays when that fails, too. */
    retryList(): Promise<void> {
      return withInlineErrors(() => this.loadData(this._wasRefresh || !this._listRows().length))
    },

    /** Shows what the server has taken of the user, on rows that may have been renewed since his tap. */
    changeListRows(change: ListChange): void {
      this._listChanges.push(change)
      change(this._shownRows())
    },

    /** Takes off rows that are gone from the server. Those behind them have moved up there, so the page where that begins is asked for again. */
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
     * Loads once more what is shown, for a page to which its reader comes back: he keeps his place, and what he has
     * changed meanwhile shows. A load goes first. A failure leaves all as it is.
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

    /** The same for `refreshWhenStale`: a list that still waits for something, such as a place, is not begun by it. */
    async revalidateLoadedList(): Promise<void> {
      if (this._firstListPage !== undefined) await this.revalidateList()
    },

    /** What draws the rows and knows where the reader is, where it is marked as `ref="rows"`. */
    _virtualList(): Partial<InstanceType<typeof VirtualList>> | undefined {
      const rows = this.$refs.rows as InstanceType<typeof FeedColumns | typeof VirtualList> | undefined
      return rows && 'virtualList' in rows ? rows.virtualList() : rows
    },

    /** The pages that the reader sees, and the first one: that is where something moves that has just been used. */
    async _revalidateVisible(request: number, top: number, end: number): Promise<void> {
      const size = this._listPageSize
      const first = this._firstListPage ?? this.page
      const offsets = [0]
      for (let offset = Math.max(1, Math.floor(top / size)); offset <= Math.floor(end / size); offset++)
        offsets.push(offset)
      const replies = await Promise.all(offsets.map((offset) => this._reloadPage(first + offset)))
      if (request !== this._latestListRequest) return

      this._listPageSize = Math.max(size, replies[0]?.rows.length ?? 0) // the first page may not have been full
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

    /** Takes off all rows, which are gone from the server. */
    clearList(): void {
      this._dropListRequest()
      this._setListRows([])
      this.hasMore = false
    },

    _beginListRequest(): number {
      this._listChanges = []
      return ++this._latestListRequest
    },

    /** What it was asked for is no longer so. */
    _dropListRequest(): void {
      this._latestListRequest += 1
      this.loading = false
    },

    async onPullRefresh(): Promise<void> {
      if (!this.refreshing && !this.loading) await this.refreshList()
    },

    /** A refresh that can be seen: its mark stays long enough not to flash. */
    async refreshList(): Promise<void> {
      this.refreshing = true
      const minDuration = new Promise((resolve) => setTimeout(resolve, MIN_REFRESH_MS))
      const load = this.loadData(true)
      this._pullRequest = isAtTop(this) ? this._latestListRequest : 0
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
      this.hasMore = hasMore && rows.length > 0 // an empty page that promises more would be asked for without end

      host.onListPage?.(reply)
      void host.syncListInteractionState?.(this._listRows())
      host.saveOfflineCache?.(isRefresh)
    },

    /** Whatever is published meanwhile moves rows to the next page, where they come again. */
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

    /** Whether a row stands where the rows fail to come; a refresh that fails leaves them as they are. */
    _showsErrorInline(isRefresh: boolean): boolean {
      return !isRefresh || !this._listRows().length
    },

    _listHost(): PagedListHost {
      return this as unknown as PagedListHost
    },

    /** Without what makes them reactive: reading a thousand rows through that takes longer than a frame. */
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

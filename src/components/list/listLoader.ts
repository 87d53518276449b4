import { toRaw } from 'vue'
import { logger } from '@/utils/logger'
import { withInlineErrors } from '@/utils/request'
import { SLOW_LOAD_MS } from '@/utils/offline/offlineCache'
import { coalesced } from '@/utils/request/coalesced'
import { showFailure } from '@/utils/request/showFailure'
import { mergePages } from './mergePages'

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

/** Changes rows, which it finds by their ids. It must be idempotent, because it may run on the same rows again. */
export type ListChange = (rows: any[]) => void

/** The list that a `ListLoader` fills, and where it shows its state. */
export interface LoadedList {
  /** Next page to request. */
  page: number
  hasMore: boolean
  loading: boolean
  listFailed: boolean
  /** Requests one page. Null stands for a reply without content: the rows stay, with a way to retry. */
  loadListPage(page: number, isRefresh: boolean): Promise<ListPage | null>
  /** Receives each reply after its rows are in the list, for its other data. */
  onListPage?(reply: ListPage): void
  syncListInteractionState?(rows: any[]): Promise<void>
  saveOfflineCache?(isRefresh: boolean): void
  /** Called after a removal, so that the cached first screen doesn't bring the rows back. */
  updateOfflineCache?(): void
  /** Shows the cached first screen if the page is still opening. Returns whether there is one. */
  showOfflineCache?(): boolean
  /** Resolves to true if the offline display takes over. */
  handleLoadError?(): Promise<boolean>
  listRowId(row: unknown): string
  listFailureTexts(): { log: string; toast: string }
  shownListRows(): unknown[]
  storeListRows(rows: unknown[]): void
  /** False once the user has scrolled down: a late reply to a pull-to-refresh would take away the rows. */
  mayReplaceListRows(): boolean
  /** Rows that are visible, if the list knows them. */
  visibleListRange(): [top: number, end: number] | undefined
  /** Reloads the visible part of the list. `request` is the number of this reload. */
  reloadVisible(request: number, top: number, end: number): Promise<void>
  /** Scroll anchoring, called right before the rows change. Call the result right after it. */
  captureListAnchor(): (() => unknown) | undefined
}

/**
 * Loads the pages of one list: the next ones, refreshes, revalidations and retries. Guards against race conditions: the
 * reply to an older request is dropped, and changes since a request was sent also apply to its reply.
 */
export class ListLoader {
  /** Number of the latest request. */
  latestRequest = 0
  private firstPage: number | undefined
  private pageSize = 0
  /** Request number of the latest pull-to-refresh. If the user has scrolled down when its reply arrives, it is dropped. */
  private pullRequest = 0
  /** True if a retry repeats a refresh; otherwise it loads the next page. */
  private wasRefresh = false
  /** A revalidation was delayed or interrupted by a load, and runs after it. */
  private isRevalidationDue = false
  /** Changes since the latest request was sent. Its reply may be older, so they are applied to it as well. */
  private changes: ListChange[] = []

  /** Reloads what is shown. A running load goes first, and a failure changes nothing. */
  readonly revalidate = coalesced(() => this.reloadShown())

  constructor(private readonly list: LoadedList) {}

  get hasStarted(): boolean {
    return this.firstPage !== undefined
  }

  /**
   * Loads the next page. A refresh loads the first one instead, which replaces all rows, and overrides a
   * running load.
   */
  async load(isRefresh = false): Promise<void> {
    const { list } = this
    if (!isRefresh && (list.loading || !list.hasMore)) return

    const request = this.beginRequest()
    const isCurrent = (): boolean => request === this.latestRequest
    const firstPage = (this.firstPage ??= list.page)
    const page = isRefresh ? firstPage : list.page
    this.wasRefresh = isRefresh
    if (isRefresh) this.isRevalidationDue = false
    list.loading = true
    list.listFailed = false
    let replaces = isRefresh
    let showsCachedRows = false
    const showCache = (): void => {
      if (!isCurrent() || !list.showOfflineCache?.()) return
      replaces = showsCachedRows = this.wasRefresh = true
      this.pullRequest = request
    }
    const slowTimer = setTimeout(showCache, SLOW_LOAD_MS)
    try {
      const load = () => list.loadListPage(page, isRefresh)
      let reply = await (this.showsErrorInline(isRefresh) ? withInlineErrors(load) : load())
      while (reply?.freshPage && isCurrent()) {
        this.show(reply, page, replaces)
        replaces = showsCachedRows = this.wasRefresh = true // a retry starts from the first page
        reply = await reply.freshPage
      }
      if (!isCurrent() || (request === this.pullRequest && !list.mayReplaceListRows())) return
      if (reply) this.show(reply, page, replaces)
      else list.listFailed = true
    } catch (error) {
      if (isCurrent()) await this.onFailed(error, isRefresh && !showsCachedRows)
    } finally {
      clearTimeout(slowTimer)
      if (isCurrent()) {
        list.loading = false
        if (this.isRevalidationDue) void this.revalidate()
      }
    }
  }

  /** A refresh by the user, who may scroll down before its reply arrives. */
  async pull(): Promise<void> {
    const load = this.load(true)
    this.pullRequest = this.list.mayReplaceListRows() ? this.latestRequest : 0
    await load
  }

  /** Repeats the failed load. `onFailed` reports another failure, so the HTTP client shows no toast. */
  retry(): Promise<void> {
    return withInlineErrors(() => this.load(this.wasRefresh || !this.rows().length))
  }

  /** Applies a change that the server has accepted, also to rows that are being reloaded. */
  change(change: ListChange): void {
    this.changes.push(change)
    change(this.list.shownListRows())
  }

  /**
   * Removes rows that the server's list no longer contains. The rows behind them have moved up there, so the
   * first incomplete page is loaded again.
   */
  remove(ids: string[]): void {
    const { list } = this
    const isRefreshing = list.loading && this.wasRefresh
    const isPulled = isRefreshing && this.pullRequest === this.latestRequest
    this.dropRequest()
    this.setRemainingRows(this.rows().filter((row) => !ids.includes(list.listRowId(row))))
    list.updateOfflineCache?.()
    if (isRefreshing || list.hasMore) void this.load(isRefreshing)
    else if (this.isRevalidationDue) void this.revalidate()
    if (isPulled) this.pullRequest = this.latestRequest
  }

  /** Shows rows of which some are gone, and goes on with the first incomplete page. */
  setRemainingRows(rows: unknown[]): void {
    this.setRows(rows)
    const first = this.firstPage ?? this.list.page
    const fullPages = Math.floor(rows.length / (this.pageSize || 1))
    this.list.page = Math.max(first, Math.min(this.list.page - 1, first + fullPages))
  }

  /** Reloads the visible pages and the first one, to which a row that was just used may have moved. */
  async reloadVisible(request: number, top: number, end: number): Promise<void> {
    const { list, pageSize: size } = this
    const first = this.firstPage ?? list.page
    const offsets = [0]
    for (let offset = Math.max(1, Math.floor(top / size)); offset <= Math.floor(end / size); offset++)
      offsets.push(offset)
    const replies = await Promise.all(offsets.map((offset) => this.reloadPage(first + offset)))
    if (request !== this.latestRequest) return

    this.pageSize = Math.max(size, replies[0]?.rows.length ?? 0) // was too low if the first page was incomplete
    const pages = replies.flatMap((reply, i) => (reply ? { ...reply, from: offsets[i] * size } : []))
    const shown = this.rows()
    const rows = mergePages(shown, pages, list.listRowId, top === 0)
    const last = offsets.indexOf(list.page - 1 - first)
    if (replies[last]) list.hasMore = replies[last].hasMore
    const restoreScroll = top ? list.captureListAnchor() : undefined
    if (rows.length < shown.length) this.setRemainingRows(rows)
    else this.setRows(rows)
    await restoreScroll?.()
  }

  async reloadPage(page: number): Promise<ListPage | null> {
    let reply = await withInlineErrors(() => this.list.loadListPage(page, page === this.firstPage))
    while (reply?.freshPage) reply = await reply.freshPage
    return reply
  }

  /** Empties the list without a request. */
  clear(): void {
    this.dropRequest()
    this.setRows([])
    this.list.hasMore = false
  }

  /** Ignores the reply to the running request. */
  dropRequest(): void {
    this.latestRequest += 1
    this.list.loading = false
  }

  /** The rows without Vue's reactive proxy: reading a thousand rows through it takes longer than a frame. */
  rows(): unknown[] {
    return toRaw(this.list.shownListRows())
  }

  setRows(rows: unknown[]): void {
    for (const change of this.changes) change(rows)
    this.list.storeListRows(rows)
  }

  private async reloadShown(): Promise<void> {
    const { list } = this
    const isEmpty = !this.rows().length
    if (isEmpty && list.loading) return
    if (isEmpty && (list.listFailed || !this.hasStarted)) return this.load(true)

    this.isRevalidationDue = true
    if (list.loading) return

    const request = this.beginRequest()
    const visibleRange = isEmpty ? undefined : list.visibleListRange()
    try {
      await (visibleRange ? list.reloadVisible(request, ...visibleRange) : this.reloadAll(request))
    } catch (error) {
      logger.warn('[list] 刷新列表失败', error)
    }
    if (request === this.latestRequest) this.isRevalidationDue = false
  }

  private async reloadAll(request: number): Promise<void> {
    const rows: unknown[] = []
    let reply: ListPage | null
    let page = this.firstPage ?? this.list.page
    do {
      reply = await this.reloadPage(page)
      if (request !== this.latestRequest || !reply) return

      rows.push(...this.newRows(reply.rows, rows))
      page = reply.nextPage ?? page + 1
    } while (reply.hasMore && reply.rows.length && page < this.list.page)
    this.show({ ...reply, rows, nextPage: page }, page, true)
  }

  private beginRequest(): number {
    this.changes = []
    return ++this.latestRequest
  }

  private show(reply: ListPage, page: number, isRefresh: boolean): void {
    const { list } = this
    const { rows, hasMore, nextPage } = reply
    const shown = isRefresh ? [] : this.rows()
    this.pageSize ||= rows.length
    this.setRows([...shown, ...this.newRows(rows, shown)])
    list.page = nextPage ?? page + 1
    list.hasMore = hasMore && rows.length > 0 // an empty page with `hasMore` would cause endless requests

    list.onListPage?.(reply)
    void list.syncListInteractionState?.(this.rows())
    list.saveOfflineCache?.(isRefresh)
  }

  /** Removes duplicates: new posts move others to the next page, which then contains them again. */
  private newRows(rows: unknown[], shown: unknown[]): unknown[] {
    const { list } = this
    const known = new Set(shown.map(list.listRowId))
    return rows.filter((row) => {
      const id = list.listRowId(row)
      const isNew = !id || !known.has(id)
      known.add(id)
      return isNew
    })
  }

  private async onFailed(error: unknown, isRefresh: boolean): Promise<void> {
    const { list } = this
    const { log, toast } = list.listFailureTexts()
    logger.error(log, error)
    list.listFailed = this.showsErrorInline(isRefresh)
    if (await list.handleLoadError?.()) return
    if (!list.listFailed) showFailure(error, toast)
  }

  /** Whether a retry row reports the failure. A failed refresh keeps the rows and shows a toast instead. */
  private showsErrorInline(isRefresh: boolean): boolean {
    return !isRefresh || !this.rows().length
  }
}

import { defineComponent, markRaw } from 'vue'
import type FeedColumns from '@/components/feed/FeedColumns.vue'
import { lordIdOf } from '@/utils/marks/nolike'
import { mayReplaceRows } from '@/utils/page/mayReplaceRows'
import { type ListChange, ListLoader, type ListPage, type LoadedList } from './listLoader'
import type VirtualList from './VirtualList.vue'

export type { ListPage }

/** Methods that the mixin calls on its page or component. `LoadedList` describes them. */
export type PagedListHost = Pick<
  LoadedList,
  | 'loadListPage'
  | 'onListPage'
  | 'syncListInteractionState'
  | 'saveOfflineCache'
  | 'updateOfflineCache'
  | 'showOfflineCache'
  | 'handleLoadError'
>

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
 * the template shows the rows in `<ListStates v-bind="listStates">`. `listLoader` does the work, without a page.
 * Several lists on a page are components of their own.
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
      listLoader: markRaw(new ListLoader(this as unknown as LoadedList)),
    }
  },

  computed: {
    listStates(): ListStatesProps {
      return {
        count: this.shownListRows().length,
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
    this.listLoader.latestRequest += 1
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

    /** Loads the next page, or with `isRefresh` the first one, which replaces all rows. */
    loadData(isRefresh = false): Promise<void> {
      return this.listLoader.load(isRefresh)
    },

    reloadForOfflineRetry(): unknown {
      return this.loadData(true)
    },

    /** At the end of the list: loads the next page, or retries a failed load. */
    continueList(): Promise<void> {
      return this.listFailed ? this.retryList() : this.loadData()
    },

    retryList(): Promise<void> {
      return this.listLoader.retry()
    },

    /** Applies a change that the server has accepted, also to rows that are being reloaded. */
    changeListRows(change: ListChange): void {
      this.listLoader.change(change)
    },

    /** Removes rows that the server's list no longer contains. */
    removeListRows(...ids: string[]): void {
      this.listLoader.remove(ids)
    },

    /** Revalidates the list, such as when the user returns to the page, and keeps the scroll position. */
    revalidateList(): Promise<void> {
      return this.listLoader.revalidate()
    },

    /** For `refreshWhenStale`: doesn't start a list that still waits, such as for the user's location. */
    async revalidateLoadedList(): Promise<void> {
      if (this.listLoader.hasStarted) await this.revalidateList()
    },

    /** Empties the list without a request. */
    clearList(): void {
      this.listLoader.clear()
    },

    async onPullRefresh(): Promise<void> {
      if (!this.refreshing && !this.loading) await this.refreshList()
    },

    /** A refresh with an indicator, which stays long enough not to flicker. */
    async refreshList(): Promise<void> {
      this.refreshing = true
      const minDuration = new Promise((resolve) => setTimeout(resolve, MIN_INDICATOR_MS))
      await Promise.all([this.listLoader.pull(), minDuration])
      this.refreshing = false
    },

    shownListRows(): unknown[] {
      return (this as unknown as Record<string, unknown[]>)[this.pagedListField()]
    },

    storeListRows(rows: unknown[]): void {
      ;(this as unknown as Record<string, unknown[]>)[this.pagedListField()] = rows
    },

    mayReplaceListRows(): boolean {
      return mayReplaceRows(this)
    },

    visibleListRange(): [number, number] | undefined {
      return this._virtualList()?.visibleRange?.()
    },

    reloadVisible(request: number, top: number, end: number): Promise<void> {
      return this.listLoader.reloadVisible(request, top, end)
    },

    captureListAnchor(): (() => unknown) | undefined {
      return this._virtualList()?.captureScrollAnchor?.()
    },

    /** The virtual list, if the template marks it with `ref="rows"`. */
    _virtualList(): Partial<InstanceType<typeof VirtualList>> | undefined {
      const rows = this.$refs.rows as InstanceType<typeof FeedColumns | typeof VirtualList> | undefined
      return rows && 'virtualList' in rows ? rows.virtualList() : rows
    },
  },
})

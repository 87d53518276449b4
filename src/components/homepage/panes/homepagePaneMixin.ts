import { defineComponent, type PropType } from 'vue'
import type { Page } from '@/api/records'
import { type PagedListHost, pagedListMixin } from '@/components/list/pagedListMixin'
import * as events from '@/platform/events'
import { auth } from '@/utils/auth'
import { offlineCache } from '@/utils/offline/offlineCache'
import { offlineListMixin } from '@/utils/offline/offlineListMixin'
import { onUnmount } from '@/utils/page/onUnmount'
import { isInFront } from '@/utils/page/isInFront'
import type { HomepageRecord } from '../owner'

const STALE_MS = 120_000
/** Maximum number of rows in the offline cache: enough to fill the screen. */
const MAX_CACHED_ROWS = 20

/** Members of a pane that `PaneStates` uses. */
export interface HomepagePane extends Omit<InstanceType<typeof homepagePaneMixin>, `$${string}`> {}

/**
 * List of a homepage tab: loads when it is first shown, and again when it is stale. The user's own list
 * starts with the cached rows. The pane provides `loadListPage`, and `ownCacheKey` for that cache.
 */
export const homepagePaneMixin = defineComponent({
  mixins: [offlineListMixin, pagedListMixin],

  props: {
    userId: { type: String, required: true },
    isOwn: Boolean,
    /** The owner; null until loaded. */
    record: { type: Object as PropType<HomepageRecord | null>, default: null },
    recordFailed: Boolean,
    /** First page of the list, if the homepage has already loaded it. */
    firstPage: { type: Object as PropType<Page<any>>, default: undefined },
    /** A list that loaded before this time (epoch ms) is stale. */
    freshSince: { type: Number, default: 0 },
  },

  data() {
    return {
      loggedIn: auth.isLoggedIn(),
      /** 0 before the first load. */
      lastLoadedAt: 0,
      isActiveTab: true,
    }
  },

  computed: {
    self(): HomepagePane {
      return this as unknown as HomepagePane
    },
  },

  watch: {
    freshSince: 'refreshIfStale',
  },

  created() {
    onUnmount(this, events.on('bz:page-show', this.onPageShow))
    void this.beginPane()
  },

  activated() {
    this.isActiveTab = true
    void this.refreshIfStale()
  },

  deactivated() {
    this.isActiveTab = false
  },

  methods: {
    ownCacheKey: (): string => '',

    offlineCacheKey(): string {
      return this.isOwn ? this.ownCacheKey() : ''
    },

    offlineCacheData(): unknown {
      return { list: this.shownListRows().slice(0, MAX_CACHED_ROWS), page: this.page, hasMore: this.hasMore }
    },

    /** Restores only the rows. Further pages are requested again. */
    offlineCacheRestore(payload: { list?: unknown[] }): boolean {
      this.listLoader.setRows(payload?.list ?? [])
      void (this as Partial<PagedListHost>).syncListInteractionState?.(this.shownListRows())
      return this.shownListRows().length > 0
    },

    async beginPane(): Promise<void> {
      const cached = this.loggedIn ? offlineCache.read(this.offlineCacheKey()) : null
      if (cached && this.offlineCacheRestore(cached.payload)) this.offlineUpdatedAt = cached.ts
      if (this.isOwn && !this.loggedIn) this.clearList()
      else await this.loadData(true)
    },

    onListPage(): void {
      this.lastLoadedAt = Date.now()
    },

    resetOfflinePaging(): void {
      this.hasMore = true
    },

    onPageShow(): void {
      const wasLoggedIn = this.loggedIn
      this.loggedIn = auth.isLoggedIn()
      if (this.isOwn && this.loggedIn && !wasLoggedIn) void this.beginPane()
      else void this.refreshIfStale()
    },

    /** Keeps the scroll position. */
    async refreshIfStale(): Promise<void> {
      const freshFrom = Math.max(this.freshSince, Date.now() - STALE_MS + 1)
      if (this.isActiveTab && isInFront(this) && this.lastLoadedAt && this.lastLoadedAt < freshFrom)
        await this.revalidateList()
    },

    goLogin(): void {
      void auth.redirectToLogin()
    },
  },
})

import { defineComponent, type PropType } from 'vue'
import type { Page } from '@/api/records'
import { pagedListMixin } from '@/components/list/pagedListMixin'
import * as events from '@/platform/events'
import { auth } from '@/utils/auth'
import { offlineCache } from '@/utils/offline/offlineCache'
import { offlineListMixin } from '@/utils/offline/offlineListMixin'
import { onUnmount } from '@/utils/page/onUnmount'
import { isInFront } from '@/utils/page/isInFront'
import type { HomepageRecord } from '../owner'

const STALE_MS = 120_000
/** More than a screen holds; the rest would only fill the store. */
const MAX_CACHED_ROWS = 20

/** What `PaneStates` shows of a pane. */
export interface HomepagePane extends Omit<InstanceType<typeof homepagePaneMixin>, `$${string}`> {}

/**
 * What is below the tab of a homepage: a list that loads when it is first shown and again when it is old. One's own
 * begins with what the phone has cached. The pane brings `loadListPage`, and for its own list a cache key.
 */
export const homepagePaneMixin = defineComponent({
  mixins: [offlineListMixin, pagedListMixin],

  props: {
    userId: { type: String, required: true },
    isOwn: Boolean,
    /** Whose homepage it is; null until that has loaded. */
    record: { type: Object as PropType<HomepageRecord | null>, default: null },
    recordFailed: Boolean,
    /** The first page of the list, where the homepage has it already. */
    firstPage: { type: Object as PropType<Page<any>>, default: undefined },
    /** What was loaded before this time, in ms, is old. */
    freshSince: { type: Number, default: 0 },
  },

  data() {
    return {
      loggedIn: auth.isLoggedIn(),
      /** 0: never. */
      lastLoadedAt: 0,
      /** It lies below the chosen tab. */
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
    /** The name of one's own list in the cache. */
    ownCacheKey: (): string => '',

    offlineCacheKey(): string {
      return this.isOwn ? this.ownCacheKey() : ''
    },

    offlineCacheData(): unknown {
      return { list: this._shownRows().slice(0, MAX_CACHED_ROWS), page: this.page, hasMore: this.hasMore }
    },

    /** The rows alone: what follows them is asked for anew. */
    offlineCacheRestore(payload: { list?: unknown[] }): boolean {
      this._setListRows(payload?.list ?? [])
      void this._listHost().syncListInteractionState?.(this._shownRows())
      return this._shownRows().length > 0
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

    /** The reader keeps his place. */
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

/*
 * Gives the nearby list pages their loading, offline retry and pull to refresh. A retry asks for
 * the location again, and a found place reloads the list from its first page. The host component
 * supplies loadCards, and this mixin decides whether it searches near the user or everywhere.
 */
import { defineComponent } from 'vue'
import { backExitRefreshMixin } from '@/components/list/backExitRefreshMixin'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import { userLocationMixin } from '@/components/nearby/userLocationMixin'
import { tabsCollapseMixin } from '@/components/topBar/tabsCollapseMixin'
import { offlineListMixin } from '@/utils/offline/offlineListMixin'
import { onUnmount } from '@/utils/page/onUnmount'
import { refreshWhenStale } from '@/utils/page/refreshWhenStale'
import type { NearbyCard } from './nearbyCards'
import type { NearbyPage } from './NearbyLayout.vue'

interface NearbyListHost {
  /** Loads one page of cards near the user, or from everywhere. */
  loadCards(page: number, isEverywhere: boolean): Promise<ListPage<NearbyCard> | null>
}

/** Infinite list of cards near the user. Without results, it falls back to cards from everywhere. */
export const nearbyListMixin = defineComponent({
  mixins: [tabsCollapseMixin, backExitRefreshMixin, offlineListMixin, pagedListMixin, userLocationMixin],

  data() {
    return {
      postList: [] as NearbyCard[],
      locationFallback: false,
    }
  },

  computed: {
    self(): NearbyPage {
      return this
    },
  },

  created() {
    // The result of refreshWhenStale goes to onUnmount, so it ends with the component.
    onUnmount(this, refreshWhenStale(this, this.revalidateLoadedList))
  },

  methods: {
    /** Does nothing: a retry loads the first page anyway. */
    resetOfflinePaging(): void {},

    reloadForOfflineRetry(): Promise<void> {
      return this.initLocation()
    },

    onPlaceFound(): Promise<void> {
      return this.loadData(true)
    },

    async onPullRefresh(): Promise<void> {
      // A pull is ignored while the place is unknown or another load is running.
      if (this.locating || this.locationDenied || this.refreshing || this.loading) return
      await this.refreshList()
    },

    async loadListPage(page: number, isRefresh: boolean): Promise<ListPage<NearbyCard> | null> {
      // Vue binds methods to their instance, so loadCards can be called without it.
      const { loadCards } = this as unknown as NearbyListHost
      const found = await loadCards(page, this.locationFallback)
      // Only an empty first page widens the search. A null result is a failure, not an empty area,
      // and an empty later page is just the end.
      if (!isRefresh || !found || found.rows.length || this.locationFallback) return found

      this.locationFallback = true
      return loadCards(page, true)
    },
  },
})

import { defineComponent } from 'vue'
import { nolikeListMixin } from '@/components/feed/nolikeListMixin'
import { backExitRefreshMixin } from '@/components/list/backExitRefreshMixin'
import type { ListLayoutPage } from '@/components/list/ListPageLayout.vue'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import { tabsCollapseMixin } from '@/components/topBar/tabsCollapseMixin'
import { offlineListMixin } from '@/utils/offline/offlineListMixin'
import { onUnmount } from '@/utils/page/onUnmount'
import { refreshWhenStale } from '@/utils/page/refreshWhenStale'
import type { ApiResponse } from '@/utils/request'

interface ListReply<Item> {
  list?: Item[]
  pageInfo?: { hasMore?: boolean }
}

type CachedPage = Record<string, unknown> & { page?: number; hasMore?: boolean }

/** Lists of the different pages, from which a deleted exhibition or product is removed. */
const LISTS = 'recommendList rankList ongoingList upcomingList cityList zhanList productList'.split(' ')

/** Common parts of the pages that list exhibitions or products, in `ListPageLayout`. */
export const duradListMixin = defineComponent({
  mixins: [tabsCollapseMixin, backExitRefreshMixin, offlineListMixin, pagedListMixin, nolikeListMixin],

  data() {
    return { page: 1 }
  },

  computed: {
    self(): ListLayoutPage {
      return this
    },
  },

  created() {
    onUnmount(this, refreshWhenStale(this, this.revalidateLoadedList))
  },

  methods: {
    listFailureTexts: () => ({ log: '[durad] 加载列表失败', toast: '网络请求失败' }),

    /** Does nothing: a retry loads the first page anyway. */
    resetOfflinePaging(): void {},

    getNolikeListKeys: () => LISTS,

    /** Lists to cache: name in the cache → field of the page. If the first list is empty, nothing is restored. */
    cachedLists(): Record<string, string> {
      return {}
    },

    offlineCacheData(): CachedPage {
      const { page, hasMore } = this
      const fields = this as Record<string, any>
      const lists = Object.entries(this.cachedLists()).map(([name, field]) => [name, fields[field]])
      return { ...Object.fromEntries(lists), page, hasMore }
    },

    offlineCacheRestore(payload: CachedPage): boolean {
      const lists = Object.entries(this.cachedLists()).map(([name, field]) => ({
        field,
        cards: payload?.[name],
      }))
      const hasCards = (cards: unknown): boolean => Array.isArray(cards) && cards.length > 0
      if (!lists.length || !hasCards(lists[0].cards)) return false

      for (const { field, cards } of lists) if (hasCards(cards)) (this as Record<string, any>)[field] = cards
      this.page = payload.page ?? 1
      this.hasMore = payload.hasMore !== false
      return true
    },

    /** Null for a reply without content. */
    readCards<Item, Card>(
      { code, data }: ApiResponse<ListReply<Item>>,
      pageSize: number,
      toCard: (item: Item) => Card,
    ): ListPage<Card> | null {
      if (code !== 0 || !data) return null

      const list = data.list ?? []
      return {
        rows: list.map((item) => toCard(item)),
        hasMore: data.pageInfo?.hasMore ?? list.length === pageSize,
      }
    },
  },
})

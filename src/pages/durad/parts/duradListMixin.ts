import { defineComponent } from 'vue'
import type { ExhibitionPage } from '@/api/exhibitionLists'
import type { Exhibition } from '@/api/records'
import { type ExhibitionCard, exhibitionCard } from '@/components/exhibitions/exhibitionCard'
import { backExitRefreshMixin } from '@/components/list/backExitRefreshMixin'
import type { FramedList } from '@/components/list/ListPageFrame.vue'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import { tabsCollapseMixin } from '@/components/topBar/tabsCollapseMixin'
import { offlineListMixin } from '@/utils/offlineListMixin'
import type { ApiResponse } from '@/utils/request'

type KeptLists = Record<string, unknown> & { page?: number; hasMore?: boolean }

/** A page that lists exhibitions, in `ListPageFrame`. */
export const exhibitionListMixin = defineComponent({
  mixins: [tabsCollapseMixin, backExitRefreshMixin, offlineListMixin, pagedListMixin],

  data() {
    return { page: 1 }
  },

  computed: {
    /** The page, as `ListPageFrame` sees it. */
    framed(): FramedList {
      return this
    },
  },

  methods: {
    listFailureTexts: () => ({ log: '[durad] 加载展会失败', toast: '网络请求失败' }),

    /** A load after a gap in the network begins at the first page anyway. */
    resetOfflinePaging(): void {},

    reloadForOfflineRetry(): unknown {
      return this.loadData(true)
    },

    /** The page's lists that are kept for a start without a network, by their names in the cache; the first counts. */
    keptLists(): Record<string, string> {
      return {}
    },

    offlineCacheData(): KeptLists {
      const { page, hasMore } = this
      const fields = this as Record<string, any>
      const lists = Object.entries(this.keptLists()).map(([name, field]) => [name, fields[field]])
      return { ...Object.fromEntries(lists), page, hasMore }
    },

    offlineCacheRestore(payload: KeptLists): boolean {
      const lists = Object.entries(this.keptLists()).map(([name, field]) => ({
        field,
        cards: payload?.[name],
      }))
      const isKept = (cards: unknown): boolean => Array.isArray(cards) && cards.length > 0
      if (!lists.length || !isKept(lists[0].cards)) return false

      for (const { field, cards } of lists) if (isKept(cards)) (this as Record<string, any>)[field] = cards
      this.page = payload.page ?? 1
      this.hasMore = payload.hasMore !== false
      return true
    },

    /** Null for a reply without content. */
    readExhibitions(
      { code, data }: ApiResponse<ExhibitionPage>,
      pageSize: number,
      toCard: (item: Exhibition) => ExhibitionCard = exhibitionCard,
    ): ListPage<ExhibitionCard> | null {
      if (code !== 0 || !data) return null

      const list = data.list ?? []
      return {
        rows: list.map((item) => toCard(item)),
        hasMore: data.pageInfo?.hasMore ?? list.length === pageSize,
      }
    },
  },
})

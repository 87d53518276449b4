import { defineComponent, type PropType } from 'vue'
import { searchApi, type SearchResult } from '@/api/search'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import { SEARCH_TABS, type SearchTab } from './searchTabs'

const PAGE_SIZE = 20
/** Maximum number of pages to skip in a row if they contain nothing to show. */
const MAX_SKIPPED_PAGES = 2

interface SearchHost {
  /** Converts a result to a row. Null omits it. */
  toRow(item: SearchResult): object | null
}

/** Results of one search in one tab. The page creates a new component for each search and tab. */
export const searchResultsMixin = defineComponent({
  mixins: [pagedListMixin],

  props: {
    word: { type: String, required: true },
    tab: { type: Object as PropType<SearchTab>, required: true },
  },

  emits: {
    /** The user opens another tab, by its key. */
    openTab: (_key: string) => true,
  },

  data() {
    return {
      page: 1,
      postList: [] as any[],
      /** If nothing is found: other tabs that have results. */
      otherTabs: [] as SearchTab[],
    }
  },

  created() {
    void this.loadData()
  },

  methods: {
    openTab(key: string): void {
      this.$emit('openTab', key)
    },

    listFailureTexts: () => ({ log: '[search_list] 搜索失败', toast: '搜索失败' }),

    async loadListPage(page: number, _isRefresh?: boolean, skipped = 0): Promise<ListPage | null> {
      const { code, data } = await searchApi.search(this.word, this.tab.type, page)
      if (code !== 0 || !data) return null

      const {
        list = [],
        page: loadedPage = page,
        totalPages = 0,
        otherTypes = [],
      } = Array.isArray(data) ? { list: data } : data
      this.otherTabs = SEARCH_TABS.filter(({ type }) => otherTypes.includes(type))
      const { toRow } = this as unknown as SearchHost
      const rows = list.map(toRow).filter(Boolean)
      const nextPage = loadedPage + 1
      const hasMore = totalPages ? nextPage <= totalPages : list.length >= PAGE_SIZE
      const isSkipped = list.length > 0 && !rows.length && hasMore && skipped < MAX_SKIPPED_PAGES
      return isSkipped ? this.loadListPage(nextPage, false, skipped + 1) : { rows, hasMore, nextPage }
    },
  },
})

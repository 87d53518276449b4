import { defineComponent, type PropType } from 'vue'
import { searchApi, type SearchResult } from '@/api/search'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import type { SearchTab } from './searchTabs'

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

  data() {
    return { page: 1, postList: [] as any[] }
  },

  created() {
    void this.loadData()
  },

  methods: {
    listFailureTexts: () => ({ log: '[search_list] 搜索失败', toast: '搜索失败' }),

    async loadListPage(page: number, _isRefresh?: boolean, skipped = 0): Promise<ListPage | null> {
      const { code, data } = await searchApi.search(this.word, this.tab.type, page)
      if (code !== 0 || !data) return null

      const {
        list = [],
        page: loadedPage = page,
        totalPages = 0,
      } = Array.isArray(data) ? { list: data } : data
      const { toRow } = this as unknown as SearchHost
      const rows = list.map(toRow).filter(Boolean)
      const nextPage = loadedPage + 1
      const hasMore = totalPages ? nextPage <= totalPages : list.length >= PAGE_SIZE
      const isSkipped = list.length > 0 && !rows.length && hasMore && skipped < MAX_SKIPPED_PAGES
      return isSkipped ? this.loadListPage(nextPage, false, skipped + 1) : { rows, hasMore, nextPage }
    },
  },
})

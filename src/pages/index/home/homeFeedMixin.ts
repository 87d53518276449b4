import { defineComponent } from 'vue'
import type { FeedPage } from '@/api/home'
import * as dialogs from '@/platform/dialogs'
import { backExitRefreshMixin } from '@/components/list/backExitRefreshMixin'
import { blockedAuthorMixin } from '@/components/feed/blockedAuthorMixin'
import type { FeedItem } from '@/components/feed/feedItems'
import { listInteractionMixin } from '@/components/marks/listInteractionMixin'
import { isInFront } from '@/utils/page/isInFront'
import { offlineListMixin } from '@/utils/offline/offlineListMixin'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import { type PublishedPostOptions, publishedPostMixin } from '@/components/publish/publishedPostMixin'
import { publishShareMixin } from '@/components/publish/publishShareMixin'
import type { ApiResponse } from '@/utils/request'
import { tabsCollapseMixin } from '@/components/topBar/tabsCollapseMixin'

/** Options of a home tab. */
export interface HomeFeedOptions<Card> {
  /** Tag in the log. */
  tag: string
  /** Key of the first page in the offline cache. */
  cacheKey: string
  /** `seed` comes from the last reply. An empty one requests a new order. */
  load(page: number, seed: string | number): Promise<ApiResponse<FeedPage>>
  toCard(item: FeedItem): Card
  /** Content types that the tab omits. */
  excludedTypes?: number[]
  /** Page and share texts of a post that was just published. Its form returns to this tab. */
  published: PublishedPostOptions
}

interface SeededPage<Card> extends ListPage<Card> {
  seed?: string | number
}

/** A home tab, as `HomeLayout` sees it. */
export interface HomeFeedPage extends Omit<InstanceType<ReturnType<typeof homeFeedMixin>>, `$${string}`> {}

/** A feed on a home tab, with offline cache, likes and a message after publishing. `HomeLayout` shows it. */
export const homeFeedMixin = <Card>(feed: HomeFeedOptions<Card>) =>
  defineComponent({
    mixins: [
      publishedPostMixin(feed.published),
      publishShareMixin,
      tabsCollapseMixin,
      listInteractionMixin,
      blockedAuthorMixin,
      backExitRefreshMixin,
      offlineListMixin,
      pagedListMixin,
    ],

    data() {
      return {
        postList: [] as Card[],
        /** Seed of the shuffled order, from the server. */
        seed: '' as string | number,
      }
    },

    computed: {
      self(): HomeFeedPage {
        return this as unknown as HomeFeedPage
      },
    },

    onLoad() {
      void this.loadData()
    },

    methods: {
      offlineCacheKey: () => feed.cacheKey,

      listFailureTexts: () => ({ log: `[${feed.tag}] 加载数据失败`, toast: '加载失败' }),

      /** Skips pages that contain only excluded types. */
      async loadListPage(page: number, isRefresh: boolean): Promise<SeededPage<Card> | null> {
        const { code, data } = await feed.load(page, isRefresh ? '' : this.seed)
        if (code !== 0 || !data) return null

        const items = data.list ?? []
        const shown = items.filter((item) => !feed.excludedTypes?.includes(item.typeid))
        const hasMore = Boolean(data.hasMore)
        const nextPage = Number(data.page ?? page) + 1
        if (items.length && !shown.length && hasMore) return this.loadListPage(nextPage, isRefresh)

        return { rows: shown.map(feed.toCard), hasMore, nextPage, seed: data.seed }
      },

      onListPage({ hasMore, seed }: SeededPage<Card>): void {
        this.seed = seed || this.seed
        if (!hasMore && isInFront(this)) dialogs.toast('没有更多了', { duration: 1500 })
      },
    },
  })

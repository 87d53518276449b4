import { defineComponent } from 'vue'
import type { FeedPage } from '@/api/home'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import * as runtime from '@/platform/runtime'
import { backExitRefreshMixin } from './backExitRefreshMixin'
import type { FeedItem } from './feedCard'
import { listInteractionMixin } from './listInteractionMixin'
import { offlineListMixin } from './offlineListMixin'
import { type ListPage, pagedListMixin } from './pagedListMixin'
import { privacy } from './privacy'
import { publishShareMixin, type PublishSharePayload } from './publishShareMixin'
import type { ApiResponse } from './request'
import { tabsCollapseMixin } from './tabsCollapseMixin'

/** What tells one home tab from another. */
export interface HomeFeed<Card> {
  /** Names the tab in the log. */
  tag: string
  /** Under it the first page is kept for a start without a network. */
  cacheKey: string
  /** `seed` is what the last reply brought; empty for a new order. */
  load(page: number, seed: string | number): Promise<ApiResponse<FeedPage>>
  toCard(item: FeedItem): Card
  /** Kinds of posts that the tab leaves out. */
  leavesOut?: number[]
  /** Asks for nothing before the user has agreed to the privacy policy. */
  waitsForConsent?: boolean
  /** The app's first page: it ends the splash. */
  endsSplash?: boolean
  /** How the post that was just published is shared; its page opens by the same route. */
  published: PublishSharePayload & { route: string }
}

const SUCCESS_BAR_MS = 5000

/** A home tab: its posts, the tools around them, and the word about a post that was just published. */
export const homeFeedMixin = <Card>(feed: HomeFeed<Card>) =>
  defineComponent({
    mixins: [
      publishShareMixin,
      tabsCollapseMixin,
      listInteractionMixin,
      backExitRefreshMixin,
      offlineListMixin,
      pagedListMixin,
    ],

    data() {
      return {
        postList: [] as Card[],
        /** The order of the posts, as the server named it. */
        seed: '' as string | number,
        showSuccessMsg: false,
        publishedId: null as string | null,
        _successTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      }
    },

    onLoad({ publishSuccess, publishedId, success }) {
      if (publishSuccess === 'true') this.showSuccessBar(publishedId)
      else if (success === '1') this.showSuccessBar()
      void this.loadData()
    },

    onReady() {
      if (feed.endsSplash) runtime.closeSplash()
    },

    onUnload() {
      clearTimeout(this._successTimer)
    },

    methods: {
      offlineCacheKey: () => feed.cacheKey,

      listFailureTexts: () => ({ log: `[${feed.tag}] 加载数据失败`, toast: '加载失败' }),

      /** Goes on to the next page when a whole one holds only what the tab leaves out. */
      async loadListPage(page: number, isRefresh: boolean): Promise<ListPage<Card> | null> {
        const request = this._listRequest
        if (feed.waitsForConsent && privacy.isUndecided()) await new Promise<void>(privacy.whenAgreed)
        if (request !== this._listRequest) return null

        const { code, data } = await feed.load(page, isRefresh ? '' : this.seed)
        if (code !== 0 || !data) return null

        const items = data.list ?? []
        const shown = items.filter((item) => !feed.leavesOut?.includes(item.typeid))
        const hasMore = Boolean(data.hasMore)
        const nextPage = Number(data.page ?? page) + 1
        if (items.length && !shown.length && hasMore) return this.loadListPage(nextPage, isRefresh)

        this.seed = data.seed || this.seed
        if (!hasMore) dialogs.toast('没有更多了', { duration: 1500 })
        return { rows: shown.map(feed.toCard), hasMore, nextPage }
      },

      showSuccessBar(publishedId?: string): void {
        this.publishedId = publishedId ?? null
        this.showSuccessMsg = true
        this._successTimer = setTimeout(() => (this.showSuccessMsg = false), SUCCESS_BAR_MS)
      },

      openPublished(): void {
        if (!this.publishedId) return

        this.showSuccessMsg = false
        void navigation.push(`${feed.published.route}?id=${this.publishedId}`)
      },

      getPublishSharePayload: (): PublishSharePayload => feed.published,
    },
  })

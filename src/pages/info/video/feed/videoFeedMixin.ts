import { defineComponent } from 'vue'
import { type FeedQuery, homeApi } from '@/api/home'
import { ContentType } from '@/api/records'
import type { Playlist, FeedSeed } from '@/components/feed/playlist'
import { logger } from '@/utils/logger'
import { withTimeout } from '@/utils/withTimeout'

/** Assumed number of videos per page, until the first page has loaded. */
const DEFAULT_PAGE_SIZE = 30
/** Maximum numbers of pages loaded in a row, by purpose. */
const MAX_PAGES_NEAR_HINT = 3
const MAX_PAGES_FROM_START = 4
const MAX_PAGES_FOR_NEXT = 3
/** Maximum wait for the position of the opened video. After that, a swipe follows a provisional order. */
const MAX_SEEK_WAIT_MS = 1500

type VideoKind = Pick<FeedQuery, 'pagetype' | 'istuijian'>

/** Order of the videos: continues the feed from which the player was opened. */
export const videoFeedMixin = defineComponent({
  data() {
    return {
      /** "feed": the video tab; "tuijian": the videos among the recommended posts. */
      videoFeedMode: 'tuijian' as 'tuijian' | 'feed',
      videoFeedOrder: {} as FeedSeed,
      /** The opened video, and its index in the list from which it was opened; -1: unknown. */
      videoFeedPinnedId: '',
      videoFeedHintIndex: -1,
      /** Ids in playing order, and the index of the video on screen. */
      videoFeed: [] as string[],
      videoFeedIndex: 0,
      /** Ids in the server's order. */
      videoFeedSource: [] as string[],
      /** The opened video has its final position. Until then it leads the feed. */
      videoFeedAligned: false,
      videoFeedPage: 0,
      videoFeedPageSize: DEFAULT_PAGE_SIZE,
      videoFeedHintStartPage: 0,
      videoFeedHasMore: true,
      videoFeedLoadPromise: null as Promise<number> | null,
      videoFeedSeekPromise: null as Promise<void> | null,
    }
  },

  computed: {
    atFirstVideo(): boolean {
      return this.videoFeedIndex === 0 && (this.videoFeedAligned || this.videoFeedHintIndex === 0)
    },
  },

  methods: {
    initVideoFeed(id: string, hint = '', feed = ''): void {
      const index = Math.trunc(Number(hint || -1))
      this.videoFeedMode = feed === 'video' ? 'feed' : 'tuijian'
      this.videoFeedPinnedId = id
      this.videoFeed = [id]
      this.videoFeedIndex = 0
      this.videoFeedHintIndex = index >= 0 && Number.isFinite(index) ? index : -1
      this.resetVideoFeedSequence(this._hintPage())
    },

    /** Continues the list from which the video was opened, after its loaded pages. */
    followVideoList({ ids, order, page, hasMore }: Playlist): void {
      this.videoFeedOrder = order
      this.appendVideoFeedItems(ids)
      this.videoFeedPage = page
      this.videoFeedHasMore = hasMore
    },

    /** Starts one page before the expected one, since the user may swipe back. */
    _hintPage(): number {
      return Math.max(0, Math.floor(this.videoFeedHintIndex / this.videoFeedPageSize) - 1)
    },

    resetVideoFeedSequence(page: number): void {
      this.videoFeedSource = []
      this.videoFeed = this._seenVideos()
      this.videoFeedPage = page
      this.videoFeedHintStartPage = page
      this.videoFeedHasMore = true
    },

    _seenVideos(): string[] {
      return this.videoFeed.slice(0, this.videoFeedIndex + 1)
    },

    /** Searches the feed for the opened video. Concurrent calls share one search. */
    async ensureVideoFeedSeeked(): Promise<void> {
      if (this.videoFeedAligned) return

      this.videoFeedSeekPromise ??= this.seekVideoFeedToPinned()
      await this.videoFeedSeekPromise
      if (!this.videoFeedSource.length) this.videoFeedSeekPromise = null // no network: the next call retries
    },

    async seekVideoFeedToPinned(): Promise<void> {
      if (this.videoFeedHintIndex >= 0) {
        await this._loadUntilAligned(MAX_PAGES_NEAR_HINT)
        const page = this._hintPage() // now with the real page size
        if (!this.videoFeedAligned && page !== this.videoFeedHintStartPage) {
          this.resetVideoFeedSequence(page)
          await this._loadUntilAligned(MAX_PAGES_NEAR_HINT)
        }
        if (!this.videoFeedAligned && this.videoFeedHintStartPage > 0) this.resetVideoFeedSequence(0)
      }
      await this._loadUntilAligned(MAX_PAGES_FROM_START)
      if (this.videoFeedSource.length) this.alignVideoFeed(true)
    },

    async _loadUntilAligned(pages: number): Promise<void> {
      for (let i = 0; i < pages && !this.videoFeedAligned && this.videoFeedHasMore; i++)
        await this.loadVideoFeedPage()
    },

    /** Resolves with the number of new videos; 0 also after an error. */
    loadVideoFeedPage(): Promise<number> {
      if (!this.videoFeedHasMore) return Promise.resolve(0)

      this.videoFeedLoadPromise ??= this._loadVideoFeedPage().finally(
        () => (this.videoFeedLoadPromise = null),
      )
      return this.videoFeedLoadPromise
    },

    async _loadVideoFeedPage(): Promise<number> {
      const isFeed = this.videoFeedMode === 'feed'
      const p = this.videoFeedPage
      try {
        const kind: VideoKind = isFeed
          ? { pagetype: 'video', istuijian: 0 }
          : { pagetype: 'all', istuijian: 1 }
        const { data } = await homeApi.getFeed({ p, ...kind, ...this.videoFeedOrder })
        if (!data) return 0

        if (this.videoFeedOrder.scene && data.seed) this.videoFeedOrder.seed = data.seed

        const videos = (data.list ?? []).filter(({ typeid }) => isFeed || typeid === ContentType.video)
        this.videoFeedPageSize = videos.length || this.videoFeedPageSize
        this.videoFeedPage = (data.page ?? p) + 1
        this.videoFeedHasMore = data.hasMore ?? videos.length > 0
        return this.appendVideoFeedItems(videos.map(({ lordid }) => String(lordid)))
      } catch (error) {
        logger.error('[video] 加载连续视频失败:', error)
        return 0
      }
    },

    appendVideoFeedItems(ids: string[]): number {
      const added = [...new Set(ids)].filter((id) => !this.videoFeedSource.includes(id))
      this.videoFeedSource.push(...added)
      this.videoFeed.push(...added.filter((id) => !this.videoFeed.includes(id)))
      if (added.length) this.alignVideoFeed()
      return added.length
    },

    /**
     * Moves the opened video, with those watched since, to its position in the feed. If no loaded page holds it,
     * the position is guessed; in the video tab, whose order is fixed, only by the last attempt.
     */
    alignVideoFeed(isLastAttempt = false): void {
      if (this.videoFeedAligned) return

      const [id, source] = [this.videoFeedPinnedId, this.videoFeedSource]
      if (!source.includes(id)) {
        if (this.videoFeedMode === 'feed' && !isLastAttempt) return
        source.splice(this.hintIndexInSource(), 0, id)
      }
      const seen = this._seenVideos()
      const index = source.indexOf(id)
      const before = source.slice(0, index).filter((other) => !seen.includes(other))
      const after = source.slice(index).filter((other) => !seen.includes(other))
      this.videoFeed = [...before, ...seen, ...after]
      this.videoFeedIndex += before.length
      this.videoFeedAligned = true
    },

    /** Expected index of the opened video among the loaded ones; the end if unknown. */
    hintIndexInSource(): number {
      const index = this.videoFeedHintIndex - this.videoFeedHintStartPage * this.videoFeedPageSize
      return this.videoFeedHintIndex < 0 || index < 0 ? this.videoFeedSource.length : index
    },

    /** Loads more pages if necessary, and tells whether a video follows. */
    async ensureNextVideo(): Promise<boolean> {
      await withTimeout(this.ensureVideoFeedSeeked(), MAX_SEEK_WAIT_MS, undefined)
      for (let i = 0; i < MAX_PAGES_FOR_NEXT && !this.videosAhead() && this.videoFeedHasMore; i++)
        await this.loadVideoFeedPage()
      return this.videosAhead() > 0
    },

    videosAhead(): number {
      return this.videoFeed.length - 1 - this.videoFeedIndex
    },

    ensureVideoFeedAhead(minimum = 3): void {
      if (this.videosAhead() < minimum) void this.loadVideoFeedPage()
    },

    /** Never removes the video on screen. */
    removeFromVideoFeed(id: string): void {
      const index = this.videoFeed.indexOf(id)
      if (index < 0 || index === this.videoFeedIndex) return

      this.videoFeed.splice(index, 1)
      if (index < this.videoFeedIndex) this.videoFeedIndex -= 1
    },

    putNextInVideoFeed(id: string): void {
      this.removeFromVideoFeed(id)
      this.videoFeed.splice(this.videoFeedIndex + 1, 0, id)
    },
  },
})

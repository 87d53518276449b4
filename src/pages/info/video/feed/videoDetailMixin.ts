import { defineComponent } from 'vue'
import { homeApi } from '@/api/home'
import type { FollowChange } from '@/components/marks/toggleMark'
import * as events from '@/platform/events'
import type { LordInteraction } from '@/utils/marks/listInteractionState'
import { onUnmount } from '@/utils/page/onUnmount'
import { readPrefetchedPostDetail } from '@/components/feed/videoRoute'
import { type VideoDetail, videoDetail } from './videoDetail'

/** Cache of the videos' details, and the id of the video on screen. */
export const videoDetailMixin = defineComponent({
  data() {
    return {
      lordId: '',
      videoDetailCache: {} as Record<string, VideoDetail>,
      videoDetailPromises: {} as Record<string, Promise<VideoDetail | null> | undefined>,
    }
  },

  computed: {
    /** The video on screen; null until it has loaded. */
    detail(): VideoDetail | null {
      return this.videoDetailCache[this.lordId] ?? null
    },

    pageTitle(): string {
      return this.detail?.title ?? ''
    },
  },

  created() {
    onUnmount(this, events.on('lord:interaction', this._onLordInteraction))
    onUnmount(this, events.on('user:follow', this._onFollow))
  },

  methods: {
    /** Deduplicates requests per video. Resolves with null if the post is missing. */
    getVideoDetail(id: string, isPreview = false): Promise<VideoDetail | null> {
      const cached = this.videoDetailCache[id]
      if (cached) return Promise.resolve(cached)

      this.videoDetailPromises[id] ??= this._loadVideoDetail(id, isPreview).finally(
        () => delete this.videoDetailPromises[id],
      )
      return this.videoDetailPromises[id]!
    },

    async _loadVideoDetail(id: string, isPreview: boolean): Promise<VideoDetail | null> {
      const prefetched = isPreview ? null : await readPrefetchedPostDetail(id)
      const post = prefetched ?? (await homeApi.getDetail(id, isPreview, { silent: true })).data
      if (!post) return null

      this.videoDetailCache[id] = videoDetail(id, post)
      return this.videoDetailCache[id]!
    },

    /** A like or favourite was changed, on this page or another. */
    _onLordInteraction({ lordId, kind, active, count }: LordInteraction): void {
      const video = this.videoDetailCache[lordId]
      if (!video) return

      if (kind === 'like') Object.assign(video, { isLiked: active, likeCount: count ?? video.likeCount })
      else Object.assign(video, { isCollected: active, collectCount: count ?? video.collectCount })
    },

    /** The user has followed an author, here or on their homepage. */
    _onFollow({ userId, follows }: FollowChange): void {
      for (const video of Object.values(this.videoDetailCache))
        if (video.author.userId === userId) video.isFollowed = follows
    },
  },
})

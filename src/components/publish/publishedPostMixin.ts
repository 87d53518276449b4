import { defineComponent } from 'vue'
import * as navigation from '@/platform/navigation'
import { imgCache } from '@/utils/media/imgCache'
import { logger } from '@/utils/logger'
import { firstImageUrl, resolveMediaUrl } from '@/utils/media/mediaUrl'
import { MISSING_PICTURE } from '@/utils/pictures'
import { openPage } from '@/utils/page/open'
import type { PublishSharePayload } from './publishShareMixin'
import { type ApiResponse, quietly } from '@/utils/request'
import { getUserInfo } from '@/utils/login/session'

/** How a page shows and shares the post that the user has just published. */
export interface PublishedPostOptions extends PublishSharePayload {
  /** Page of the post. */
  route: navigation.PagePath
  /** Loads the post for its cover. Without this method, the author's avatar is shown. */
  load?(id: string): Promise<ApiResponse<{ imgs: string }>>
}

const BAR_DURATION_MS = 5000
const PICTURE_WIDTH_PX = 40

/** State of the `PublishSuccessBar` after publishing. `publishShareMixin` adds sharing. */
export const publishedPostMixin = (options: PublishedPostOptions) =>
  defineComponent({
    data() {
      return {
        showSuccessMsg: false,
        publishedId: null as string | null,
        /** "" for the author's avatar. */
        currentCoverImage: options.load ? MISSING_PICTURE : '',
        _successTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      }
    },

    computed: {
      currentUserAvatar(): string {
        const user = getUserInfo()
        return resolveMediaUrl(user?.avatar || user?.imgurl)
      },

      publishedPicture(): string {
        const cover = this.currentCoverImage
        return cover ? imgCache.cachedCover(cover, PICTURE_WIDTH_PX) : this.currentUserAvatar
      },
    },

    onLoad({ publishSuccess, publishedId, cover, success }) {
      if (publishSuccess !== 'true' && success !== '1') return

      this.showSuccessMsg = true
      this._successTimer = setTimeout(() => (this.showSuccessMsg = false), BAR_DURATION_MS)
      if (!publishedId) return

      this.publishedId = publishedId
      if (options.load) void this.showCover(publishedId, navigation.decodeQueryValue(cover ?? ''))
    },

    onUnload() {
      clearTimeout(this._successTimer)
    },

    methods: {
      /** `knownPictures` come from the publishing form. Errors are quiet, because the post is published. */
      async showCover(id: string, knownPictures: string): Promise<void> {
        this.currentCoverImage = firstImageUrl(knownPictures, MISSING_PICTURE)
        try {
          const { data } = await quietly(() => options.load!(id))
          this.currentCoverImage = firstImageUrl(data?.imgs, this.currentCoverImage)
        } catch (error) {
          logger.warn('[published] 未取得封面', error)
        }
      },

      openPublished(): void {
        if (!this.publishedId) return

        this.showSuccessMsg = false
        void openPage(`${options.route}?id=${this.publishedId}`)
      },

      getPublishSharePayload(): PublishSharePayload {
        return { ...options, image: this.currentCoverImage }
      },
    },
  })

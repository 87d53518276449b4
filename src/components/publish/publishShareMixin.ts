/*
 * Builds the data for sharing a newly published post and opens the share sheet. The page supplies
 * `publishedId` and, through `getPublishSharePayload`, its own texts; gaps are filled from the
 * signed-in user and from defaults.
 */
import { defineComponent } from 'vue'
import type { PagePath } from '@/platform/navigation'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { getUserInfo } from '@/utils/login/session'
import type { ShareInfo } from '@/utils/sharer'
import { contentShareLink, type ShareKind } from '@/utils/sharer/links'
import { clientConfig } from '@/utils/clientConfig'

/** Share data of a new post. */
export interface PublishSharePayload {
  /**
   * Selects the kind of link and falls back to "txt", whereas `cardType` is passed on unchanged,
   * even if undefined.
   */
  hrefType?: ShareKind
  cardType?: string
  /** Page of the post, without a query. */
  route?: PagePath
  title?: string
  summary?: string
  image?: string
  authorName?: string
  authorAvatar?: string
}

/** Optional members of the page that the mixin uses. */
interface PublishShareHost {
  publishedId?: string | number | null
  /** Hides the message about the new post. */
  _successTimer?: ReturnType<typeof setTimeout>
  getPublishSharePayload?(): PublishSharePayload
}

/** Share sheet for a new post. */
export const publishShareMixin = defineComponent({
  data() {
    return { showShareSheet: false }
  },

  computed: {
    shareInfo(): ShareInfo {
      // The method is called without `this` below, which works because Vue binds component methods
      // to their instance. The fallbacks use `||`, so an empty string is replaced like a missing
      // value.
      const { publishedId: id, getPublishSharePayload } = this as PublishShareHost
      const payload = getPublishSharePayload?.() ?? {}
      const user = getUserInfo()
      return {
        title: payload.title || '我在柏舟发布了一条新内容',
        summary: payload.summary || '快来看看吧！',
        imageUrl: payload.image || '',
        href: id ? contentShareLink(payload.hrefType || 'txt', id) : clientConfig.site.url,
        cardLink: id && payload.route ? `${payload.route}?id=${id}` : '',
        type: payload.cardType,
        authorName: payload.authorName || user?.nickname || user?.username || '',
        authorAvatar: payload.authorAvatar || resolveMediaUrl(user?.avatar || user?.imgurl),
      }
    },
  },

  methods: {
    // Without its timer, the success message is not hidden while the user is sharing.
    openShareSheet(): void {
      clearTimeout((this as PublishShareHost)._successTimer)
      this.showShareSheet = true
    },
  },
})

import { defineComponent } from 'vue'
import * as events from '@/platform/events'
import type { PostPlaceholder } from '@/components/feed/postPlaceholder'
import { hasToggledSince, stateAfterToggle } from '@/components/marks/toggleMark'
import type { LordInteraction } from '@/utils/marks/listInteractionState'
import { currentUserId } from '@/utils/login/session'
import { coverRatios } from '@/utils/media/coverRatios'
import type { PagePath } from '@/platform/navigation'
import { onUnmount } from '@/utils/page/onUnmount'
import { parseTipInfo, type LinkedExhibition } from './linkedExhibition'
import {
  authorAvatarOf,
  authorIdOf,
  isAllowed,
  picturesOf,
  type PostRecord,
  publishTimeText,
  type Relation,
} from './record'
import { type ExhibitionInfo, exhibitionInfo, type PostBody, type PostSection, readBody } from './sections'

/** Settings in which post pages differ. */
export interface PostPageConfig {
  /** Log tag. */
  tag: string
  route: PagePath
  /** Used if the record has no type. */
  typeid?: number
  /** Shows no toast if changing a favourite fails. */
  collectsSilently: boolean
  /** Content type for share cards. */
  shareType: string
  /** Title for sharing a post that has none. */
  shareTitle: string
}

/** State of a post page: the post, the user's likes and follows, and what the author allows. */
export const postRecordMixin = defineComponent({
  data() {
    return {
      lordId: '',
      /** Comment that a notice is about. */
      firstCommentId: '',
      isPreview: false,
      accessDenied: false,
      /** Data of the tapped card, shown until the post has loaded. */
      placeholder: null as PostPlaceholder | null,
      /** `detail` comes from the server, no longer from the placeholder. */
      hasRecord: false,
      detail: {} as PostRecord,
      contentParagraphs: [] as PostBody['paragraphs'],
      customSections: [] as PostSection[],
      showInfo: null as ExhibitionInfo | null,
      tipExhibition: null as LinkedExhibition | null,
      isLiked: false,
      isCollected: false,
      isFollowed: false,
      likeCount: 0,
      collectCount: 0,
      commentTotal: 0,
    }
  },

  computed: {
    isAuthor(): boolean {
      const { addcode } = this.detail
      return Boolean(addcode) && String(addcode) === currentUserId()
    },

    relation(): Relation {
      const followsMe = Boolean(this.detail.authorFollowsMe)
      return { isAuthor: this.isAuthor, follows: this.isFollowed, followsMe }
    },

    canFollow(): boolean {
      return Boolean(this.detail.addcode) && !this.isFollowed && !this.isAuthor
    },

    canComment(): boolean {
      return isAllowed(this.detail.whocanping, this.relation)
    },

    canShare(): boolean {
      return isAllowed(this.detail.whocanzhuan, this.relation)
    },

    canDownload(): boolean {
      return (this.detail.allowdownload ?? 1) === 1
    },

    commentAuthorId(): string {
      return authorIdOf(this.detail)
    },

    pictures(): string[] {
      if (this.hasRecord) return picturesOf(this.detail.imgs)
      return this.placeholder?.img ? [this.placeholder.img] : []
    },

    /** Pictures above the text. Share cards show the first one. Pages may override this. */
    bannerImages(): string[] {
      return this.pictures
    },

    bannerRatio(): number {
      const { width, height } = this.detail
      if (width && height) return width / height
      return this.placeholder?.ratio ?? coverRatios.of(this.placeholder?.img ?? '') ?? 0
    },

    /** Empty while unknown, instead of the default avatar. */
    authorAvatar(): string {
      return this.hasRecord || this.detail.addimg ? authorAvatarOf(this.detail) : ''
    },

    publishTimeText(): string {
      return publishTimeText(this.detail)
    },
  },

  created() {
    onUnmount(this, events.on('lord:interaction', this._onLordInteraction))
  },

  methods: {
    pageConfig(): PostPageConfig {
      throw new Error('The page must override pageConfig()')
    },

    /** Fills the header, the cover, the title and the likes until the post has loaded. */
    showPlaceholder(placeholder: PostPlaceholder): void {
      this.placeholder = placeholder
      this.detail = { title: placeholder.title, addname: placeholder.nickname, addimg: placeholder.avatar }
      this.likeCount = placeholder.likeCount ?? 0
      this.isLiked = placeholder.isLiked ?? false
    },

    showRecord(post: PostRecord, requestedAt: number): void {
      const { author } = post
      this.hasRecord = true
      this.detail = author ? { ...post, addnamecity: author.location || author.addnamecity || '' } : post
      this.isPreview &&= this.isAuthor // any link can ask for a preview
      this.commentTotal ||= post.talk || post.commentCount || 0
      this._showMarks(post, requestedAt)

      const { paragraphs, sections } = readBody(post)
      this.contentParagraphs = paragraphs
      this.customSections = sections
      if (post.startdatastj) this.showInfo = exhibitionInfo(post.startdatastj)
      // A new object makes the card check the exhibition again.
      this.tipExhibition = parseTipInfo(post) ?? (this.tipExhibition && { ...this.tipExhibition })
    },

    /** Race condition: keeps likes, favourites and follows that have changed since the request. */
    _showMarks(post: PostRecord, requestedAt: number): void {
      if (!hasToggledSince('like', this.lordId, requestedAt)) {
        this.isLiked = Boolean(post.isdianzan)
        this.likeCount = post.laud || 0
      }
      if (!hasToggledSince('collect', this.lordId, requestedAt)) {
        this.isCollected = Boolean(post.isshoucang)
        this.collectCount = post.keepnum || post.collectCount || 0
      }
      if (!hasToggledSince('follow', post.addcode ?? '', requestedAt))
        this.isFollowed = Boolean(post.guanzhuta)
    },

    /** A like or favourite was changed here, or on the post's card elsewhere. */
    _onLordInteraction({ lordId, kind, ...change }: LordInteraction): void {
      if (lordId !== this.lordId) return

      if (kind === 'like') {
        const { active, count } = stateAfterToggle(change, { active: this.isLiked, count: this.likeCount })
        Object.assign(this, { isLiked: active, likeCount: count })
      } else {
        const { active, count } = stateAfterToggle(change, {
          active: this.isCollected,
          count: this.collectCount,
        })
        Object.assign(this, { isCollected: active, collectCount: count })
      }
    },
  },
})

import { defineComponent } from 'vue'
import * as events from '@/platform/events'
import { type PostPlaceholder } from '@/components/feed/postPlaceholder'
import { hasToggledSince, stateAfterToggle } from '@/components/marks/toggleMark'
import type { LordInteraction } from '@/utils/marks/listInteractionState'
import { currentUserId } from '@/utils/login/session'
import { coverRatios } from '@/utils/media/coverRatios'
import type { PagePath } from '@/platform/navigation'
import { onUnmount } from '@/utils/page/onUnmount'
import { parseTipInfo, type TipExhibition } from './linkedExhibition'
import {
  authorAvatarOf,
  authorIdOf,
  isAllowed,
  picturesOf,
  type PostRecord,
  publishTimeText,
  type Relation,
} from './record'
import { type ExhibitionInfo, exhibitionInfo, type PostSection, readBody } from './sections'

/** What tells one page of a post from another. */
export interface PostPageConfig {
  /** Names the page in the log. */
  tag: string
  route: PagePath
  /** What the post is when its record does not say. */
  typeid?: number
  /** A collect that fails is not worth a word. */
  collectsSilently: boolean
  /** The kind that cards name, and the title of a share without one. */
  shareType: string
  shareTitle: string
}

/** A post as its page shows it, the viewer's marks on it, and what its author lets the viewer do. */
export const postRecordMixin = defineComponent({
  data() {
    return {
      lordId: '',
      isPreview: false,
      accessDenied: false,
      /** What the tapped card knew of the post. */
      known: null as PostPlaceholder | null,
      /** The server has told `detail`; before that, the card did. */
      hasRecord: false,
      detail: {} as PostRecord,
      contentParagraphs: [] as string[],
      customSections: [] as PostSection[],
      showInfo: null as ExhibitionInfo | null,
      tipExhibition: null as TipExhibition | null,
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
      return this.known?.img ? [this.known.img] : []
    },

    /** What stands above the text, and for the post wherever it is shared. A page may choose otherwise. */
    bannerImages(): string[] {
      return this.pictures
    },

    bannerRatio(): number {
      const { width, height } = this.detail
      if (width && height) return width / height
      return this.known?.ratio ?? coverRatios.of(this.known?.img ?? '') ?? 0
    },

    /** Empty as long as nobody knows it. */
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
    postKind(): PostPageConfig {
      throw new Error('The page must override postKind()')
    },

    /** It is enough for the frame of the page. */
    showKnown(known: PostPlaceholder): void {
      this.known = known
      this.detail = { title: known.title, addname: known.nickname, addimg: known.avatar }
      this.likeCount = known.likeCount ?? 0
      this.isLiked = known.isLiked ?? false
    },

    /** Shows what the server told of the post when it was asked at `askedAt`. */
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
      this.tipExhibition = parseTipInfo(post) ?? (this.tipExhibition && { ...this.tipExhibition }) // to be checked again
    },

    /** What the user has changed since, or is changing, stands. */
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

    /** After a tap on this page, or on the post's card just before that opened it. */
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

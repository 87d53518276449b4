/*
 * Turns the id in a page's query into a shown post or a state that stands in its place. The page
 * opens with what a tapped card knew, if anything, and then asks the server; a reply sets the
 * marks, clears the old state, fills `detail` and the body, and ends with the visibility check.
 * Computed values derive rights, pictures and author data from `detail`, whose `lordid` is absent
 * while only card data is there. Each return to the page loads again, so these steps also run over
 * a post that is already on screen.
 */
import { defineComponent } from 'vue'
import { homeApi } from '@/api/home'
import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { resolveAvatar } from '@/utils/media/avatar'
import { coverRatios } from '@/utils/media/coverRatios'
import { checkVisibility, stateFromError } from '@/components/detailState/states'
import { detailStateMixin } from '@/components/detailState/detailStateMixin'
import { goBackOr } from '@/utils/page/goBack'
import { openExhibition, openUser } from '@/utils/page/open'
import { type KnownPost, takeKnownPost } from '@/components/feed/knownPosts'
import { logger } from '@/utils/logger'
import { recordView } from '@/utils/recordView'
import { currentUserId, isLoggedIn } from '@/utils/login/session'
import { parseTipInfo, type TipExhibition } from './linkedExhibition'
import { postMarksMixin } from './postMarksMixin'
import {
  authorIdOf,
  isAllowed,
  isPost,
  picturesOf,
  type PostRecord,
  publishTimeText,
  type Relation,
} from './record'
import { type ExhibitionInfo, exhibitionInfo, type PostSection, readBody } from './sections'

/** Loads a post for its page, decides whether the viewer may see it, and holds what the page shows of it. */
export const postDetailMixin = defineComponent({
  mixins: [postMarksMixin, detailStateMixin],

  data() {
    return {
      /** The first attempt to load has ended, whatever came of it. */
      detailLoaded: false,
      /** What the tapped card knew of the post. */
      known: null as KnownPost | null,
      contentParagraphs: [] as string[],
      customSections: [] as PostSection[],
      showInfo: null as ExhibitionInfo | null,
      tipExhibition: null as TipExhibition | null,
      commentTotal: 0,
      accessDenied: false,
      _pendingLoad: null as Promise<void> | null,
    }
  },

  computed: {
    pageTitle(): string {
      return this.detailState ? '' : (this.detail.title ?? '')
    },

    // The ids are compared as text, so an `addcode` of 7 matches the user id '7'. Without an
    // `addcode`, as with card data, nobody counts as the author.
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

    // `relation` reads `isFollowed`, so following the author changes this answer at once, without
    // a reload.
    canComment(): boolean {
      return isAllowed(this.detail.whocanping, this.relation)
    },

    canShare(): boolean {
      return isAllowed(this.detail.whocanzhuan, this.relation)
    },

    // A missing value counts as 1 and permits the download. The comparison is strict, so only the
    // number 1 passes.
    canDownload(): boolean {
      return (this.detail.allowdownload ?? 1) === 1
    },

    commentAuthorId(): string {
      return authorIdOf(this.detail)
    },

    // Card data carries no `lordid`, so until a record with one arrives the card's single picture
    // stands in.
    pictures(): string[] {
      const { lordid, imgs } = this.detail
      if (lordid) return picturesOf(imgs)
      return this.known?.img ? [this.known.img] : []
    },

    /** What stands above the text, and for the post wherever it is shared. A page may choose otherwise. */
    bannerImages(): string[] {
      return this.pictures
    },

    // A post of 1200 by 800 gives 1.5. A zero or missing side falls through to the card's ratio,
    // then to the one remembered for its picture, and finally to 0, which means unknown.
    bannerRatio(): number {
      const { width, height } = this.detail
      if (width && height) return width / height
      return this.known?.ratio ?? coverRatios.of(this.known?.img ?? '') ?? 0
    },

    authorAvatar(): string {
      const { addimg, imgurl } = this.detail
      return this.detailLoaded || addimg ? resolveAvatar(addimg, imgurl) : ''
    },

    publishTimeText(): string {
      return publishTimeText(this.detail)
    },
  },

  onLoad({ id, lordid, preview }) {
    this.lordId = id || lordid || ''
    // No request will follow without an id, so `detailLoaded` has to be set here.
    this.isPreview = preview === '1'
    if (!this.lordId) {
      this.setDetailState('invalid')
      this.detailLoaded = true
      return
    }

    this.known = takeKnownPost(this.lordId)
    if (this.known) this._beginWith(this.known)
    // The loading message is needed only when no card has filled the frame.
    void this.loadDetail(!this.known)
  },

  onShow() {
    // If the request from `onLoad` is still running, this joins it instead of sending another.
    if (this.lordId) void this.loadDetail(false)
  },

  methods: {
    /** It is enough for the frame of the page. */
    _beginWith(known: KnownPost): void {
      this.detail = { title: known.title, addname: known.nickname, addimg: known.avatar }
      this.likeCount = known.likeCount ?? 0
      this.isLiked = known.isLiked ?? false
    },

    /** One at a time: a second call joins the first. */
    loadDetail(showsLoading = true): Promise<void> {
      // The `showsLoading` of a joining call has no effect. Clearing the field once the load
      // settles, even after a failure, lets the next call fetch again.
      this._pendingLoad ??= this.loadDetailInner(showsLoading).finally(() => (this._pendingLoad = null))
      return this._pendingLoad
    },

    async loadDetailInner(showsLoading: boolean): Promise<void> {
      if (showsLoading) dialogs.showLoading('加载中...')
      // Taken before the request, so that a mark changed during the wait counts as newer than the
      // reply.
      const askedAt = Date.now()
      try {
        const { data } = await homeApi.getDetail(this.lordId, this.isPreview, { silent: true })
        if (isPost(data)) this.takeMarks(data, askedAt)
        // This stays inside the `try`, so an exception while showing the post is handled like a
        // failed request.
        this._showReply(data)
      } catch (error) {
        logger.error('加载详情失败:', error)
        this._onLoadFailed(error)
      }
      if (showsLoading) dialogs.hideLoading()
      this.detailLoaded = true
    },

    _showReply(post: PostRecord | null): void {
      const { tag, typeid } = this.postPage()
      if (!isPost(post)) {
        logger.warn(`[${tag}] API 未返回有效数据，请确认 lordId 是否正确`)
        return this.setDetailState('deleted')
      }

      // The old state must go first: `processDetailData` may set a new one for a hidden post, and
      // clearing later would erase it.
      this.clearDetailState()
      this.processDetailData(post)
      recordView(this.lordId, post.typeid || typeid, this.isPreview)
    },

    /** A short gap in the network takes nothing away from a reader. */
    _onLoadFailed(error: unknown): void {
      // Only a fetched post without a state over it is kept, and only for the general 'error'. A
      // more specific result, such as 'deleted', still replaces it.
      const isReading = Boolean(this.detail.lordid) && !this.detailState
      if (isReading && stateFromError(error, { isLoggedIn: isLoggedIn() }) === 'error') return

      if (!this.detail.lordid) this.detail = {}
      this.applyDetailError(error)
    },

    processDetailData(post: PostRecord): void {
      const { author } = post
      // The author's `location` wins over the author's `addnamecity`. `detail` must be assigned
      // before the next line, because `isAuthor` reads it.
      this.detail = author ? { ...post, addnamecity: author.location || author.addnamecity || '' } : post
      this.isPreview &&= this.isAuthor // any link can ask for a preview
      // A count above zero survives reloads: if the page has raised 3 to 7, a reply with 3 leaves
      // 7.
      this.commentTotal ||= post.talk || post.commentCount || 0

      const { paragraphs, sections } = readBody(post)
      this.contentParagraphs = paragraphs
      this.customSections = sections
      if (post.startdatastj) this.showInfo = exhibitionInfo(post.startdatastj)
      this.tipExhibition = parseTipInfo(post) ?? this.tipExhibition
      // Comes last because it needs the new `detail` and the final `isPreview`.
      this.checkAccessPermission()
    },

    checkAccessPermission(): void {
      const { blocked, type, desc } = checkVisibility(this.detail, { isPreview: this.isPreview })
      // Written on each check, so a post that becomes visible again loses the flag.
      this.accessDenied = blocked
      if (blocked) this.setDetailState(type, { desc })
    },

    goToUser(userId: Id): void {
      // The preview check comes first, so its message appears even when there is no user to open.
      if (!this.blockInPreview() && userId) void openUser(userId)
    },

    goToTipExhibition(): void {
      const id = this.tipExhibition?.id
      if (!this.blockInPreview() && id) void openExhibition(id)
    },

    goBack(): Promise<void> {
      return goBackOr()
    },
  },
})

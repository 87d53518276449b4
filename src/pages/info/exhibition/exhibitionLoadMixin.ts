/*
 * Loads the data of an exhibition's page and decides whether to show the record or a state such as
 * "deleted". `onLoad` starts the first load, and `onShow` later chooses between a full load and a
 * quiet refresh. Replies of both go through `_showReply`, which stores the record and settles the
 * preview mode before it checks access and fills the shown fields. `_viewerId` ties the data to a
 * user, and `authorLoaded` keeps `onShow` from acting before the first load has ended.
 */
import { defineComponent } from 'vue'
import { exhibitionApi, type ExhibitionFacts } from '@/api/exhibition'
import { ContentType, type Review } from '@/api/records'
import type { Suggestion } from '@/components/detailPage/SuggestionGrid.vue'
import { detailStateMixin } from '@/components/detailState/detailStateMixin'
import { checkVisibility, stateFromExhibition } from '@/components/detailState/states'
import { type PostPlaceholder, takePostPlaceholder } from '@/components/feed/postPlaceholder'
import { hasToggledSince } from '@/components/marks/toggleMark'
import { logger } from '@/utils/logger'
import { currentUserId } from '@/utils/login/session'
import { firstImageUrl } from '@/utils/media/mediaUrl'
import { loadSecondary } from '@/utils/offline/loadSecondary'
import { goBackOr } from '@/utils/page/goBack'
import { dropFromLists } from '@/utils/marks/nolike'
import { recordView } from '@/utils/marks/recordView'
import { htmlParagraphs, type HtmlParagraph } from '@/utils/text/htmlParagraphs'
import { POST_STATE } from '#shared/states'
import { picturesOf } from '../post/record'
import { type ExhibitionRecord, formatNum, isExhibition, type Organiser } from './record'

/** Loads an exhibition and recommended ones, or shows why the user can't see it. */
export const exhibitionLoadMixin = defineComponent({
  mixins: [detailStateMixin],

  data() {
    return {
      lordid: 0,
      isPreview: false,
      isOfflinePreview: false,
      /** The first load has ended, successfully or not. */
      authorLoaded: false,
      /** Data of the tapped card, shown until the exhibition has loaded. */
      placeholder: null as PostPlaceholder | null,
      detail: {} as ExhibitionRecord,
      show: {} as Partial<ExhibitionFacts>,
      author: {} as Organiser,
      reviews: [] as Review[],
      reviewCount: 0,
      avgScore: 0 as number | string,
      bannerImgs: [] as string[],
      paragraphs: [] as HtmlParagraph[],
      guessLike: [] as Suggestion[],
      /** Id of the user for whom the exhibition was loaded. */
      _viewerId: '',
      _pendingLoad: null as Promise<void> | null,
    }
  },

  computed: {
    authorId(): string {
      return String(this.detail.addcode || this.author.userid || '')
    },

    isAuthor(): boolean {
      // An unknown author gives '', which must not match an empty user id.
      return this.authorId !== '' && this.authorId === currentUserId()
    },
  },

  watch: {
    detailState(state: string): void {
      if (state === 'deleted') dropFromLists(String(this.lordid))
    },
  },

  onLoad({ id, preview, offline }) {
    // A missing or non-numeric id becomes 0 and ends in the state "invalid" without a request;
    // "12abc" is read as 12.
    this.lordid = parseInt(id) || 0
    this.isPreview = preview === '1'
    this.isOfflinePreview = this.isPreview && offline === '1'
    if (this.lordid <= 0) return this.setDetailState('invalid')

    this.placeholder = takePostPlaceholder(this.lordid)
    void this.initPage()
  },

  /** Reloads on return: dates and place may have changed, and access and likes depend on the user. */
  onShow() {
    // Showing the page for the first time also runs this hook, while the first load is still under
    // way.
    if (this.lordid <= 0 || !this.authorLoaded) return
    // A page that shows a state, or data of another user, needs the full load with its error
    // handling. Otherwise a refresh keeps the content if the request fails.
    if (this.detailState || this._viewerId !== currentUserId()) void this.loadDetail()
    else void this.refreshDetail()
  },

  methods: {
    async initPage(): Promise<void> {
      await Promise.all([loadSecondary(this, this.loadGuessLike), this.loadDetail()])
      // Checked after both requests, because the recommendations may arrive later than the state
      // that rules them out.
      if (this.detailState) this.guessLike = []
    },

    reloadForOfflineRetry(): Promise<void> {
      return this.initPage()
    },

    /** Deduplicates requests: a second call joins the first. */
    loadDetail(): Promise<void> {
      // Cleared when the request ends, so the next call sends a new one instead of getting the old
      // result.
      this._pendingLoad ??= this._loadDetailOnce().finally(() => (this._pendingLoad = null))
      return this._pendingLoad
    },

    async _loadDetailOnce(): Promise<void> {
      // Set before the request, so a refresh still running for the former user can tell that its
      // reply is outdated.
      this._viewerId = currentUserId()
      try {
        const { data } = await exhibitionApi.getDetail(this.lordid, this.isPreview, { silent: true })
        this._showReply(data)
        // Only an exhibition that is actually shown counts as viewed.
        if (!this.detailState) recordView(this.lordid, ContentType.exhibition, this.isPreview)
      } catch (error) {
        logger.error('加载展会详情失败', error)
        this.applyDetailError(error)
      }
      // Also set after a failure; otherwise `onShow` would never try again.
      this.authorLoaded = true
    },

    /** Revalidation: updates the shown exhibition. Failures are ignored, unless the exhibition is gone. */
    async refreshDetail(): Promise<void> {
      const viewer = this._viewerId
      // Taken before the request, so a mark changed while it is under way counts as newer than the
      // reply.
      const requestedAt = Date.now()
      try {
        const { data } = await exhibitionApi.getDetail(this.lordid, this.isPreview, { silent: true })
        if (viewer === this._viewerId) this._showReply(data && { ...data, ...this._marksSince(requestedAt) })
      } catch (error) {
        logger.log('展会详情刷新失败', error)
        this.showIfGone(error)
      }
    },

    /** Race condition: the user's marks that have changed since the request. Only this page changes `isGoend`. */
    _marksSince(time: number): Partial<ExhibitionRecord> {
      const { isLike, laud, isCollect, lick, isGoend, goend, isFollow } = this.detail
      // Spreading `false` adds nothing, so an unchanged mark takes the server's value. If the user
      // taps "like" during the request, `isLike` and `laud` of the page win over the reply.
      return {
        isGoend,
        goend,
        ...(hasToggledSince('like', this.lordid, time) && { isLike, laud }),
        ...(hasToggledSince('collect', this.lordid, time) && { isCollect, lick }),
        ...(hasToggledSince('follow', this.authorId, time) && { isFollow }),
      }
    },

    _showReply(record: ExhibitionRecord | null): void {
      this.clearDetailState()
      if (!isExhibition(record)) return this.setDetailState('deleted')

      // `isAuthor` is computed from `detail` and `author`, so both must be set before the preview
      // mode is settled.
      this.detail = record
      this.author = record.author ?? {}
      this.isPreview &&= this.isAuthor // any link can ask for a preview
      this.isOfflinePreview =
        this.isPreview && (this.isOfflinePreview || Number(record.statusid) === POST_STATE.offline)
      // The record's own state comes before its visibility. Either one returns early, so the
      // banner, reviews and text aren't filled from a record that the user can't see.
      const state = stateFromExhibition(record, { isPreview: this.isPreview })
      if (state) return this.setDetailState(state)

      const { blocked, type, desc } = checkVisibility(record, { isPreview: this.isPreview })
      if (blocked) return this.setDetailState(type, { desc })

      this._showRecord(record)
    },

    _showRecord({ show, reviews, reviewCount, avgScore, imgs, content }: ExhibitionRecord): void {
      // Missing fields are reset to empty values, so a reload leaves nothing of the former record
      // behind.
      this.show = show ?? {}
      this.reviews = reviews ?? []
      this.reviewCount = reviewCount ?? 0
      this.avgScore = avgScore ?? 0
      this.bannerImgs = picturesOf(imgs)
      this.paragraphs = htmlParagraphs(content)
    },

    async loadGuessLike(): Promise<void> {
      const { data } = await exhibitionApi.getRecommend(this.lordid)
      this.guessLike = (Array.isArray(data) ? data : []).map(({ lordid, imgs, title, lick }) => ({
        id: lordid,
        cover: firstImageUrl(imgs),
        name: title,
        note: `${formatNum(lick)}人正在关注`,
      }))
    },

    goBack(): Promise<void> {
      return goBackOr()
    },
  },
})

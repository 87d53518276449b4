/*
 * Fetches the post named in the page's query and either shows it or sets a state in its place. A
 * card's placeholder may fill the page first; then a valid reply goes to `showRecord` and on to
 * the visibility check, while errors go to `_onLoadFailed`. The post's own fields live in
 * `postRecordMixin`, whose `hasRecord` decides whether a failed reload may leave the page as it
 * is.
 */
import { defineComponent } from 'vue'
import { homeApi } from '@/api/home'
import { detailStateMixin } from '@/components/detailState/detailStateMixin'
import { checkVisibility, stateFromError } from '@/components/detailState/states'
import { takePostPlaceholder } from '@/components/feed/postPlaceholder'
import * as dialogs from '@/platform/dialogs'
import { logger } from '@/utils/logger'
import { isLoggedIn } from '@/utils/login/session'
import { goBackOr } from '@/utils/page/goBack'
import { dropFromLists } from '@/utils/marks/nolike'
import { recordView } from '@/utils/marks/recordView'
import { postRecordMixin } from './postRecordMixin'
import { isPost, type PostRecord } from './record'

/** Loads the post of a page, or shows why the user can't see it. */
export const postLoadMixin = defineComponent({
  mixins: [postRecordMixin, detailStateMixin],

  data() {
    return {
      /** The first load has ended, successfully or not. */
      detailLoaded: false,
      _pendingLoad: null as Promise<void> | null,
      _isLoadingShown: false,
    }
  },

  computed: {
    pageTitle(): string {
      return this.detailState ? '' : (this.detail.title ?? '')
    },
  },

  onLoad({ id, lordid, preview, comment = '' }) {
    this.lordId = id || lordid || ''
    this.firstCommentId = comment
    this.isPreview = preview === '1'
    // An empty `lordId` also keeps `onShow` from loading, so the 'invalid' state stays.
    if (!this.lordId) {
      this.setDetailState('invalid')
      this.detailLoaded = true
      return
    }

    const placeholder = takePostPlaceholder(this.lordId)
    if (placeholder) this.showPlaceholder(placeholder)
    void this.loadDetail(!placeholder)
  },

  onShow() {
    if (this.lordId) void this.loadDetail(false)
  },

  /** If the user leaves early, the loading message must not stay on the page below. */
  onUnload() {
    this._endLoading()
  },

  methods: {
    reloadForOfflineRetry(): Promise<void> {
      return this.loadDetail()
    },

    /** Deduplicates requests: a second call joins the first. */
    loadDetail(showsLoading = true): Promise<void> {
      // A joining call shares the promise and its `showsLoading` is ignored. The field is cleared
      // after success and failure alike, so a later call sends a new request.
      this._pendingLoad ??= this.loadDetailInner(showsLoading).finally(() => (this._pendingLoad = null))
      return this._pendingLoad
    },

    async loadDetailInner(showsLoading: boolean): Promise<void> {
      if (showsLoading) {
        this._isLoadingShown = true
        dialogs.showLoading('加载中...')
      }
      // Must precede the request: `showRecord` compares it with the time of the user's own
      // changes.
      const requestedAt = Date.now()
      try {
        const { data } = await homeApi.getDetail(this.lordId, this.isPreview, { silent: true })
        this._showReply(data, requestedAt)
      } catch (error) {
        logger.error('加载详情失败:', error)
        this._onLoadFailed(error)
      }
      this._endLoading()
      this.detailLoaded = true
    },

    // Hides only a message this page has put up, and only once. After `onUnload` the flag is
    // false, so a request that ends later can't hide the message of another page.
    _endLoading(): void {
      if (this._isLoadingShown) dialogs.hideLoading()
      this._isLoadingShown = false
    },

    _showReply(post: PostRecord | null, requestedAt: number): void {
      if (!isPost(post)) {
        logger.warn(`[${this.pageConfig().tag}] API 未返回有效数据，请确认 lordId 是否正确`)
        return this.setDetailState('deleted')
      }

      // Clearing comes before the visibility check, which would otherwise lose the state it sets.
      this.clearDetailState()
      this.showRecord(post, requestedAt)
      // Runs after `showRecord`, which ends the preview for anyone but the author; a hidden post
      // would otherwise be judged as a preview.
      this.checkAccessPermission()
      recordView(this.lordId, post.typeid || this.pageConfig().typeid, this.isPreview)
    },

    /** Network and server errors don't replace a post that is already shown. */
    _onLoadFailed(error: unknown): void {
      // With a state already on screen there is nothing to protect, so any error is then applied.
      const isReading = this.hasRecord && !this.detailState
      if (isReading && stateFromError(error, { isLoggedIn: isLoggedIn() }) === 'error') return

      // Drops the placeholder's title and author, which no server reply has confirmed.
      if (!this.hasRecord) this.detail = {}
      if (this.applyDetailError(error) === 'deleted') dropFromLists(this.lordId)
    },

    checkAccessPermission(): void {
      const { blocked, type, desc } = checkVisibility(this.detail, { isPreview: this.isPreview })
      this.accessDenied = blocked
      if (blocked) this.setDetailState(type, { desc })
    },

    goBack(): Promise<void> {
      return goBackOr()
    },
  },
})

import { defineComponent } from 'vue'
import { activityApi } from '@/api/activity'
import { ContentType } from '@/api/records'
import { detailStateMixin } from '@/components/detailState/detailStateMixin'
import { stateFromActivity } from '@/components/detailState/states'
import * as events from '@/platform/events'
import { logger } from '@/utils/logger'
import { currentUserId } from '@/utils/login/session'
import { hasToggledSince } from '@/components/marks/toggleMark'
import { recordView } from '@/utils/marks/recordView'
import { onUnmount } from '@/utils/page/onUnmount'
import { refreshWhenStale } from '@/utils/page/refreshWhenStale'
import { ApiError } from '@/utils/request'
import { coalesced } from '@/utils/request/coalesced'
import { ACTIVITY_STATE } from '#shared/states'
import { type ActivityRecord, organiserIdOf, type ShownActivity, shownActivity } from './activityRecord'
import { viewerLocationMixin } from './viewerLocationMixin'

const MAX_RETRIES = 2
const RETRY_DELAY_MS = 1000

/** Loads the activity of a page, or sets the state that explains why it can't be shown. */
export const activityLoadMixin = defineComponent({
  mixins: [detailStateMixin, viewerLocationMixin],

  data() {
    return {
      activityId: '',
      /** The organiser previews their own activity, which blocks its actions. */
      isPreview: false,
      isOfflinePreview: false,
      detail: null as ShownActivity | null,
      /** Guards against race conditions: the reply to an older request is dropped. */
      _latestDetailRequest: 0,
    }
  },

  created() {
    const refresh = async () => this.detail && !this.detailState && this.refreshDetail()
    onUnmount(this, refreshWhenStale(this, refresh))
    onUnmount(this, events.on('bz:order-changed', coalesced(refresh))) // places may have been taken or cancelled
  },

  onLoad({ id, preview, offline }) {
    this.activityId = id ?? ''
    this.isPreview = preview === '1'
    this.isOfflinePreview = this.isPreview && offline === '1'
    if (!this.activityId) return this.setDetailState('invalid')

    void this.addDistances(this.loadDetail(), () => !this.detailState && this.refreshDetail())
  },

  /**
   * Reloads on return: after a login the user may see more and has marks of their own, and places may have been taken
   * or cancelled elsewhere.
   */
  onShow() {
    if (!this.activityId || !this._latestDetailRequest) return
    if (this.detailState) void this.loadDetail()
    else if (this.detail) void this.refreshDetail()
  },

  beforeUnmount() {
    this._latestDetailRequest += 1
  },

  methods: {
    reloadForOfflineRetry(): Promise<void> {
      return this.loadDetail()
    },

    async loadDetail(retries = MAX_RETRIES): Promise<void> {
      const request = ++this._latestDetailRequest
      this.clearDetailState()
      for (let attempt = 1; request === this._latestDetailRequest; attempt++) {
        try {
          const requestedAt = Date.now()
          const record = await this._requestDetail()
          if (request === this._latestDetailRequest) this._showDetail(record, requestedAt)
          return
        } catch (error) {
          logger.error(`[activeinfo] 加载详情失败(attempt ${attempt}):`, error)
          if (request !== this._latestDetailRequest) return
          // Retrying doesn't help if the server itself has refused.
          if (error instanceof ApiError || attempt > retries) return void this.applyDetailError(error)
          await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS * attempt))
        }
      }
    },

    /** Revalidation: updates the shown activity. Failures are ignored, unless the activity is gone. */
    async refreshDetail(): Promise<void> {
      const request = ++this._latestDetailRequest
      const requestedAt = Date.now()
      try {
        const record = await this._requestDetail()
        if (request === this._latestDetailRequest && record?.id && !this._stateOf(record))
          this._showRecord(record, requestedAt)
      } catch (error) {
        logger.log('[activeinfo] 静默刷新失败', error)
        if (request === this._latestDetailRequest) this.showIfGone(error)
      }
    },

    async _requestDetail(): Promise<ActivityRecord | null> {
      const { data } = await activityApi.getDetail(this.activityId, this.locationQuery(), { silent: true })
      return data
    },

    _showDetail(record: ActivityRecord | null, requestedAt: number): void {
      if (!record?.id) return this.setDetailState('deleted')

      const isOwn = organiserIdOf(record) !== '' && organiserIdOf(record) === currentUserId()
      const statusId = Number(record.statusId ?? ACTIVITY_STATE.public)
      this.isPreview = isOwn && (this.isPreview || statusId !== ACTIVITY_STATE.public) // any link can have `preview=1`
      this.isOfflinePreview = this.isPreview && (this.isOfflinePreview || statusId === ACTIVITY_STATE.offline)
      const state = this._stateOf(record)
      if (state) return this.setDetailState(state)

      recordView(this.activityId, ContentType.activity, this.isPreview)
      this._showRecord(record, requestedAt)
    },

    _stateOf(record: ActivityRecord): ReturnType<typeof stateFromActivity> {
      const { state, statusId, addcode, author } = record
      return stateFromActivity({ state, statusId, addcode, author }, { isPreview: this.isPreview })
    },

    /** Keeps marks that the user has changed since the request was sent. */
    _showRecord(record: ActivityRecord, requestedAt: number): void {
      const [shown, detail] = [this.detail, shownActivity(record)]
      if (shown && hasToggledSince('collect', this.activityId, requestedAt)) {
        detail.iWished = shown.iWished
        detail.wishCount = shown.wishCount
      }
      if (shown && hasToggledSince('follow', detail.authorId, requestedAt))
        detail.isFollowed = shown.isFollowed
      this.detail = detail
    },
  },
})

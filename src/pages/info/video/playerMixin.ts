import { defineComponent, markRaw } from 'vue'
import { ContentType } from '@/api/records'
import { detailStateMixin } from '@/components/detailState/detailStateMixin'
import { takePostPlaceholder } from '@/components/feed/postPlaceholder'
import { takePlaylist } from '@/components/feed/playlist'
import * as dialogs from '@/platform/dialogs'
import { onMeteredChange } from '@/platform/meteredNetwork'
import { logger } from '@/utils/logger'
import { onReconnect } from '@/utils/offline/onReconnect'
import { dropFromLists } from '@/utils/marks/nolike'
import { recordView } from '@/utils/marks/recordView'
import { msSince } from '@/utils/msSince'
import { onUnmount } from '@/utils/page/onUnmount'
import { navBarColorMixin } from '@/utils/page/navBarColor'
import { MINUTE_MS } from '#shared/durations'
import { panelsMixin } from './panels/panelsMixin'
import { danmakuMixin } from './danmaku/danmakuMixin'
import { landscapeMixin } from './landscape/landscapeMixin'
import { type VideoSource, playbackMixin } from './stage/playbackMixin'
import { playerFrameMixin } from './playerFrameMixin'
import { preloadNear, prewarmNext } from './feed/nearVideos'
import { refusalOf } from './feed/refusals'
import { offsetOf, swipeOf, type Travel } from './touch/swipe'
import type { PlayerVariant } from './variant'
import type { VideoDetail } from './feed/videoDetail'
import { videoDetailMixin } from './feed/videoDetailMixin'
import { videoFeedMixin } from './feed/videoFeedMixin'
import { VideoPreloader } from './feed/VideoPreloader'
import { type Direction, switchByVideoSwipe } from './feed/videoSwitch'

const BACKGROUND = '#0D0D14'
/** Space on each side of the progress bar. */
const PROGRESS_INSET_PX = 16
const ERROR_TOAST_INTERVAL_MS = MINUTE_MS
/** Delay before preloading: short during steady playback, long while the video itself needs the network. */
const PRELOAD_DELAY_MS = 2500
const MAX_PRELOAD_DELAY_MS = 12_000

/** Short-video player: shows one video at a time, and switches by swipes. */
export const playerMixin = (variant: PlayerVariant) =>
  defineComponent({
    mixins: [
      detailStateMixin,
      navBarColorMixin(BACKGROUND),
      playerFrameMixin(variant),
      videoDetailMixin,
      videoFeedMixin,
      playbackMixin(variant),
      panelsMixin(variant),
      landscapeMixin,
      danmakuMixin(variant),
    ],

    data() {
      return {
        /** Direction of a swipe whose video is still loading; 0: none. */
        videoSwipePending: 0 as Direction | 0,
        /** Offset of the video under a swiping finger, in px. */
        videoSwipeOffset: 0,
        videoSwipeTracking: false,
        /** Animation of a new video: enters from below (1) or from above (-1); 0: none. */
        videoSwipeArrival: 0 as Direction | 0,
        _preloader: markRaw(
          new VideoPreloader({ load: this.getVideoDetail, keepsFiles: variant.preloadsFiles }),
        ),
        _preloadTimer: undefined as ReturnType<typeof setTimeout> | undefined,
        /** Guards against race conditions: number of the latest switch to another video. */
        _latestSwitchRequest: 0,
        _viewedIds: markRaw(new Set<string>()),
        _lastErrorToast: { id: '', at: 0 },
      }
    },

    computed: {
      /** The page for its components. */
      self(): PlayerPage {
        return this as unknown as PlayerPage
      },

      /** In landscape mode, most panels open beside the video, which makes room for them. */
      isBesidePanel(): boolean {
        const isAtSide = this.openPanel && !['comments', 'danmaku'].includes(this.openPanel)
        return this.isLandscape && Boolean(isAtSide)
      },

      /** An open panel doesn't stop a video, but keeps the next one from starting. */
      mayPlay(): boolean {
        return !this.isHidden && !this.isPaused && (this.isPlaying || !this.anyPanelOpen)
      },

      /** From now on, the next video may use the network. */
      videoHasBegun(): boolean {
        return this.currentTime > 0
      },

      playsSteadily(): boolean {
        return this.isPlaying && this.videoFrameShown && !this.videoBuffering
      },

      canSwipe(): boolean {
        return !this.isHidden && !this.isLandscape && !this.anyPanelOpen && !this.detailState
      },
    },

    watch: {
      /** Portrait and landscape have different panels. */
      isLandscape(): void {
        if (!this.panelStays) this.closeActivePanel()
        this.panelStays = false
      },

      videoFailed(isFailed: boolean): void {
        if (isFailed) this.showErrorToast()
      },

      videoHasBegun(hasBegun: boolean): void {
        if (hasBegun) void prewarmNext(this.self)
      },

      canSwipe(canSwipe: boolean): void {
        if (canSwipe) return

        this.settleVideoSwipe()
        this.cancelProgressDrag()
      },

      playsSteadily(isSteady: boolean): void {
        this._preloader.setPaused(this.videoBuffering)
        if (variant.preloadsFiles) this.preloadLater(isSteady ? PRELOAD_DELAY_MS : MAX_PRELOAD_DELAY_MS)
      },
    },

    created() {
      onUnmount(
        this,
        onReconnect(this, () => this.detailState === 'error' && this.reloadForOfflineRetry()),
      )
      onUnmount(this, onMeteredChange(this.restartPreloading))
    },

    onLoad({ id, lordid, feedIndex, feed }) {
      this.lordId = id || lordid || ''
      if (!this.lordId) return this.setDetailState('invalid')

      Object.assign(this.activeSlot, {
        lordId: this.lordId,
        cover: takePostPlaceholder(this.lordId)?.img ?? '',
      })
      this.initVideoFeed(this.lordId, feedIndex, feed)
      const list = takePlaylist(this.lordId)
      if (list) this.followVideoList(list)
      void this.loadVideoData()
    },

    onShow() {
      if (this.detailState && this.lordId) this.reloadForOfflineRetry()
      else if (this.detail) this.preloadLater(MAX_PRELOAD_DELAY_MS)
    },

    onHide() {
      this._preloader.stop()
    },

    /** System back closes the danmaku input; in landscape mode first any panel, then full screen. */
    onBackPress() {
      if (!this.isLandscape && this.openPanel !== 'danmaku') return false

      if (this.openPanel) this.closeActivePanel()
      else void this.exitFullscreen()
      return true
    },

    onUnload() {
      clearTimeout(this._preloadTimer)
      this._preloader.dispose()
    },

    methods: {
      reloadForOfflineRetry(): void {
        delete this.videoDetailCache[this.lordId]
        this.clearDetailState()
        void this.loadVideoData()
      },

      async loadVideoData(): Promise<void> {
        const id = this.lordId
        try {
          const video = await this.getVideoDetail(id, this.isPreview)
          if (this.videoPageClosed || id !== this.lordId) return

          const refusal = refusalOf(video, this.isPreview)
          if (refusal) this.setDetailState(refusal.type, { desc: refusal.desc })
          else this.showVideo(video!)
        } catch (error) {
          logger.error('加载视频失败:', error)
          if (id === this.lordId && this.applyDetailError(error) === 'deleted') dropFromLists(id)
        }
      },

      showVideo(video: VideoDetail): void {
        this.lordId = video.id
        this.playSource(this.sourceOf(video))
        this.preloadLater(variant.preloadsFiles ? MAX_PRELOAD_DELAY_MS : 0)
        if (this._viewedIds.has(video.id)) return

        this._viewedIds.add(video.id)
        recordView(video.id, ContentType.video, this.isPreview)
      },

      /** A cover that is already on screen stays: another one would be black until it has loaded. */
      sourceOf({ id, videoUrl, coverImage, ...size }: VideoDetail): VideoSource {
        const src = this._preloader.pathOf(id) || videoUrl
        const shown = this.videoSlots.find(({ lordId }) => lordId === id)
        const { width, height } = size.width || !shown ? size : shown
        return { lordId: id, src, remoteSrc: videoUrl, cover: shown?.cover || coverImage, width, height }
      },

      preloadLater(ms: number): void {
        clearTimeout(this._preloadTimer)
        this._preloadTimer = setTimeout(() => void preloadNear(this.self), ms)
      },

      /** The user has moved between Wi-Fi and mobile data, which allow different preloading. */
      restartPreloading(): void {
        this._preloader.stop()
        this.preloadLater(MAX_PRELOAD_DELAY_MS)
      },

      /** `x` is a position on the page: dragging works anywhere, not only on the bar. */
      dragProgressTo(x: number): void {
        const width = this.systemInfo.windowWidth - 2 * PROGRESS_INSET_PX
        this.dragProgress(((x - PROGRESS_INSET_PX) / width) * 100)
      },

      followVideoSwipe(travel: Travel): void {
        if (!this.canSwipe) return

        this.videoSwipeTracking = true
        this.videoSwipeOffset = travel.dy > 0 && this.atFirstVideo ? 0 : offsetOf(travel)
      },

      settleVideoSwipe(): void {
        this.videoSwipeTracking = false
        this.videoSwipeOffset = 0
      },

      endVideoSwipe(travel: Travel): void {
        const direction = this.canSwipe ? swipeOf(travel) : 0
        this.settleVideoSwipe()
        if (direction) void switchByVideoSwipe(this.self, direction)
      },

      /** The file is on the device, or a player has loaded the video. */
      isVideoLoaded(id: string): boolean {
        return (
          Boolean(this._preloader.pathOf(id)) ||
          this.videoSlots.some((slot) => slot.lordId === id && slot.ready)
        )
      },

      showErrorToast(): void {
        const { id, at } = this._lastErrorToast
        const isRecent = id === this.lordId && msSince(at) < ERROR_TOAST_INTERVAL_MS
        if (isRecent || this.isHidden || this.anyPanelOpen) return

        this._lastErrorToast = { id: this.lordId, at: Date.now() }
        dialogs.toast('视频加载失败，请重试')
      },
    },
  })

/** The player's page, as its components see it. */
export interface PlayerPage extends InstanceType<ReturnType<typeof playerMixin>> {}

import { defineComponent, markRaw } from 'vue'
import { ContentType } from '@/api/records'
import { detailStateMixin } from '@/components/detailState/detailStateMixin'
import { takeKnownPost } from '@/components/feed/knownPosts'
import { takeVideoList } from '@/components/feed/videoLists'
import * as dialogs from '@/platform/dialogs'
import { logger } from '@/utils/logger'
import { networkState } from '@/utils/offline/networkState'
import { onNetworkReturn } from '@/utils/offline/offlineDisplay'
import { recordView } from '@/utils/marks/recordView'
import { endWith } from '@/utils/page/endWith'
import { navBarColorMixin } from '@/utils/page/navBarColor'
import { panelsMixin } from './panels/panelsMixin'
import { danmakuMixin } from './danmaku/danmakuMixin'
import { landscapeMixin } from './landscape/landscapeMixin'
import { type Film, playbackMixin } from './stage/playbackMixin'
import { playerFrameMixin } from './playerFrameMixin'
import { goneText, refusalOf } from './feed/refusals'
import { offsetOf, swipeOf, type Travel } from './touch/swipe'
import type { PlayerVariant } from './variant'
import type { VideoDetail } from './feed/videoDetail'
import { videoDetailMixin } from './feed/videoDetailMixin'
import { videoFeedMixin } from './feed/videoFeedMixin'
import { VideoPreloads } from './feed/videoPreloads'

const BACKGROUND = '#0D0D14'
/** Left and right of the progress bar. */
const PROGRESS_INSET_PX = 16
const ERROR_TOAST_PAUSE_MS = 60_000
/** Videos in a row that may turn out to be gone, or not for this viewer, before a swipe gives up. */
const MOST_REFUSED = 3
/** Preloading leaves the network to the video on screen until that plays steadily, but not for ever. */
const STEADY_MS = 2500
const PRELOAD_LATEST_MS = 12_000
const PRELOADED_AHEAD = 5

/** The short-video player: one video on screen, and the way to the next. */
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
        /** Where the viewer has swiped, to a video that is not there yet; 0: nowhere. */
        videoSwipePending: 0 as 1 | -1 | 0,
        /** How far a finger has moved the video, in px. */
        videoSwipeOffset: 0,
        videoSwipeTracking: false,
        /** From where the video on screen comes in: from below (1), from above (-1), or it stands (0). */
        videoSwipeArrival: 0 as 1 | -1 | 0,
        _preloads: markRaw(
          new VideoPreloads({ load: this.getVideoDetail, keepsFiles: variant.preloadsFiles }),
        ),
        _preloadTimer: undefined as ReturnType<typeof setTimeout> | undefined,
        /** Counts the ways to another video. Only the last one is still wanted. */
        _videoSwitch: 0,
        _viewedIds: markRaw(new Set<string>()),
        _toldFailure: { id: '', at: 0 },
      }
    },

    computed: {
      /** For the components on the page. */
      framed(): PlayerPage {
        return this as unknown as PlayerPage
      },

      /** A panel stands at the side of a video on its side, which leaves it that room. */
      besidePanel(): boolean {
        const isAtSide = this.openPanel && !['comments', 'danmaku'].includes(this.openPanel)
        return this.isLandscape && Boolean(isAtSide)
      },

      /** A film runs on below a panel, but none begins there. */
      mayPlay(): boolean {
        return !this.isHidden && !this.isPaused && (this.isPlaying || !this.anyPanelOpen)
      },

      /** What others than the video on screen need can follow now. */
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
      /** The panels of one side are not those of the other. */
      isLandscape(): void {
        if (!this.panelStays) this.closeActivePanel()
        this.panelStays = false
      },

      videoFailed(isFailed: boolean): void {
        if (isFailed) this.tellVideoFailed()
      },

      videoHasBegun(hasBegun: boolean): void {
        if (hasBegun) void this.prewarmNext()
      },

      canSwipe(canSwipe: boolean): void {
        if (canSwipe) return

        this.settleVideoSwipe()
        this.cancelProgressDrag()
      },

      playsSteadily(isSteady: boolean): void {
        this._preloads.hold(this.videoBuffering)
        if (variant.preloadsFiles) this.preloadLater(isSteady ? STEADY_MS : PRELOAD_LATEST_MS)
      },
    },

    created() {
      endWith(
        this,
        onNetworkReturn(this, () => this.detailState === 'error' && this.reloadForOfflineRetry()),
      )
    },

    onLoad({ id, lordid, feedIndex, feed }) {
      this.lordId = id || lordid || ''
      if (!this.lordId) return this.setDetailState('invalid')

      this.activeSlot.cover = takeKnownPost(this.lordId)?.img ?? ''
      this.initVideoFeed(this.lordId, feedIndex, feed)
      const list = takeVideoList(this.lordId)
      if (list) this.followVideoList(list)
      void this.loadVideoData()
    },

    onShow() {
      if (this.detailState && this.lordId) this.reloadForOfflineRetry()
    },

    /** Closes a field in which one writes; on its side the page also closes its panels, then stands up. */
    onBackPress() {
      if (!this.isLandscape && this.openPanel !== 'danmaku') return false

      if (this.openPanel) this.closeActivePanel()
      else void this.exitFullscreen()
      return true
    },

    onUnload() {
      clearTimeout(this._preloadTimer)
      this._preloads.dispose()
    },

    methods: {
      /** Loads the video again that could not be shown. */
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
          if (id === this.lordId) this.applyDetailError(error)
        }
      },

      showVideo(video: VideoDetail): void {
        this.lordId = video.id
        this.showFilm(this.filmOf(video))
        this.preloadLater(variant.preloadsFiles ? PRELOAD_LATEST_MS : 0)
        if (this._viewedIds.has(video.id)) return

        this._viewedIds.add(video.id)
        recordView(video.id, ContentType.video, this.isPreview)
      },

      filmOf({ id, videoUrl, coverImage, width, height }: VideoDetail): Film {
        const src = this._preloads.pathOf(id) || videoUrl
        return { lordId: id, src, remoteSrc: videoUrl, cover: coverImage, width, height }
      },

      /** Lets the next video wait behind the one on screen. */
      async prewarmNext(): Promise<void> {
        const id = this.lordId
        if (!(await this.ensureNextVideo())) return

        this.ensureVideoFeedAhead()
        const next = await this.getVideoDetail(this.videoFeed[this.videoFeedIndex + 1]!).catch(() => null)
        if (next?.videoUrl && id === this.lordId && !this.videoPageClosed)
          this.prewarmStandbySlot(this.filmOf(next))
      },

      preloadLater(ms: number): void {
        clearTimeout(this._preloadTimer)
        this._preloadTimer = setTimeout(this.preloadNear, ms)
      },

      /** Fetches what the videos around the one on screen need. */
      async preloadNear(): Promise<void> {
        if (this.isHidden) return

        await this.ensureVideoFeedSeeked()
        if (this.videosAhead() < PRELOADED_AHEAD) await this.loadVideoFeedPage()
        if (this.isHidden) return

        const [index, feed] = [this.videoFeedIndex, this.videoFeed]
        const near = [
          ...feed.slice(index + 1, index + 1 + PRELOADED_AHEAD),
          ...feed.slice(0, index).slice(-1),
        ]
        this._preloads.follow(
          near,
          this.videoSlots.map(({ lordId }) => lordId),
        )
      },

      /** Follows a finger on the page, whose way is that of the bar at the bottom. */
      dragProgressTo(x: number): void {
        const width = this.systemInfo.windowWidth - 2 * PROGRESS_INSET_PX
        this.dragProgress(((x - PROGRESS_INSET_PX) / width) * 100)
      },

      /** The video goes a part of the way with the finger. */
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
        if (direction) void this.switchByVideoSwipe(direction)
      },

      /**
       * Goes to the next video (1) or the one before (-1), past those that this viewer cannot see. As long as it is on
       * its way, a swipe back takes the first one back.
       */
      async switchByVideoSwipe(direction: 1 | -1): Promise<void> {
        if (this.videoSwipePending === direction) return
        if (this.videoSwipePending) return void this.beginVideoSwitch()
        if (direction < 0 && this.atFirstVideo) return

        const isWanted = this.beginVideoSwitch()
        this.videoSwipePending = direction
        const refusal = await this.passToVideo(direction, isWanted)
        if (!isWanted()) return

        this.videoSwipePending = 0
        if (refusal && !this.isHidden) dialogs.toast(refusal)
      },

      /** Ends every other way to a video. The returned function tells whether this one is still wanted. */
      beginVideoSwitch(): () => boolean {
        const number = ++this._videoSwitch
        this.videoSwipePending = 0
        return () => number === this._videoSwitch && !this.videoPageClosed
      },

      /** Tells why none of the next few can be shown. */
      async passToVideo(direction: 1 | -1, isWanted: () => boolean): Promise<string> {
        let refusal = ''
        for (let tries = 0; tries < MOST_REFUSED; tries++) {
          if (direction > 0) await this.ensureNextVideo()
          else await this.ensureVideoFeedSeeked()
          const id = this.videoFeed[this.videoFeedIndex + direction]
          if (!id || !isWanted()) break

          refusal = await this.switchToVideoIndex(this.videoFeedIndex + direction, direction, isWanted)
          if (!refusal) break
          this.removeFromVideoFeed(id)
        }
        return refusal
      },

      /**
       * Every way to another video; `direction` is that of a swipe, 0 a choice by name. Tells why the video cannot be
       * shown, and nothing when it is on screen or may be asked for again.
       */
      async switchToVideoIndex(
        index: number,
        direction: 1 | -1 | 0 = 0,
        isWanted?: () => boolean,
      ): Promise<string> {
        const id = this.videoFeed[index]
        if (!id || index === this.videoFeedIndex) return ''

        isWanted ??= this.beginVideoSwitch()

        try {
          // Nobody leaves a film for one that cannot come: without a network, the server has to answer first.
          if (networkState.isOffline() && !this.hasFilmHere(id)) delete this.videoDetailCache[id]
          const video = await this.getVideoDetail(id)
          const refusal = refusalOf(video, this.isPreview)
          if (refusal) return refusal.desc

          const isUnwanted = direction && (this.isHidden || this.anyPanelOpen || this.isLandscape)
          if (isUnwanted || !isWanted()) return ''

          if (!direction) this.putNextInVideoFeed(id) // the feed may have found its order meanwhile
          this.videoFeedIndex = this.videoFeed.indexOf(id)
          this.videoSwipeArrival = direction
          this.showVideo(video!)
        } catch (error) {
          logger.error('[video] 切换视频失败:', error)
          const refusal = goneText(error)
          if (refusal) return refusal

          if (!isWanted() || this.isHidden) return ''
          if (networkState.isOffline()) networkState.notifyOffline()
          else dialogs.toast('视频切换失败')
        }
        return ''
      },

      /** The film is on the device, or one of the players holds it. */
      hasFilmHere(id: string): boolean {
        return (
          Boolean(this._preloads.pathOf(id)) ||
          this.videoSlots.some((slot) => slot.lordId === id && slot.ready)
        )
      },

      /** Plays a video that the viewer has chosen; the order goes on after it. */
      async playNextVideo(id: string): Promise<void> {
        if (id === this.lordId) return

        this.openPanel = ''
        this.putNextInVideoFeed(id)
        const refusal = await this.switchToVideoIndex(this.videoFeedIndex + 1)
        if (!refusal) return

        this.removeFromVideoFeed(id)
        if (!this.isHidden) dialogs.toast(refusal)
      },

      tellVideoFailed(): void {
        const { id, at } = this._toldFailure
        const isToldAlready = id === this.lordId && Date.now() - at < ERROR_TOAST_PAUSE_MS
        if (isToldAlready || this.isHidden || this.anyPanelOpen) return

        this._toldFailure = { id: this.lordId, at: Date.now() }
        dialogs.toast('视频加载失败，请重试')
      },
    },
  })

/** The player's page, as the components in it see it. */
export interface PlayerPage extends InstanceType<ReturnType<typeof playerMixin>> {}

import { defineComponent, markRaw } from 'vue'
import { logger } from '@/utils/logger'
import type { PlayerVariant } from '../variant'

export interface VideoSource {
  /** Video id; empty if there is none. */
  lordId: string
  src: string
  /** Original address; differs from `src` if that is a preloaded file. */
  remoteSrc: string
  /** Picture shown until the first frame; may be empty. */
  cover: string
  width: number
  height: number
}

/** A player element and its video. */
export interface VideoSlot extends VideoSource {
  key: 'a' | 'b'
  /** The first frame can be shown. */
  ready: boolean
  failed: boolean
  duration: number
  jump: { to: number } | null
}

const BUFFERING_DELAY_MS = 400
/** A video that has advanced further than this isn't buffering. */
const MIN_PROGRESS_S = 0.05
/** Delay before an error is shown: the user may swipe on meanwhile. */
const ERROR_DELAY_MS = 2000

const EMPTY_SLOT = {
  ...{ lordId: '', src: '', remoteSrc: '', cover: '', width: 0, height: 0 },
  ...{ ready: false, failed: false, duration: 0, jump: null },
}

type TimerName = 'buffering' | 'error'

/** Playback in one player, or in two: one is on screen, the other loads the next video. A switch swaps them. */
export const playbackMixin = ({ slots }: PlayerVariant) =>
  defineComponent({
    data() {
      return {
        videoSlots: (['a', 'b'] as const).slice(0, slots).map((key): VideoSlot => ({ key, ...EMPTY_SLOT })),
        activeVideoSlot: 'a' as VideoSlot['key'],
        isPlaying: false,
        /** Playback waits for a tap: after a pause by the user, a phone call, refused autoplay or an error. */
        isPaused: false,
        /** Playback has started, and waits for the network. */
        videoBuffering: false,
        /** The video can't be played. A tap retries. */
        videoFailed: false,
        currentTime: 0,
        playbackRate: 1,
        progressDragging: false,
        progressDragPercent: 0,
        _playbackTimers: markRaw({} as Partial<Record<TimerName, ReturnType<typeof setTimeout>>>),
      }
    },

    computed: {
      activeSlot(): VideoSlot {
        return this.videoSlots.find(({ key }) => key === this.activeVideoSlot)!
      },

      standbySlot(): VideoSlot | undefined {
        return this.videoSlots.find(({ key }) => key !== this.activeVideoSlot)
      },

      videoFrameShown(): boolean {
        return this.activeSlot.ready
      },

      duration(): number {
        return this.activeSlot.duration
      },

      progressPercent(): number {
        if (this.progressDragging) return this.progressDragPercent
        return this.duration > 0 ? Math.min(100, (this.currentTime / this.duration) * 100) : 0
      },
    },

    onHide() {
      this.cancelProgressDrag()
      this._stopPlaybackTimers('buffering', 'error')
    },

    onUnload() {
      this._stopPlaybackTimers('buffering', 'error')
    },

    methods: {
      /** Shows a video from its beginning, at once if the standby player has loaded it. */
      playSource(source: VideoSource): void {
        const isFirst = !this.activeSlot.src // the active player may already show its cover
        const slot = (!isFirst && this.standbySlot) || this.activeSlot
        this._loadSource(slot, source)
        this.activeVideoSlot = slot.key

        this.isPlaying = false
        this.isPaused = false
        this.videoBuffering = false
        this.videoFailed = false
        this.currentTime = 0
        this.cancelProgressDrag()
        this._stopPlaybackTimers('buffering', 'error')
      },

      prewarmStandbySlot(source: VideoSource): void {
        if (this.standbySlot) this._loadSource(this.standbySlot, source)
      },

      /** A video that the player already holds is only rewound. */
      _loadSource(slot: VideoSlot, source: VideoSource): void {
        const isLoaded = slot.lordId === source.lordId || slot.src === source.src
        if (isLoaded && slot.src && !slot.failed)
          Object.assign(slot, { lordId: source.lordId, jump: { to: 0 } })
        else Object.assign(slot, EMPTY_SLOT, source)
      },

      /** While a video loads, this decides whether it starts by itself. */
      togglePlayPause(): void {
        this.isPaused = !this.isPaused
        this.videoFailed = false
      },

      onSlotPlay(slot: VideoSlot): void {
        slot.ready = true
        if (slot !== this.activeSlot) return

        this.isPlaying = true
        this._endBuffering()
      },

      onSlotPause(slot: VideoSlot): void {
        if (slot === this.activeSlot) this.isPlaying = false
      },

      /** Playback was interrupted or refused: only the user resumes it. */
      onSlotInterrupt(slot: VideoSlot): void {
        if (slot === this.activeSlot) this.isPaused = true
      },

      onSlotTimeUpdate(slot: VideoSlot, seconds: number): void {
        if (slot !== this.activeSlot) return

        this.currentTime = seconds
        if (this.videoBuffering) this._endBuffering()
      },

      onSlotWaiting(slot: VideoSlot): void {
        if (slot !== this.activeSlot || !slot.ready) return

        const position = this.currentTime
        this._playbackLater('buffering', BUFFERING_DELAY_MS, () => {
          this.videoBuffering = this.isPlaying && Math.abs(this.currentTime - position) <= MIN_PROGRESS_S
        })
      },

      _endBuffering(): void {
        this._stopPlaybackTimers('buffering')
        this.videoBuffering = false
      },

      onSlotError(slot: VideoSlot, message: string): void {
        if (slot.src !== slot.remoteSrc) {
          logger.log('[video] 预加载文件播放失败，回退远程地址:', slot.lordId)
          slot.src = slot.remoteSrc
          return
        }
        slot.failed = true
        if (slot !== this.activeSlot) return

        logger.error('[video] 视频播放错误:', message)
        if (slot.ready) this._failPlayback()
        else this._playbackLater('error', ERROR_DELAY_MS, this._failPlayback)
      },

      _failPlayback(): void {
        this.isPlaying = false
        this.isPaused = true
        this.videoFailed = true
        this._endBuffering()
      },

      seekTo(seconds: number): void {
        this.activeSlot.jump = { to: seconds }
        this.currentTime = seconds
      },

      dragProgress(percent: number): void {
        if (!this.duration) return

        this.progressDragging = true
        this.progressDragPercent = Math.min(100, Math.max(0, percent))
      },

      /** Seeks to the position of the finger, in whole seconds. */
      commitProgressDrag(): void {
        if (this.progressDragging) this.seekTo(Math.round((this.progressDragPercent / 100) * this.duration))
        this.cancelProgressDrag()
      },

      cancelProgressDrag(): void {
        this.progressDragging = false
      },

      _playbackLater(name: TimerName, ms: number, run: () => void): void {
        clearTimeout(this._playbackTimers[name])
        this._playbackTimers[name] = setTimeout(run, ms)
      },

      _stopPlaybackTimers(...names: TimerName[]): void {
        for (const name of names) clearTimeout(this._playbackTimers[name])
      },
    },
  })

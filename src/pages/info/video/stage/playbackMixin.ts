import { defineComponent, markRaw } from 'vue'
import { logger } from '@/utils/logger'
import type { PlayerVariant } from '../variant'

export interface VideoSource {
  /** The video's id; empty without one. */
  lordId: string
  src: string
  /** Where the film comes from, when `src` is its copy on the device. */
  remoteSrc: string
  /** Stands there until the film has a picture; empty without one. */
  cover: string
  width: number
  height: number
}

/** A player in the page, and the film that it holds. */
export interface VideoSlot extends VideoSource {
  key: 'a' | 'b'
  /** Its first picture can be shown. */
  ready: boolean
  failed: boolean
  duration: number
  jump: { to: number } | null
}

const BUFFERING_DELAY_MS = 400
/** A film that has moved on so far does not wait. */
const MIN_PROGRESS_S = 0.05
/** Who swipes on meanwhile need not hear of it. */
const ERROR_DELAY_MS = 2000

const EMPTY_SLOT = {
  ...{ lordId: '', src: '', remoteSrc: '', cover: '', width: 0, height: 0 },
  ...{ ready: false, failed: false, duration: 0, jump: null },
}

type TimerName = 'buffering' | 'error'

/** The players of the page: which of them is on screen, and how its film gets on. */
export const playbackMixin = ({ slots }: PlayerVariant) =>
  defineComponent({
    data() {
      return {
        videoSlots: (['a', 'b'] as const).slice(0, slots).map((key): VideoSlot => ({ key, ...EMPTY_SLOT })),
        activeVideoSlot: 'a' as VideoSlot['key'],
        isPlaying: false,
        /** Only a tap starts the film: the viewer has paused it, or a call, or the browser asks for one. */
        isPaused: false,
        /** It has run, and waits for the network. */
        videoBuffering: false,
        /** The film cannot be played; a tap tries again. */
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
      /** Puts a film on screen, from its beginning; at once when the other player holds it already. */
      playSource(source: VideoSource): void {
        const slot = this.standbySlot ?? this.activeSlot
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

      /** Loads the film that will probably be next, where there is a player to spare. */
      prewarmStandbySlot(source: VideoSource): void {
        if (this.standbySlot) this._loadSource(this.standbySlot, source)
      },

      /** A film that the player holds already only goes back to its beginning. */
      _loadSource(slot: VideoSlot, source: VideoSource): void {
        const isLoaded = slot.lordId === source.lordId || slot.src === source.src
        if (isLoaded && slot.src && !slot.failed)
          Object.assign(slot, { lordId: source.lordId, jump: { to: 0 } })
        else Object.assign(slot, EMPTY_SLOT, source)
      },

      /** Also before the film has begun: it then waits for the next tap. */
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

      /** Whoever paused it, or kept it from beginning, the viewer decides when it goes on. */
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

      /** Goes to where the finger was lifted, in whole seconds. */
      commitProgressDrag(): void {
        if (this.progressDragging) this.seekTo(Math.round((this.progressDragPercent / 100) * this.duration))
        this.cancelProgressDrag()
      },

      cancelProgressDrag(): void {
        this.progressDragging = false
      },

      /** Each kind of timer runs once: a new one takes the place of the last. */
      _playbackLater(name: TimerName, ms: number, run: () => void): void {
        clearTimeout(this._playbackTimers[name])
        this._playbackTimers[name] = setTimeout(run, ms)
      },

      _stopPlaybackTimers(...names: TimerName[]): void {
        for (const name of names) clearTimeout(this._playbackTimers[name])
      },
    },
  })

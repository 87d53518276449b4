import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'

const MAX_SWIPE_MS = 800
/** Minimum horizontal and maximum vertical distance of a swipe. */
const SWIPE_PX = 60
/** Double-tap guard: further taps and swipes are ignored for this time. */
const LOCK_MS = 600

/** Turns the pages of the onboarding guide by swipe or button. The page binds the touch handlers to its root. */
export const guideSwipeMixin = defineComponent({
  data() {
    return {
      _guideTouch: null as { x: number; y: number; at: number } | null,
      _guideLocked: false,
    }
  },

  computed: {
    /** Next and previous page; empty if there is none. Pages override them. */
    guideNextUrl: (): navigation.PageUrl | '' => '',
    guidePrevUrl: (): navigation.PageUrl | '' => '',
  },

  methods: {
    onGuideTouchStart({ touches: [touch] }: TouchEvent): void {
      if (!this._guideLocked) this._guideTouch = { x: touch.clientX, y: touch.clientY, at: Date.now() }
    },

    onGuideTouchEnd({ changedTouches: [touch] }: TouchEvent): void {
      const start = this._guideTouch
      this._guideTouch = null
      if (!start || this._guideLocked || Date.now() - start.at > MAX_SWIPE_MS) return

      const deltaX = touch.clientX - start.x
      const distanceY = Math.abs(touch.clientY - start.y)
      if (Math.abs(deltaX) < SWIPE_PX || distanceY > SWIPE_PX || distanceY >= Math.abs(deltaX)) return

      if (deltaX < 0) void this.guideGoNext()
      else void this.guideGoPrev()
    },

    onGuideTouchCancel(): void {
      this._guideTouch = null
    },

    async guideGoNext(): Promise<void> {
      const next = this.guideNextUrl
      if (next) await this.turnGuidePage(() => navigation.push(next))
    },

    async guideGoPrev(): Promise<void> {
      const previous = this.guidePrevUrl
      if (!previous) return

      const isAlone = navigation.pages().length < 2
      await this.turnGuidePage(() => (isAlone ? navigation.redirect(previous) : navigation.back()))
    },

    async turnGuidePage(turn: () => Promise<unknown>): Promise<void> {
      if (this._guideLocked) return

      this._guideLocked = true
      setTimeout(() => (this._guideLocked = false), LOCK_MS)
      try {
        await turn()
      } catch {
        this._guideLocked = false
        dialogs.toast('打开失败，请稍后重试')
      }
    },
  },
})

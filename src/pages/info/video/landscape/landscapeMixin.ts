import { defineComponent } from 'vue'
import * as device from '@/platform/device'
import { blockTaps } from '@/platform/doubleTapGuard'
import { rotatePage } from '@/platform/rotatePage'
import { onUnmount } from '@/utils/page/onUnmount'
import { isInFront } from '@/utils/page/isInFront'

/** Browsers may refuse full screen or an orientation lock. The page works without them. */
const ignoreError = (): void => {}

/** Landscape mode: full screen with locked orientation. If the browser stays upright, the page rotates. */
export const landscapeMixin = defineComponent({
  data() {
    return {
      systemInfo: device.info(),
      isLandscape: false,
      /** The browser has rotated the window by now, if it can. */
      _windowSettled: false,
    }
  },

  computed: {
    /** The window has stayed upright, so the page is rotated. */
    isTurned(): boolean {
      const { windowWidth, windowHeight } = this.systemInfo
      return this.isLandscape && this._windowSettled && windowWidth < windowHeight
    },

    /** Width in px as the user sees it. */
    pageWidth(): number {
      return this.isTurned ? this.systemInfo.windowHeight : this.systemInfo.windowWidth
    },
  },

  watch: {
    isTurned: {
      flush: 'sync',
      handler(isTurned: boolean): void {
        rotatePage(this, isTurned)
      },
    },

    isLandscape: 'blockAllTaps',
    pageWidth: 'blockAllTaps', // the window has rotated
  },

  created() {
    onUnmount(this, device.onResize(this.updateSystemInfo))
    onUnmount(this, device.onFullscreenEnd(this.exitFullscreen))
  },

  /** Other pages are upright. */
  onHide() {
    if (!isInFront(this)) void this.exitFullscreen()
  },

  onUnload() {
    void this.exitFullscreen()
  },

  methods: {
    /** Double-tap guard: after a rotation, the search button is where the one to leave full screen was. */
    blockAllTaps(): void {
      blockTaps(this.$page.el, false)
    },

    updateSystemInfo(): void {
      this.systemInfo = device.info()
    },

    async enterFullscreen(): Promise<void> {
      if (this.isLandscape) return

      this.isLandscape = true
      await device.setFullscreen(true).catch(ignoreError)
      await device.lockOrientation('landscape').catch(ignoreError)
      if (!this.isLandscape) return restorePortrait() // left before the browser was ready

      this.updateSystemInfo()
      this._windowSettled = true
    },

    /** Also called when the browser has left full screen by itself. */
    async exitFullscreen(): Promise<void> {
      if (!this.isLandscape) return

      this.isLandscape = false
      this._windowSettled = false
      await restorePortrait()
      this.updateSystemInfo()
    },
  },
})

async function restorePortrait(): Promise<void> {
  await device.lockOrientation('portrait').catch(ignoreError)
  await device.setFullscreen(false).catch(ignoreError)
}

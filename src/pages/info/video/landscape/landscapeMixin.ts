import { defineComponent } from 'vue'
import * as device from '@/platform/device'
import { blockTaps } from '@/platform/doubleTapGuard'
import { rotatePage } from '@/platform/rotatePage'
import { onUnmount } from '@/utils/page/onUnmount'
import { isInFront } from '@/utils/page/isInFront'

/** What the browser refuses, the page does without. */
const ignoreError = (): void => {}

/** The window of the player, and the way onto its side and back. */
export const landscapeMixin = defineComponent({
  data() {
    return {
      systemInfo: device.info(),
      isLandscape: false,
      /** The browser has turned the window by now, if it ever does. */
      _windowSettled: false,
    }
  },

  computed: {
    /** The phone is held sideways in a window that stays upright: the page lies down by itself. */
    isTurned(): boolean {
      const { windowWidth, windowHeight } = this.systemInfo
      return this.isLandscape && this._windowSettled && windowWidth < windowHeight
    },

    /** In px, as the viewer sees it. */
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
    pageWidth: 'blockAllTaps', // the window has followed
  },

  created() {
    onUnmount(this, device.onResize(this.updateSystemInfo))
    onUnmount(this, device.onFullscreenEnd(this.exitFullscreen))
  },

  /** The pages above stand upright. */
  onHide() {
    if (!isInFront(this)) void this.exitFullscreen()
  },

  onUnload() {
    void this.exitFullscreen()
  },

  methods: {
    /** Everything lies elsewhere now, such as the search where the way out of full screen was. */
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

    /** Also after the browser has ended full screen by a way of its own. */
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

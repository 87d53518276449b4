import { defineComponent } from 'vue'
import * as device from '@/platform/device'

interface BarColour {
  /** Colour of the texts. */
  style: 'dark' | 'light'
  background: string
}

/**
 * Colours the system's status bar like the page's large header, or like its sticky bar once the header has
 * scrolled away. The page updates `scrollTop`, and sets `stickyThreshold` to the position where the bar appears.
 */
export const stickyHeaderMixin = (colours: { header: BarColour; bar: BarColour }) =>
  defineComponent({
    data() {
      return { scrollTop: 0, stickyThreshold: 300 }
    },

    computed: {
      isSticky(): boolean {
        return this.scrollTop > this.stickyThreshold
      },
    },

    watch: {
      isSticky: 'applyStickyStatusBar',
    },

    onShow() {
      this.applyStickyStatusBar()
    },

    methods: {
      applyStickyStatusBar(): void {
        device.setStatusBar(this.isSticky ? colours.bar : colours.header)
      },
    },
  })

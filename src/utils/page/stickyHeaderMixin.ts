import { defineComponent } from 'vue'
import * as device from '@/platform/device'

interface BarColour {
  /** Of the texts on it. */
  style: 'dark' | 'light'
  background: string
}

/**
 * A page that begins with a large coloured header and, once that has scrolled away, shows a bar of its own. The
 * system's status bar follows; the next page dresses it anew. The page keeps `scrollTop`, and tells in
 * `stickyThreshold` how high its header is.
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

import { defineComponent } from 'vue'
import { refuseInPreview } from '@/components/detailState/refuseInPreview'
import { stickyTabsMixin } from '@/components/stickyTabs/stickyTabsMixin'
import * as device from '@/platform/device'
import { overscrollMixin } from '@/utils/page/overscrollMixin'
import { statusBarHeight } from '@/utils/page/screen'
import { stickyHeaderMixin } from '@/utils/page/stickyHeaderMixin'

interface Banner {
  /** Colour of the system's status bar above the banner. */
  background: string
  /** Approximate end of the banner's text, in rpx from the top of the page. Beyond it, the sticky bar shows. */
  textEndRpx: number
}

/** Scrolling and status bar of pages in `DetailPageLayout`. Needs `isPreview` for `blockInPreview`. */
export const detailPageMixin = ({ background, textEndRpx }: Banner) =>
  defineComponent({
    mixins: [
      stickyTabsMixin,
      stickyHeaderMixin({
        header: { style: 'light', background },
        bar: { style: 'dark', background: '#F9F9F9' },
      }),
      overscrollMixin,
    ],

    onLoad() {
      this.stickyThreshold = Math.round(device.rpxToPx(textEndRpx)) - statusBarHeight()
    },

    methods: {
      blockInPreview(): boolean {
        return refuseInPreview((this as unknown as { isPreview: boolean }).isPreview)
      },
    },
  })

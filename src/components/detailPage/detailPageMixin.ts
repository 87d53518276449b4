import { defineComponent } from 'vue'
import { refuseInPreview } from '@/components/detailState/refuseInPreview'
import { stickyTabsMixin } from '@/components/stickyTabs/stickyTabsMixin'
import * as device from '@/platform/device'
import { overscrollMixin } from '@/utils/page/overscrollMixin'
import { statusBarHeight } from '@/utils/page/screen'
import { stickyHeaderMixin } from '@/utils/page/stickyHeaderMixin'

interface Banner {
  /** Of the system's status bar above it. */
  background: string
  /** Where the words on it have scrolled away, in design units. */
  wordsEnd: number
}

/** What a page in `DetailPageLayout` does under a finger. The page says by `isPreview` whether it is one. */
export const detailPageMixin = ({ background, wordsEnd }: Banner) =>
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
      this.stickyThreshold = Math.round(device.rpxToPx(wordsEnd)) - statusBarHeight()
    },

    methods: {
      blockInPreview(): boolean {
        return refuseInPreview((this as unknown as { isPreview: boolean }).isPreview)
      },
    },
  })

import { defineComponent } from 'vue'
import * as view from '@/platform/view'
import { onUnmount } from '@/utils/page/onUnmount'
import { stickyHeaderMixin } from '@/utils/page/stickyHeaderMixin'

/** Sticky bar for pages in a `HeaderLayout`. Follows the height of the header, which changes with its text. */
export const topicHeaderMixin = defineComponent({
  mixins: [
    stickyHeaderMixin({
      header: { style: 'light', background: '#000000' },
      bar: { style: 'dark', background: '#F9F9F9' },
    }),
  ],

  onReady() {
    onUnmount(
      this,
      view.watchHeight(this, '.header-section', (px) => (this.stickyThreshold = px)),
    )
  },
})

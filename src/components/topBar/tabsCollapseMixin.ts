import { defineComponent } from 'vue'
import * as device from '@/platform/device'

const STRIP_RPX = 52
const STRIP_PX = 26
/** Smaller steps are not worth a new picture. */
const MIN_STEP = 0.02

/** Folds the strip of tabs away as the list below it scrolls. */
export const tabsCollapseMixin = defineComponent({
  data() {
    return {
      /** 0 open, 1 folded away. */
      tabsProgress: 0,
      tabsCollapsed: false,
    }
  },

  computed: {
    /** Measured at the first scroll: no page waits for it. */
    tabsMenuHeightPx(): number {
      return device.rpxToPx(STRIP_RPX) || STRIP_PX
    },
  },

  methods: {
    onTabsCollapseScroll({ detail }: { detail: { scrollTop?: number } }): void {
      const progress = Math.min(1, Math.max(0, (detail.scrollTop ?? 0) / this.tabsMenuHeightPx))
      if (Math.abs(progress - this.tabsProgress) < MIN_STEP) return

      this.tabsProgress = progress
      this.tabsCollapsed = progress > 0.5
    },
  },
})

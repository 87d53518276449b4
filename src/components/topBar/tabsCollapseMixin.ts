import { defineComponent } from 'vue'
import * as device from '@/platform/device'

const TABS_HEIGHT_RPX = 52
const FALLBACK_HEIGHT_PX = 26
/** Minimum change of the progress that is rendered. */
const MIN_STEP = 0.02

/** Collapses the tabs of a top bar as the list below scrolls. */
export const tabsCollapseMixin = defineComponent({
  data() {
    return {
      /** From 0 (open) to 1 (collapsed). */
      tabsProgress: 0,
      tabsCollapsed: false,
    }
  },

  computed: {
    /** Computed at the first scroll, so that it doesn't delay the page. */
    tabsMenuHeightPx(): number {
      return device.rpxToPx(TABS_HEIGHT_RPX) || FALLBACK_HEIGHT_PX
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

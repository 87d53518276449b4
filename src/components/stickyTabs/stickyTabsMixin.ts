import { defineComponent } from 'vue'
import * as view from '@/platform/view'

/** Members of a page with `stickyTabsMixin`. The sticky bar with the tabs has the class "sticky-nav". */
export interface StickyTabsHost {
  /** Ids of the sections, in the order of the tabs. */
  stickyAnchors: string[]
  /** Scroll position in px from which the bar covers the top of the content. */
  stickyThreshold?: number
  /** Selector of the scroll area. */
  stickyScrollSelector?: string
}

interface Section {
  /** Index of the section's tab. */
  idx: number
  /** In px from the top of the content. */
  top: number
}

interface Measurement {
  contentHeight: number
  barHeight: number
  areaHeight: number
  sections: Section[]
}

interface StickyScrollEvent {
  detail: { scrollTop?: number; scrollHeight?: number }
}

const FIRST_MEASURE_DELAY_MS = 1200
const MEASURE_INTERVAL_MS = 800
/** A tapped tab stays active for this time, even if the content can't scroll that far. */
const TAB_LOCK_MS = 700
/** Tolerances for reaching a section, and the end of the content. */
const REACHED_TOLERANCE_PX = 4
const END_TOLERANCE_PX = 2

/**
 * Scroll spy: activates the tab of the section in view, and scrolls to a section when its tab is tapped. The
 * page binds `scrollTo` and `stickyHandleScroll` to its scroll area, and `activeTab` to the tabs.
 */
export const stickyTabsMixin = defineComponent({
  data() {
    return {
      activeTab: 0,
      scrollTop: 0,
      /** Scroll position that the scroll area moves to. */
      scrollTo: 0,
      _stickyMeasured: null as Measurement | null,
      _stickyContentHeight: 0,
      _stickyMeasuredAt: 0,
      _stickyMeasureTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      _stickyIsMeasuring: false,
      _stickyIsAtEnd: false,
      _stickyIsLocked: false,
      _stickyLockTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      _stickyStopWatching: () => {},
    }
  },

  mounted() {
    this._scheduleMeasurement(FIRST_MEASURE_DELAY_MS)
  },

  beforeUnmount() {
    clearTimeout(this._stickyMeasureTimer)
    clearTimeout(this._stickyLockTimer)
    this._stickyStopWatching()
  },

  methods: {
    stickyHandleScroll({ detail: { scrollTop = 0, scrollHeight = 0 } }: StickyScrollEvent): void {
      this.scrollTop = scrollTop
      this._stickyContentHeight = scrollHeight
      const areaHeight = this._stickyMeasured?.areaHeight
      if (areaHeight && scrollHeight)
        this._stickyIsAtEnd = scrollTop >= Math.round(scrollHeight - areaHeight) - END_TOLERANCE_PX
      this.stickySyncTab()
      if (this._areSectionsOutdated())
        this._scheduleMeasurement(this._stickyMeasuredAt + MEASURE_INTERVAL_MS - Date.now())
    },

    /** Late images move the sections, and the bar may not have existed at the first measurement. */
    _areSectionsOutdated(): boolean {
      const measured = this._stickyMeasured
      if (measured?.contentHeight !== this._stickyContentHeight) return true
      return !measured.barHeight && this.scrollTop > this._stickyThresholdPx()
    },

    _scheduleMeasurement(ms: number): void {
      clearTimeout(this._stickyMeasureTimer)
      this._stickyMeasureTimer = setTimeout(() => void this.stickyRefreshAnchors(), Math.max(0, ms))
    },

    stickySyncTab(): void {
      if (this._stickyIsLocked || !this._stickyMeasured) return

      const { sections, barHeight } = this._stickyMeasured
      const line = this.scrollTop + barHeight + REACHED_TOLERANCE_PX
      const reached = this._stickyIsAtEnd ? sections.at(-1) : sections.findLast(({ top }) => top <= line)
      this.activeTab = reached?.idx ?? 0
    },

    async stickyScrollToTab(index: number): Promise<void> {
      this._stickyStopWatching()
      this.activeTab = index
      await this._stickyGoTo(index)
      // Images above the section may still load and move it.
      this._stickyStopWatching()
      this._stickyStopWatching = view.watchSizeUntilTouched(
        this,
        this.stickyGetScrollSelector(),
        () => void this._stickyGoTo(index),
      )
    },

    async _stickyGoTo(index: number): Promise<void> {
      this._stickyIsLocked = true
      const measured = await this._measureSections()
      this._storeMeasurement(measured)
      const section = measured?.sections.find(({ idx }) => idx === index)
      if (section) {
        const covered = section.top > this._stickyThresholdPx() ? measured!.barHeight : 0
        const target = Math.max(0, Math.round(section.top - covered))
        if (target !== Math.round(this.scrollTop)) await this._stickyJump(target)
      }
      this._releaseStickyLock()
    },

    async stickyRefreshAnchors(): Promise<void> {
      if (this._stickyIsMeasuring) return

      this._stickyIsMeasuring = true
      this._stickyMeasuredAt = Date.now()
      this._storeMeasurement(await this._measureSections())
      this._stickyIsMeasuring = false
      this.stickySyncTab()
    },

    /** Resets the position for new content. */
    stickyBeginAgain(): void {
      this.scrollTop = this.scrollTo = this.activeTab = 0
    },

    stickyGetScrollSelector(): string {
      return this._stickyHost().stickyScrollSelector || '.page-body'
    },

    async _measureSections(): Promise<Measurement | null> {
      const { stickyAnchors } = this._stickyHost()
      const anchors = stickyAnchors.map((id) => `#${id}`)
      const [area, bar, ...boxes] = await view.measure(this, [
        this.stickyGetScrollSelector(),
        '.sticky-nav',
        ...anchors,
      ])
      if (!area) return null

      const sections = boxes.flatMap((box, idx) =>
        box ? { idx, top: Math.round(this.scrollTop + box.top - area.top) } : [],
      )
      return {
        contentHeight: this._stickyContentHeight,
        barHeight: Math.round(bar?.height ?? 0),
        areaHeight: area.height,
        sections,
      }
    },

    /** Ignores a page with a single section, which needs no tabs. */
    _storeMeasurement(measured: Measurement | null): void {
      if (measured && measured.sections.length > 1) this._stickyMeasured = measured
    },

    /**
     * The scroll area only moves when `scrollTo` changes. For the same target as last time, it changes twice.
     */
    async _stickyJump(target: number): Promise<void> {
      if (this.scrollTo === target) {
        this.scrollTo = target ? target - 1 : 1
        await this.$nextTick()
      }
      this.scrollTo = target
    },

    _releaseStickyLock(): void {
      clearTimeout(this._stickyLockTimer)
      this._stickyLockTimer = setTimeout(() => (this._stickyIsLocked = false), TAB_LOCK_MS)
    },

    _stickyThresholdPx(): number {
      return this._stickyHost().stickyThreshold ?? 0
    },

    _stickyHost(): StickyTabsHost {
      return this as unknown as StickyTabsHost
    },
  },
})

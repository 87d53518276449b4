import { defineComponent } from 'vue'
import { logger } from '@/utils/logger'
import { onUnmount } from '@/utils/page/onUnmount'
import { refreshWhenStale } from '@/utils/page/refreshWhenStale'
import { withInlineErrors } from '@/utils/request'

/** What a page brings along to take `reportMixin`. */
interface ReportHost {
  /** Asks for the figures of what is chosen, and gives what shows them. */
  askForReport(): Promise<() => void>
  /** Takes the old course off the chart; the other figures stay until the new ones come. */
  clearChart(): void
  handleLoadError?(): Promise<boolean>
}

/** The figures of a period that the user chooses. Only the answer to the latest choice is shown. */
export const reportMixin = defineComponent({
  data() {
    return {
      currentDays: 7,
      reportFailed: false,
      _latestReportRequest: 0,
    }
  },

  created() {
    onUnmount(this, refreshWhenStale(this, this.refreshReport))
  },

  methods: {
    reloadForOfflineRetry(): Promise<void> {
      return this.loadData()
    },

    async loadData(): Promise<void> {
      const request = ++this._latestReportRequest
      const host = this as unknown as ReportHost
      const isLatest = (): boolean => request === this._latestReportRequest
      this.reportFailed = false
      host.clearChart()
      try {
        const show = await withInlineErrors(() => host.askForReport())
        if (isLatest()) show()
      } catch (error) {
        if (!isLatest()) return
        logger.error('[data] 加载数据失败', error)
        this.reportFailed = true
        await host.handleLoadError?.()
      }
    },

    /** The same figures as they are now. Those on show stay until then. */
    async refreshReport(): Promise<void> {
      const request = this._latestReportRequest
      const show = await (this as unknown as ReportHost).askForReport()
      if (request !== this._latestReportRequest) return
      this.reportFailed = false
      show()
    },

    onDayConfirm(days: number): void {
      this.currentDays = days
      void this.loadData()
    },
  },
})

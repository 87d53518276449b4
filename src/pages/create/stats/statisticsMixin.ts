import { defineComponent } from 'vue'
import { logger } from '@/utils/logger'
import { onUnmount } from '@/utils/page/onUnmount'
import { refreshWhenStale } from '@/utils/page/refreshWhenStale'
import { withInlineErrors } from '@/utils/request'

/** Methods that the mixin calls on its page. */
interface ReportHost {
  /** Requests the selected report. Resolves with a function that shows it. */
  fetchReport(): Promise<() => void>
  /** Empties the chart. The other figures stay until the new report arrives. */
  clearChart(): void
  handleLoadError?(): Promise<boolean>
}

/** Loads the report of the selected period. A reply to an earlier selection is dropped. */
export const statisticsMixin = defineComponent({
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
        const show = await withInlineErrors(() => host.fetchReport())
        if (isLatest()) show()
      } catch (error) {
        if (!isLatest()) return
        logger.error('[data] 加载数据失败', error)
        this.reportFailed = true
        await host.handleLoadError?.()
      }
    },

    /** Revalidation: the old figures stay until the new ones arrive. */
    async refreshReport(): Promise<void> {
      const request = this._latestReportRequest
      const show = await (this as unknown as ReportHost).fetchReport()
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

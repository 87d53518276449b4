import { defineComponent } from 'vue'
import * as navigation from '@/platform/navigation'
import { logger } from '@/utils/logger'
import { msSince } from '@/utils/msSince'

/** Methods of the page. The mixin calls `onExitRefresh`, or `onPullRefresh` if the page lacks it. */
export interface BackExitRefreshHost {
  onExitRefresh?(): unknown
  onPullRefresh?(): unknown
}

const MIN_REFRESH_INTERVAL_MS = 1500

/** Refreshes the page when going back leaves the app, so that it is current when the user returns. */
export const backExitRefreshMixin = defineComponent({
  data() {
    return {
      /** When the user last left the app this way. Right after it, `offlineListMixin` doesn't update its cache. */
      _exitRefreshAt: 0,
      _lastExitRefreshAt: 0,
    }
  },

  onBackPress() {
    if (navigation.pages().length > 1) return

    this._exitRefreshAt = Date.now()
    try {
      this.refreshOnExit()
    } catch (error) {
      logger.warn('[backExit] 退出前刷新异常', error)
    }
  },

  methods: {
    refreshOnExit(): unknown {
      if (msSince(this._lastExitRefreshAt) < MIN_REFRESH_INTERVAL_MS) return

      const page = this as BackExitRefreshHost
      const refresh = page.onExitRefresh ?? page.onPullRefresh
      if (!refresh) {
        logger.warn('[backExit] 页面既没有 onExitRefresh 也没有 onPullRefresh，跳过刷新')
        return
      }
      this._lastExitRefreshAt = Date.now()
      logger.log(
        page.onExitRefresh
          ? '[backExit] 退出前刷新：走页面自定义 onExitRefresh'
          : '[backExit] 退出前刷新：走下拉刷新 onPullRefresh',
      )
      return refresh()
    },
  },
})

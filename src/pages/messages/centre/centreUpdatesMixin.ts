import { defineComponent } from 'vue'
import { authApi } from '@/api/auth'
import * as events from '@/platform/events'
import { isLoggedIn } from '@/utils/login/session'
import { networkState } from '@/utils/offline/networkState'
import { MINUTE_MS } from '#shared/durations'

/** News come in bursts: one refresh serves all of them. */
const THROTTLE_MS = 400
const HEARTBEAT_MS = MINUTE_MS

interface CentreHost {
  offlineBlocked: boolean
  /** Loads what may have changed, without a sign that it loads. */
  refreshQuietly(): unknown
}

/** While the page is shown, it follows the news of the server, and others see the user online. */
export const centreUpdatesMixin = defineComponent({
  data() {
    return {
      _refreshTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      _heartbeatTimer: undefined as ReturnType<typeof setInterval> | undefined,
      _stopListening: [] as (() => void)[],
    }
  },

  onShow() {
    this.endUpdates()
    this._stopListening = [
      events.on('bz:unread-changed', this.refreshThrottled),
      events.on('bz:message', this.refreshThrottled), // also what the user has written, here or on another device
      events.on('bz:group-changed', this.refreshThrottled),
      events.on('bz:unread-poll', this.refreshThrottled),
    ]
    this._heartbeatTimer = setInterval(() => {
      if (isLoggedIn()) authApi.heartbeat().catch(() => {}) // the next one counts as well
    }, HEARTBEAT_MS)
  },

  onHide() {
    this.endUpdates()
  },

  onUnload() {
    this.endUpdates()
  },

  methods: {
    refreshThrottled(): void {
      this._refreshTimer ??= setTimeout(() => {
        this._refreshTimer = undefined
        const host = this as unknown as CentreHost
        const isOffline = networkState.isDeviceOffline() || networkState.hasRecentRequestFail()
        if (!host.offlineBlocked && isLoggedIn() && !isOffline) void host.refreshQuietly()
      }, THROTTLE_MS)
    },

    endUpdates(): void {
      this._stopListening.forEach((stop) => stop())
      clearTimeout(this._refreshTimer)
      this._refreshTimer = undefined
      clearInterval(this._heartbeatTimer)
    },
  },
})

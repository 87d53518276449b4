import { defineComponent } from 'vue'
import { authApi } from '@/api/auth'
import * as events from '@/platform/events'
import { isLoggedIn } from '@/utils/login/session'
import { networkState } from '@/utils/offline/networkState'
import { coalesced } from '@/utils/request/coalesced'
import { MINUTE_MS } from '#shared/durations'

/** Throttle: events come in bursts, and one refresh covers them all. */
const THROTTLE_MS = 400
const HEARTBEAT_MS = MINUTE_MS

interface CentreHost {
  offlineBlocked: boolean
  /** Reloads without a loading indicator. */
  refreshQuietly(): Promise<unknown>
}

/** Live updates of the message tab while it is shown, and a heartbeat that keeps the user online. */
export const centreUpdatesMixin = defineComponent({
  data() {
    return {
      _refreshTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      _heartbeatTimer: undefined as ReturnType<typeof setInterval> | undefined,
      _stopListening: [] as (() => void)[],
      _refreshOnce: coalesced(() => (this as unknown as CentreHost).refreshQuietly()),
    }
  },

  onShow() {
    this.endUpdates()
    this._stopListening = [
      events.on('bz:unread-changed', this.refreshThrottled),
      events.on('bz:message', this.refreshThrottled), // also for the user's own messages, from any device
      events.on('bz:group-changed', this.refreshThrottled),
      events.on('bz:unread-poll', this.refreshThrottled),
    ]
    this._heartbeatTimer = setInterval(() => {
      if (isLoggedIn()) authApi.heartbeat().catch(() => {}) // the next heartbeat is enough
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
        if (!host.offlineBlocked && isLoggedIn() && !isOffline) void this._refreshOnce()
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

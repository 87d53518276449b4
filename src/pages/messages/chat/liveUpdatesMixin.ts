import { defineComponent } from 'vue'
import * as events from '@/platform/events'
import { isUnreadSocketOpen, startUnreadSocket } from '@/utils/unread/socket'
import { MINUTE_MS } from '#shared/durations'

const POLL_MS = 15_000
/** While the server announces news by itself. */
const SLOW_POLL_MS = MINUTE_MS

interface LiveHost {
  /** Requests get no answer, though the socket may still seem open. */
  syncFailed: boolean
  /** Called when something may have changed, in the conversation `sessionId` if that is known. */
  syncMessages(sessionId?: number): void
}

/** Keeps a page up to date while it is shown: by the server's announcements, and by asking now and then. */
export const liveUpdatesMixin = defineComponent({
  data() {
    return {
      pollTimer: undefined as ReturnType<typeof setInterval> | undefined,
      _stopListening: [] as (() => void)[],
    }
  },

  onShow() {
    this.bindRealtime()
    this.startPolling()
  },

  onHide() {
    this.endLiveUpdates()
  },

  onUnload() {
    this.endLiveUpdates()
  },

  methods: {
    bindRealtime(): void {
      this.unbindRealtime()
      this._stopListening = [
        events.on('bz:message', this.onRealtimeMessage),
        events.on('bz:socket-state', this.onSocketStateChange),
      ]
      startUnreadSocket()
    },

    unbindRealtime(): void {
      this._stopListening.forEach((stop) => stop())
      this._stopListening = []
    },

    onRealtimeMessage({ sessionId }: { sessionId?: number }): void {
      ;(this as unknown as LiveHost).syncMessages(sessionId)
    },

    /** What came while nobody could announce it has to be asked for. */
    onSocketStateChange(isOpen: boolean): void {
      this.startPolling()
      if (isOpen) (this as unknown as LiveHost).syncMessages()
    },

    startPolling(): void {
      this.stopPolling()
      const host = this as unknown as LiveHost
      const pollMs = isUnreadSocketOpen() && !host.syncFailed ? SLOW_POLL_MS : POLL_MS
      this.pollTimer = setInterval(() => host.syncMessages(), pollMs)
    },

    stopPolling(): void {
      clearInterval(this.pollTimer)
    },

    endLiveUpdates(): void {
      this.unbindRealtime()
      this.stopPolling()
    },
  },
})

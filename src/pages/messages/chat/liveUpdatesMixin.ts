import { defineComponent } from 'vue'
import * as events from '@/platform/events'
import { isUnreadSocketOpen, startUnreadSocket } from '@/utils/unread/socket'
import { MINUTE_MS } from '#shared/durations'

const POLL_MS = 15_000
/** Polling interval while the WebSocket announces new messages. */
const SLOW_POLL_MS = MINUTE_MS

interface LiveHost {
  /** Requests get no reply, even if the WebSocket still seems open. */
  syncFailed: boolean
  /** Called when messages may have changed. `sessionId`: the conversation, if it is known. */
  syncMessages(sessionId?: number): void
}

/** Live updates while a page is shown: WebSocket events, with polling as a fallback. */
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

    /** Catches up on messages that were missed while the WebSocket was closed. */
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

import * as events from '@/platform/events'

/** Progress of an update, for the overlay above all pages. */
export type UpdateProgressEvent =
  | {
      type: 'show'
      title?: string
      statusText?: string
      totalSize?: number
      onConfirm?: () => void
      onRetry?: () => void
      onCancel?: () => void
    }
  | {
      type: 'progress'
      percent?: number
      totalSize?: number
      downloadedSize?: number
      speed?: number
      statusText?: string
    }
  | { type: 'status'; text?: string; phase?: UpdatePhase }
  | { type: 'done'; statusText?: string; onConfirm?: () => void }
  | { type: 'error'; message?: string }
  | { type: 'hide' }

export type UpdatePhase = 'downloading' | 'installing' | 'done' | 'error'

let currentEvents: UpdateProgressEvent[] = []

/** The first and the latest event of the running update, for an overlay that is mounted later. */
export const runningUpdate = (): UpdateProgressEvent[] => currentEvents

export function emitUpdateProgress(event: UpdateProgressEvent): void {
  currentEvents =
    event.type === 'show' ? [event] : event.type === 'hide' ? [] : [...currentEvents.slice(0, 1), event]
  events.emit('updateProgress', event)
}

import type { ComponentPublicInstance } from 'vue'
import * as events from '@/platform/events'
import { logger } from '@/utils/logger'
import { networkState } from '@/utils/offline/networkState'
import { quietly } from '@/utils/request'
import { serverNow } from '@/utils/serverTime'
import { dayInChina } from '#shared/date'
import { HOUR_MS } from '#shared/durations'
import { isInFront } from './isInFront'

const LATER_MS = HOUR_MS

/**
 * For what has a date, and may be over when its reader comes back: calls `renew` when the page comes to the front on
 * another day than it was made or renewed, or an hour later. `renew` leaves what is shown as it is until the answer
 * comes, also when none does: then the next return, of the reader or of the network, tries again.
 */
export function refreshWhenStale(
  component: Pick<ComponentPublicInstance, '$page'>,
  renew: () => unknown,
): () => void {
  let renewedAt = serverNow()

  const check = async (): Promise<void> => {
    const [before, now] = [renewedAt, serverNow()]
    const isLater = Math.abs(now - before) >= LATER_MS || dayInChina(now) !== dayInChina(before)
    if (!isLater || !isInFront(component)) return

    renewedAt = now
    try {
      await quietly(renew)
    } catch (error) {
      logger.warn('[page] 内容更新失败', error)
    }
    if (networkState.hasRecentRequestFail()) renewedAt = before
  }

  const stops = [events.on('bz:page-show', check), networkState.subscribeReconnect(check)]
  return () => stops.forEach((stop) => stop())
}

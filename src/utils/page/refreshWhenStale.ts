import type { ComponentPublicInstance } from 'vue'
import * as events from '@/platform/events'
import { logger } from '@/utils/logger'
import { networkState } from '@/utils/offline/networkState'
import { quietly } from '@/utils/request'
import { serverNow } from '@/utils/serverTime'
import { dayInChina } from '#shared/date'
import { HOUR_MS } from '#shared/durations'
import { isInFront } from './isInFront'

const MAX_AGE_MS = HOUR_MS

/**
 * Refreshes content that depends on the date: calls `refresh` when the page is shown on another day, or an
 * hour after the last time. If it fails, `refresh` must keep the old content. After a network error, it is called
 * again when the page is next shown or the network returns.
 */
export function refreshWhenStale(
  component: Pick<ComponentPublicInstance, '$page'>,
  refresh: () => unknown,
): () => void {
  let refreshedAt = serverNow()

  const check = async (): Promise<void> => {
    const [before, now] = [refreshedAt, serverNow()]
    const isStale = Math.abs(now - before) >= MAX_AGE_MS || dayInChina(now) !== dayInChina(before)
    if (!isStale || !isInFront(component)) return

    refreshedAt = now
    try {
      await quietly(refresh)
    } catch (error) {
      logger.warn('[page] 内容更新失败', error)
    }
    if (networkState.hasRecentRequestFail()) refreshedAt = before
  }

  const stops = [events.on('bz:page-show', check), networkState.subscribeReconnect(check)]
  return () => stops.forEach((stop) => stop())
}

import * as events from '@/platform/events'
import { logger } from '@/utils/logger'
import { quietly } from '@/utils/request'

/** What the user has handed in may stand otherwise now: a product, or an application to be verified. */
export const REVIEWED = 'bz:reviewed'

/** Calls `refresh` when a reviewer may have answered. What is shown stays when that can't be learned. */
export const onReviewed = (refresh: () => unknown): (() => void) =>
  events.on(REVIEWED, async () => {
    try {
      await quietly(refresh)
    } catch (error) {
      logger.warn('[page] 审核状态更新失败', error)
    }
  })

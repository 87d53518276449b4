import * as events from '@/platform/events'
import { logger } from '@/utils/logger'
import { quietly } from '@/utils/request'

/** Event: a submission of the user may have been reviewed, such as a product or a verification. */
export const REVIEWED = 'bz:reviewed'

/** Calls `refresh` when a review may have ended. If that fails, the page keeps its content. */
export const onReviewed = (refresh: () => unknown): (() => void) =>
  events.on(REVIEWED, async () => {
    try {
      await quietly(refresh)
    } catch (error) {
      logger.warn('[page] 审核状态更新失败', error)
    }
  })

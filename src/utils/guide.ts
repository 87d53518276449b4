import type { PageUrl } from '@/platform/navigation'
import * as storage from '@/platform/storage'
import { clientConfig } from './clientConfig'
import { logger } from './logger'

export const HOME_PAGE: PageUrl = '/pages/index/index'

/** Where the app begins: at its introduction until somebody on this device has finished that. */
export function startPage(): PageUrl {
  return storage.get(clientConfig.storage.hasShownGuide) ? HOME_PAGE : '/pages/guide/guide1'
}

export function markGuideShown(): void {
  try {
    storage.set(clientConfig.storage.hasShownGuide, true)
  } catch (error) {
    logger.warn('[guide4] 设置引导页标记失败', error)
  }
}

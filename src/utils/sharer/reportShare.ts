import { logger } from '@/utils/logger'
import { http } from '@/utils/request'
import type { ShareInfo } from '.'

/** Tells the server that content was shared, so that its author's statistics count it. Failures are only logged. */
export function reportShare(contentId: number | string): void {
  http
    .post('/open/interaction/share', { lordid: contentId }, { silent: true, background: true })
    .catch((error: Error) => logger.log('[share] 转发计数上报失败:', error.message))
}

/** Id of the shared content: all its pages take it as `id`. Empty for homepages. */
export const sharedContentId = ({ cardLink = '' }: ShareInfo): string =>
  new URLSearchParams(cardLink.split('?')[1]).get('id') ?? ''

import { activityApi } from '@/api/activity'
import type { Id } from '@/api/records'
import { logger } from '@/utils/logger'
import { type ApiResponse, withInlineErrors } from '@/utils/request'

/** Whether a tab has content; null if unknown. */
export type HasContent = boolean | null

interface CountedPage {
  list?: unknown
  total?: unknown
}

/** Requests a page of a tab's list. Errors are quiet, because the tab itself will show them. */
export async function probeTabHasContent(
  fetcher: () => Promise<ApiResponse<CountedPage | null>>,
): Promise<HasContent> {
  try {
    const reply = await withInlineErrors(fetcher)
    return reply?.code === 0 ? hasRows(reply.data) : null
  } catch (error) {
    logger.error('[tabContentProbe] 栏目内容探测失败', error)
    return null
  }
}

export function hasRows(page: CountedPage | null | undefined): boolean {
  return Number(page?.total) > 0 || (Array.isArray(page?.list) && page.list.length > 0)
}

/** Looks for activities that the user organises or has signed up for. */
export async function probeActivityTabHasContent(userId: Id): Promise<HasContent> {
  if (!userId) return null
  try {
    const [page, history] = await Promise.all([
      activityApi.getProfilePage(userId),
      activityApi.getHistory(userId),
    ])
    if (page?.code !== 0 || history?.code !== 0) return null
    return [page.data?.activityHistory, history.data].some((list) => Array.isArray(list) && list.length > 0)
  } catch (error) {
    logger.error('[tabContentProbe] 活动栏目内容探测失败', error)
    return null
  }
}

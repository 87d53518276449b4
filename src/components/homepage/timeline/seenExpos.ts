import { type ExpoHistoryItem, fetchUserExhibitions, fetchUserExpoHistory } from '@/api/homepage'
import type { Exhibition, Id } from '@/api/records'
import type { ListPage } from '@/components/list/pagedListMixin'
import { logger } from '@/utils/logger'

const PAGE_SIZE = 10
/** So many exhibitions tell what somebody likes. */
const JUDGED = 20

/** One page of the exhibitions that somebody has looked at. */
export async function loadSeen(userId: Id, page: number): Promise<ListPage<ExpoHistoryItem>> {
  const { data } = await fetchUserExpoHistory(userId, page, PAGE_SIZE)
  const list = (data?.list ?? []).filter(Boolean)
  return { rows: list, hasMore: data?.hasMore ?? list.length >= PAGE_SIZE }
}

/** The latest exhibitions that somebody has published; none when they can't be read. */
export async function loadPublished(userId: Id): Promise<Exhibition[]> {
  try {
    const { data } = await fetchUserExhibitions(userId, 1, JUDGED)
    return data?.list ?? []
  } catch (error) {
    logger.error('获取发布展会类别失败', error)
    return []
  }
}

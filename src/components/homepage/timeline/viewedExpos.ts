import { type ExpoHistoryItem, fetchUserExhibitions, fetchUserExpoHistory } from '@/api/homepage'
import type { Id } from '@/api/records'
import type { ListPage } from '@/components/list/pagedListMixin'
import { logger } from '@/utils/logger'
import { type ApiResponse, withInlineErrors } from '@/utils/request'
import type { Categorised } from './expoTimeline'

const PAGE_SIZE = 10
/** Number of exhibitions per list that count for the user's preferences. */
const PREFERENCE_SAMPLE_SIZE = 20

/** A page of the exhibitions that a user has viewed. */
export async function loadViewedExpos(userId: Id, page: number): Promise<ListPage<ExpoHistoryItem>> {
  const { data } = await fetchUserExpoHistory(userId, page, PAGE_SIZE)
  const list = (data?.list ?? []).filter(Boolean)
  return { rows: list, hasMore: data?.hasMore ?? list.length >= PAGE_SIZE }
}

/** Exhibitions that show a user's preferences: the latest that they published, then the latest that they viewed. */
export async function loadPreferenceExpos(userId: Id): Promise<Categorised[]> {
  const lists = await Promise.all([
    listOrEmpty(() => fetchUserExhibitions(userId, 1, PREFERENCE_SAMPLE_SIZE), '获取发布展会类别失败'),
    listOrEmpty(() => fetchUserExpoHistory(userId, 1, PREFERENCE_SAMPLE_SIZE), '获取浏览展会类别失败'),
  ])
  return lists.flat()
}

async function listOrEmpty(
  fetchList: () => Promise<ApiResponse<{ list: Categorised[] }>>,
  failure: string,
): Promise<Categorised[]> {
  try {
    return (await withInlineErrors(fetchList)).data?.list ?? []
  } catch (error) {
    logger.error(failure, error)
    return []
  }
}

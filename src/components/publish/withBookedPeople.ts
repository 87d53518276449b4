import { qiyehaoApi } from '@/api/qiyehao'
import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import type { ConfirmOptions } from '@/utils/form/confirmDialogMixin'
import { logger } from '@/utils/logger'
import { withInlineErrors } from '@/utils/request'

/** What an action means for those who have booked. */
export const BOOKED_EFFECTS = {
  delete: '删除后将通知他们取消，已收取的费用需要退还。',
  /** For activities and exhibitions: their page can't be opened meanwhile. */
  offline: '下架只停止报名，期间票券可退；如要取消，请删除。',
}

/** Delay before a loading box shows that the tap has had an effect. */
const LOADING_DELAY_MS = 300

/** Adds to a question how many people have booked the tour, visa service, activity or exhibition, and the `effect` on them. */
export async function withBookedPeople(
  question: ConfirmOptions,
  id: Id,
  effect: string,
): Promise<ConfirmOptions> {
  if (!effect) return question
  let hideLoading = () => {}
  const timer = setTimeout(() => (hideLoading = dialogs.showLoadingIfIdle()), LOADING_DELAY_MS)
  const endLoading = (): void => {
    clearTimeout(timer)
    hideLoading()
  }
  const stopListening = events.on('bz:page-show', endLoading) // the user has gone back meanwhile
  try {
    const { data: people } = await withInlineErrors(() => qiyehaoApi.countBookedPeople(id))
    return people ? { ...question, content: `已有${people}人预订，${effect}${question.content}` } : question
  } catch (error) {
    logger.warn('[booked] 预订人数查询失败:', error)
    return question
  } finally {
    stopListening()
    endLoading()
  }
}

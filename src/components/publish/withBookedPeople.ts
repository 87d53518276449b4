import { qiyehaoApi } from '@/api/qiyehao'
import type { Id } from '@/api/records'
import type { ConfirmOptions } from '@/utils/form/confirmDialogMixin'
import { logger } from '@/utils/logger'
import { withInlineErrors } from '@/utils/request'

/** Adds to the question before a deletion how many people have booked the tour, visa service, event or exhibition. */
export async function withBookedPeople(question: ConfirmOptions, id: Id): Promise<ConfirmOptions> {
  try {
    const { data: people } = await withInlineErrors(() => qiyehaoApi.countBookedPeople(id))
    if (!people) return question
    return {
      ...question,
      content: `已有${people}人预订，删除后将通知他们取消，已收取的费用需要退还。${question.content}`,
    }
  } catch (error) {
    logger.warn('[delete] 预订人数查询失败:', error)
    return question
  }
}

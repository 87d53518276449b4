import type { Context } from '../../../context'
import { crowd, HOUR, idOf } from '../publish'
import { FILED_UNDER, TOPICS } from './topics'

/** A text joins the topics that it names. */
export function addTopics(context: Context): void {
  const { db } = context
  for (const [name, info] of Object.entries(TOPICS)) {
    const topicId = db.insert('topics', { name, info })
    const named = db.all<{ id: number }>("SELECT id FROM content WHERE body LIKE '%#' || ? || '#%'", name)
    const filed = (FILED_UNDER[name] ?? []).map((title) => idOf(context, title))
    for (const contentId of new Set([...named.map(({ id }) => id), ...filed])) {
      db.insert('topic_content', { topic_id: topicId, content_id: contentId })
    }
  }
}

/** What everybody looks for, the most wanted first. */
export function addSearches({ db, now }: Context): void {
  const words = [
    '法兰克福',
    '展台设计',
    '机器人',
    '照明展',
    '商务签证',
    '咖啡',
    '布展清单',
    '玩具',
    '面料',
    '充电桩',
    '潮玩',
    '展团',
  ]
  words.forEach((word, i) => {
    for (const user_id of crowd(word, 26 - i * 2))
      db.insert('searches', { user_id, word, at: now() - (i + 1) * 7 * HOUR })
  })
}

import { HOUR_MS } from '#shared/durations'
import type { Context } from '../../../context'
import { sampleUsers, contentIdByTitle } from '../publish'
import { FILED_UNDER, TOPICS } from './topics'

export function addTopics(context: Context): void {
  const { db } = context
  Object.entries(TOPICS).forEach(([name, info], place) => {
    const topicId = db.insert('topics', { name, info })
    const named = db.all<{ id: number }>("SELECT id FROM content WHERE body LIKE '%#' || ? || '#%'", name)
    const filed = (FILED_UNDER[name] ?? []).map((title) => contentIdByTitle(context, title))
    for (const contentId of new Set([...named.map(({ id }) => id), ...filed])) {
      db.insert('topic_content', { topic_id: topicId, content_id: contentId })
    }
    db.run('UPDATE topics SET cover = ? WHERE id = ?', coverOf(context, topicId), topicId)
    // Users who have viewed a post watch its topics: without this, nearly all demo users would watch every topic.
    db.run(
      'DELETE FROM topic_watchers WHERE topic_id = ? AND user_id NOT IN (SELECT value FROM json_each(?))',
      topicId,
      JSON.stringify(sampleUsers(name, 97 - place * 4 + (name.length % 3))),
    )
  })
}

/** Picks a picture of the topic's posts, if possible one that no other topic uses. */
function coverOf({ db }: Context, topicId: number): string {
  const albums = db.all<{ imgs: string }>(
    `SELECT imgs FROM content WHERE power = 0 AND id IN (SELECT content_id FROM topic_content WHERE topic_id = ?)`,
    topicId,
  )
  const pictures = albums.flatMap(({ imgs }) => imgs.split(';')).filter(Boolean)
  return (
    pictures.find((picture) => !db.value('SELECT 1 FROM topics WHERE cover = ?', picture)) ?? pictures[0]!
  )
}

/** Adds popular searches, the most frequent first. */
export function addSearches({ db, now }: Context): void {
  const words = [
    '法兰克福',
    '参展',
    '机器人',
    '照明展',
    '家具',
    '咖啡',
    '布展',
    '玩具',
    '面料',
    '充电桩',
    '潮玩',
    '展团',
  ]
  words.forEach((word, i) => {
    for (const user_id of sampleUsers(word, 26 - i * 2))
      db.insert('searches', { user_id, word, at: now() - (i + 1) * 7 * HOUR_MS })
  })
}

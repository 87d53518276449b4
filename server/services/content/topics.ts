import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'

const FOUND_LIMIT = 20

interface TopicRow {
  id: number
  name: string
  cover: string | null
  info: string | null
}

/** Finds topics by name: the exact name first, then those that begin with the word. */
export function searchTopics({ db }: Context, word: string) {
  return db
    .all<TopicRow>(
      `SELECT id, name, cover, info FROM topics WHERE :word <> '' AND instr(lower(name), lower(:word))
       ORDER BY lower(name) = lower(:word) DESC, instr(lower(name), lower(:word)) = 1 DESC, id LIMIT ${FOUND_LIMIT}`,
      { word },
    )
    .map(topicItem)
}

function topicItem({ id, name, cover, info }: TopicRow) {
  return { talkid: id, talkname: name, title: name, urlimg: mediaUrl(cover), info: info ?? '' }
}

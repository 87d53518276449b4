import { VISIBILITY } from '#shared/audience'
import { matchedNames, TOPIC_PATTERN } from '#shared/mentions'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { MAX_ROWS, type Paging } from '../../http/paging'
import { fail } from '../../http/reply'
import { isNamed } from '../accounts/anonymity'
import { CHOICE } from '../choices'
import { SUSPENDED } from './content'
import { POSTS } from './kinds'
import { listPostRows } from './postRows'

const MAX_RESULTS = 20

/** Maximum number of a topic's newest posts that are searched for images. */
const MAX_SCANNED_POSTS = 30
const MAX_THUMBS = 3

const MAX_VIEWERS = 3
/** Latest viewers that are searched for avatars: more than are shown, since some users are anonymous. */
const MAX_SAMPLED_VIEWERS = 12

interface TopicRow {
  id: number
  name: string
  cover: string | null
  info: string | null
  watchers: number
  /** Images of the newest posts: a JSON list with one text for each post. */
  albums: string
  /** Avatars of the latest viewers that ":me" may know, as a JSON list. */
  avatars: string
}

/** The columns of a `TopicRow`; the table is "t". */
const COLUMNS = `t.id, t.name, t.cover, t.info, t.watchers,
  (SELECT json_group_array(imgs) FROM (
    SELECT imgs FROM (SELECT c.imgs, c.public, c.power FROM topic_content tc JOIN content c ON c.id = tc.content_id
      WHERE tc.topic_id = t.id AND NOT ${SUSPENDED} ORDER BY tc.at DESC LIMIT ${MAX_SCANNED_POSTS})
    WHERE public = 1 AND power = ${VISIBILITY.all} AND imgs <> '' LIMIT ${MAX_THUMBS})) AS albums,
  (SELECT json_group_array(avatar) FROM (
    SELECT u.avatar FROM (SELECT user_id, at FROM topic_watchers WHERE topic_id = t.id ORDER BY at DESC LIMIT ${MAX_SAMPLED_VIEWERS}) w
    JOIN users u ON u.id = w.user_id WHERE ${isNamed('u')} ORDER BY w.at DESC LIMIT ${MAX_VIEWERS})) AS avatars`

/** SQL condition: the topic "t" isn't one that only suspended users have used. */
const IS_OPEN = `(NOT EXISTS(SELECT 1 FROM topic_content WHERE topic_id = t.id)
  OR EXISTS(SELECT 1 FROM topic_content tc JOIN content c ON c.id = tc.content_id WHERE tc.topic_id = t.id AND NOT ${SUSPENDED}))`

const ORDERS = {
  /** Most viewers lately: the weight of a view decays exponentially. */
  hottest: 't.heat DESC, t.id DESC',
  /** Most viewers of all time. */
  mostWatched: 't.watchers DESC, t.id DESC',
}

export function listTopics(
  { db }: Context,
  me: number,
  order: keyof typeof ORDERS,
  { size, offset }: Pick<Paging, 'size' | 'offset'>,
) {
  const sql = `SELECT ${COLUMNS} FROM topics t WHERE ${IS_OPEN} ORDER BY ${ORDERS[order]} LIMIT :size OFFSET :offset`
  return db
    .all<TopicRow>(sql, { me, size, offset })
    .map((topic, i) => ({ ...topicItem(topic), rank: offset + i + 1 }))
}

/** Maximum number of a city's newest posts that are searched for topics. */
const MAX_POSTS_PER_CITY = 100

/** Topics of posts from this province, then the most viewed ones. */
export function topicsNear(
  context: Context,
  me: number,
  province: string,
  { size, offset }: Pick<Paging, 'size' | 'offset'>,
) {
  const { db } = context
  const near = db.column(
    `SELECT tc.topic_id FROM dics p JOIN dics city ON city.parent_id = p.id
       JOIN topic_content tc ON tc.content_id IN (
         SELECT id FROM content c INDEXED BY content_c
         WHERE c.city = city.name AND public = 1 AND kind IN(${POSTS}) AND NOT ${SUSPENDED} ORDER BY published_at DESC LIMIT ${MAX_POSTS_PER_CITY})
     WHERE p.type = ${CHOICE.region} AND city.type = p.type AND substr(p.name, 1, length(:province)) = :province
     GROUP BY tc.topic_id ORDER BY count(*) DESC, tc.topic_id`,
    { province },
  )
  const watched = db.column(
    `SELECT id FROM topics t WHERE ${IS_OPEN} ORDER BY ${ORDERS.mostWatched} LIMIT ${MAX_ROWS}`,
  )
  return topicsOf(context, me, [...new Set([...near, ...watched])].slice(offset, offset + size))
}

export const countTopics = ({ db }: Context): number => db.value('SELECT count(*) FROM topics')!

/** Topics whose name contains the word: the exact name first, then names that start with it. */
export function searchTopics(context: Context, me: number, word: string) {
  const found = context.db.column(
    `SELECT id FROM topics t WHERE :word <> '' AND instr(folded(name), folded(:word)) AND ${IS_OPEN}
     ORDER BY folded(name) = folded(:word) DESC, instr(folded(name), folded(:word)) = 1 DESC, id LIMIT ${MAX_RESULTS}`,
    { word },
  )
  return topicsOf(context, me, found)
}

/** Offers the searched word as a new topic, unless one has this name. The first post that mentions it creates it. */
export function suggestTopics(context: Context, me: number, word: string) {
  const found = searchTopics(context, me, word)
  const [name = ''] = matchedNames(`#${word}#`, TOPIC_PATTERN, 1)
  const isNew = name === word && found[0]?.title.toLowerCase() !== word.toLowerCase()
  return isNew ? [...found, newTopic(word)] : found
}

const newTopic = (name: string) =>
  topicItem({ id: 0, name, cover: null, info: null, watchers: 0, albums: '[]', avatars: '[]' })

const topicsOf = ({ db }: Context, me: number, ids: number[]) =>
  ids.map((id) => topicItem(db.get<TopicRow>(`SELECT ${COLUMNS} FROM topics t WHERE id = :id`, { me, id })!))

/** A topic with one page of its posts, newest first. */
export function topicDetail(context: Context, me: number, id: number, paging: Paging) {
  const topic = context.db.get<Pick<TopicRow, 'name' | 'info'>>(
    'SELECT name, info FROM topics WHERE id = ?',
    id,
  )
  if (!topic) return fail(404, '话题不存在或已下线')

  const posts = context.db.column(
    `SELECT content_id FROM topic_content WHERE topic_id = ? ORDER BY at DESC, content_id DESC LIMIT ${MAX_ROWS}`,
    id,
  )
  const page = listPostRows(context, me, posts, paging)
  return { ...page, talkname: topic.name, info: topic.info ?? '' }
}

function topicItem({ id, name, cover, info, watchers, albums, avatars }: TopicRow) {
  const thumbs = thumbsOf(JSON.parse(albums)).map(mediaUrl)
  return {
    talkid: id,
    talkname: name,
    title: name,
    urlimg: mediaUrl(cover) || (thumbs[0] ?? ''),
    info: info ?? '',
    thumbs,
    avatars: (JSON.parse(avatars) as (string | null)[]).map(mediaUrl),
    watchCount: watchers,
    heat: watchers,
  }
}

/** First one image from each post, then further images of the same posts. */
function thumbsOf(albums: string[]): string[] {
  const pictures = albums.map((album) => album.split(';'))
  return [...pictures.map(([first]) => first), ...pictures.flatMap(([, ...others]) => others)].slice(
    0,
    MAX_THUMBS,
  )
}

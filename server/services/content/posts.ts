/*
 * Loads posts by id and shapes them into the records that lists show. One query fetches the rows
 * with their author, first image and video, `postsOf` puts them back into the order of the ids,
 * and `postItem` converts each to the app's field names. Visibility is not checked here, so
 * callers have to filter the ids beforehand.
 */
import { truncate } from '#shared/characters'
import { htmlToLine } from '#shared/htmlText'
import type { Context } from '../../context'
import { mediaUrl, mediaUrls } from '../../http/media'
import { dateText, timeText, type TimeZone } from '../../time'
import { durationText } from '../files/videoDuration'
import { firstPicture } from './content'
import { KIND } from './kinds'

interface PostRow {
  id: number
  kind: number
  user_id: number
  title: string
  /** Start of the text, if there is no title. */
  bodyStart: string
  imgs: string
  nickname: string
  avatar: string | null
  likes: number
  comments: number
  collects: number
  seconds: number | null
  width: number | null
  height: number | null
  top_at: number | null
  published_at: number | null
  start_at: number | null
  end_at: number | null
  zone: TimeZone
}

/**
 * The body is read only for posts without a title, and then just its first 1000 characters, as
 * `postItem` needs no more than a short line of it.
 */
const COLUMNS = `
  c.id, c.kind, c.user_id, c.title, c.imgs, c.top_at, c.published_at, c.start_at, c.end_at, c.zone, u.nickname, u.avatar, f.width, f.height,
  iif(c.title = '', substr(c.body, 1, 1000), '') AS bodyStart, video.seconds,
  c.likes, c.collects, c.comments + c.answers AS comments`

const MAX_TITLE_CHARS = 40
/**
 * Matches a tag that the cut at 1000 characters split: `Hello <img sr` becomes `Hello `. Otherwise
 * the remains of the tag could end up in the title.
 */
const CUT_OFF_TAG = /<[^>]*$/

/** Posts as list records, in the order of `ids`. */
export function postsOf({ db }: Context, ids: number[]): PostItem[] {
  // A post without images or video keeps its row, with null for size and duration, thanks to the
  // left joins. A post whose author has no row in `users` is dropped.
  const posts = db.all<PostRow>(
    `SELECT ${COLUMNS} FROM content c JOIN users u ON u.id = c.user_id
     LEFT JOIN files f ON f.key = substr(c.imgs, 1, instr(c.imgs || ';', ';') - 1)
     LEFT JOIN files video ON video.key = c.data ->> 'videos'
     WHERE c.id IN (SELECT value FROM json_each(?))`,
    JSON.stringify(ids),
  )
  // `IN` guarantees no order. For ids 7 and 3, the map gives 7 position 0 and 3 position 1, and
  // the sort follows it. An id given twice still yields one record, at its last position.
  const positions = new Map(ids.map((id, i) => [id, i]))
  return posts.sort((one, other) => positions.get(one.id)! - positions.get(other.id)!).map(postItem)
}

export type PostItem = ReturnType<typeof postItem>

function postItem(post: PostRow) {
  return {
    lordid: post.id,
    typeid: post.kind,
    title: post.title || truncate(htmlToLine(post.bodyStart.replace(CUT_OFF_TAG, '')), MAX_TITLE_CHARS),
    imgs: mediaUrls(post.imgs),
    cover: mediaUrl(firstPicture(post)),
    /** Size of the first image: the app reserves its space, which avoids a layout shift. */
    width: post.width,
    height: post.height,
    imgurl: mediaUrl(post.avatar),
    nickname: post.nickname,
    addcode: post.user_id,
    laud: post.likes,
    talk: post.comments,
    keepnum: post.collects,
    addtime: timeText(post.published_at),
    duration: durationText(post.seconds),
    istop: Number(post.top_at !== null),
    ...(post.kind === KIND.exhibition && {
      stime: dateText(post.start_at, post.zone),
      etime: dateText(post.end_at, post.zone),
      lick: post.collects,
    }),
  }
}

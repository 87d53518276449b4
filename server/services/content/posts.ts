import type { Database } from '../../db/database'
import { mediaUrl, mediaUrls } from '../../http/media'
import { type Page, type Paging, selectPage } from '../../http/paging'
import { dateText, timeText } from '../../http/time'
import { firstPicture } from './content'
import { KIND } from './kinds'

interface PostRow {
  id: number
  kind: number
  user_id: number
  title: string
  imgs: string
  nickname: string
  avatar: string | null
  likes: number
  comments: number
  collects: number
  duration: string | null
  width: number | null
  height: number | null
  top_at: number | null
  published_at: number | null
  start_at: number | null
  end_at: number | null
  views: number
}

const COLUMNS = `
  c.id, c.kind, c.user_id, c.title, c.imgs, c.top_at, c.published_at, c.start_at, c.end_at, u.nickname, u.avatar, f.width, f.height,
  c.data ->> 'duration' AS duration,
  c.likes, c.collects, c.views, c.comments + c.answers AS comments`

/**
 * One page of posts as the app lists them. `rest` begins with "WHERE" and orders the rows; in it "c" is the
 * content and "u" its author.
 */
export function selectPosts(
  db: Database,
  rest: string,
  values: Record<string, unknown>,
  paging: Paging,
): Page<PostItem> {
  const sql = `SELECT ${COLUMNS} FROM content c JOIN users u ON u.id = c.user_id
    LEFT JOIN files f ON f.key = substr(c.imgs, 1, instr(c.imgs || ';', ';') - 1) ${rest}`
  return selectPage<PostRow, PostItem>(db, sql, values, paging, postItem)
}

export function findPost(db: Database, id: number): PostItem | undefined {
  return selectPosts(db, 'WHERE c.id = :id', { id }, { page: 0, size: 1, offset: 0 }).list[0]
}

export type PostItem = ReturnType<typeof postItem>

function postItem(post: PostRow) {
  return {
    lordid: post.id,
    typeid: post.kind,
    title: post.title,
    imgs: mediaUrls(post.imgs),
    cover: mediaUrl(firstPicture(post)),
    /** Of the first picture, so that its place can be kept free. */
    width: post.width,
    height: post.height,
    imgurl: mediaUrl(post.avatar),
    nickname: post.nickname,
    addcode: post.user_id,
    laud: post.likes,
    talk: post.comments,
    keepnum: post.collects,
    addtime: timeText(post.published_at),
    duration: post.duration ?? '',
    istop: Number(post.top_at !== null),
    ...(post.kind === KIND.exhibition && {
      stime: dateText(post.start_at),
      etime: dateText(post.end_at),
      lick: post.views,
    }),
  }
}

import type { Id, PostDetail } from '@/api/records'
import { resolveAvatar } from '@/utils/media/avatar'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { INTERACTION_RIGHT } from '#shared/audience'
import { parseMoment } from '#shared/date'
import type { PostExhibitionRecord, PostSection } from './sections'

/** A post as the server sends it. Some posts lack fields or have them under an older name. */
export interface PostRecord extends Omit<Partial<PostDetail>, 'author' | 'tiplordid'> {
  author?: Partial<PostDetail['author']> & { userId?: Id; addnamecity?: string; imgurl?: string }
  /** The body as HTML, like `content` and `text`. */
  othername?: string
  text?: string
  summary?: string
  username?: string
  usertx?: string
  collectCount?: number
  commentCount?: number
  addnamecity?: string
  isFollowed?: boolean
  isFollow?: boolean
  startdatastj?: PostExhibitionRecord
  extraData?: string | PostSection[]
  tiplordid?: Id
  tiptitle?: string
  tipothername?: string
  tipaddress?: string
  /** The original post of a repost. */
  relaylordid?: Id
}

export function isPost(record: PostRecord | null | undefined): record is PostRecord {
  return Boolean(record?.lordid || record?.title || record?.typeid)
}

export function bodyOf({ othername, content, text }: PostRecord): string {
  return othername || content || text || ''
}

export function picturesOf(paths: unknown): string[] {
  const joined = String(paths ?? '')
  return joined
    .split(joined.includes(';') ? ';' : ',')
    .map((path) => path.trim())
    .filter(Boolean)
    .map((path) => resolveMediaUrl(path))
}

export function authorIdOf({ addcode, author }: PostRecord): string {
  return String(addcode || author?.userid || author?.userId || '')
}

export function authorAvatarOf({ author = {}, addimg, imgurl, usertx }: PostRecord): string {
  return resolveAvatar(author.avatar || addimg || author.imgurl, imgurl || usertx)
}

export function authorLine({ authortitle, authorcity }: PostRecord): string {
  return [authortitle, authorcity].filter(Boolean).join(' · ')
}

/** "03-10 发布于 上海"; a date that can't be parsed is shown as it is. */
export function publishTimeText({ adddate, location, addnamecity }: PostRecord): string {
  if (!adddate) return ''

  const date = parseMoment(adddate)
  const twoDigits = (value: number): string => String(value).padStart(2, '0')
  const day = isNaN(+date) ? adddate : `${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
  const place = location || addnamecity
  return place ? `${day} 发布于 ${place}` : day
}

export interface Relation {
  isAuthor: boolean
  /** The viewer follows the author; `followsMe` is the reverse. */
  follows: boolean
  followsMe: boolean
}

/** Tells whether an author's setting ("all", "fans", "mutual followers", "only me") includes the viewer. */
export function isAllowed(who: unknown, { isAuthor, follows, followsMe }: Relation): boolean {
  if (isAuthor) return true
  if (who === INTERACTION_RIGHT.fans) return follows
  if (who === INTERACTION_RIGHT.friends) return follows && followsMe
  return who !== INTERACTION_RIGHT.author
}

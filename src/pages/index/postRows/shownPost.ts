import type { RowPost } from '@/api/home'
import { ContentType, type Id } from '@/api/records'
import { feedCard } from '@/components/feed/feedItems'
import { openPost, openVideo } from '@/components/feed/openPost'
import { firstImageUrl } from '@/utils/media/mediaUrl'
import { openActivity, openGroupTour, openVisa } from '@/utils/page/open'
import { countOf } from '@/utils/text/counts'
import { parseMoment, timeAgo } from '#shared/date'
import { truncate } from '#shared/characters'
import { htmlToLine } from '#shared/htmlText'
import { PRODUCT_TYPE } from '#shared/kinds'

/** A post in a list, with the viewer's like and favourite. */
export interface ShownPost extends RowPost {
  isLiked: boolean
  isCollected: boolean
  /** New since the user's last visit. */
  __unread?: boolean
}

/** Texts of a row, which differ between lists. */
export interface RowTexts {
  name: string
  /** Label beside the author's name. */
  tag?: string
  /** Text under the author's name. */
  line: string
  avatar: string
  time: string
}

/** Longer than any row shows. */
const MAX_INTRO_CHARS = 300

export function toShownPost(post: RowPost): ShownPost {
  return {
    ...post,
    laud: countOf(post.laud),
    talk: countOf(post.talk ?? post.reviewcount),
    keepnum: countOf(post.keepnum ?? post.collect),
    isLiked: false,
    isCollected: false,
  }
}

/** Relative time of a post, or after a week its date in the given format. Values that are no time stay unchanged. */
export function formatTime(published: unknown, now: number, formatDate: (date: Date) => string): string {
  const date = parseMoment(published)
  return Number.isNaN(date.getTime()) ? String(published ?? '') : (timeAgo(date, now, 7) ?? formatDate(date))
}

/** Start of the post's text. Empty if it only repeats the title. */
export function getIntro({ content, othername, summary, title }: Partial<RowPost>): string {
  const text = content || othername || summary || ''
  const intro = htmlToLine(text.includes('### ') ? stripMarkdown(text) : text)
  return intro === (title ?? '').replace(/\s+/g, ' ').trim() ? '' : truncate(intro, MAX_INTRO_CHARS)
}

/** Removes Markdown marks, as in "- **机场**：*打车四十分钟*". */
const stripMarkdown = (text: string): string =>
  text.replace(/^\s*(?:### |(?:>|&gt;) |[-*] )/gm, '').replace(/\*+([^*\n]+)\*+/g, '$1')

export const authorIdOf = ({ userId, userid, addcode }: Partial<RowPost>): Id =>
  userId || userid || addcode || ''

export function openShownPost(post: ShownPost): void {
  const { lordid, typeid, producetype } = post
  const card = { ...feedCard(post), img: firstImageUrl(post.imgs), isLiked: post.isLiked }
  if (producetype === PRODUCT_TYPE.groupTour) void openGroupTour(lordid)
  else if (producetype === PRODUCT_TYPE.visa) void openVisa(lordid)
  else if (typeid === ContentType.activity) void openActivity(lordid)
  else if (typeid === ContentType.video) openVideo(card)
  else openPost(card)
}

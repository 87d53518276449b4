import type { PostDetail } from '@/api/records'
import { currentUserId } from '@/utils/login/session'
import { resolveAvatar } from '@/utils/media/avatar'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { countOf } from '@/utils/text/counts'
import { editorHtmlToText } from '#shared/htmlText'

/** A video as the player shows it. Likes and counts are updated here, for a swipe back. */
export interface VideoDetail {
  id: string
  title: string
  description: string
  /** Topic names. */
  tags: string[]
  /** Empty if the post has no video. */
  videoUrl: string
  width: number
  height: number
  coverImage: string
  isLiked: boolean
  isCollected: boolean
  /** Id of the user for whom the video was loaded; empty for a guest. */
  viewerId: string
  isFollowed: boolean
  likeCount: number
  commentCount: number
  collectCount: number
  shareCount: number
  author: { userId: string; nickname: string; avatar: string; usertitle: string; location: string }
  /** The original record, which holds the permissions. */
  post: PostDetail
}

/** Maps a post to a video. Older posts have other field names: the first one with a value counts. */
export function videoDetail(id: string, post: PostDetail): VideoDetail {
  const record = post as unknown as Record<string, unknown>
  const author = (post.author ?? {}) as unknown as Record<string, unknown>
  const first = (...names: string[]): unknown =>
    names.map((name) => record[name]).find((value) => value != null)
  const count = (...names: string[]): number => Math.trunc(countOf(first(...names)))
  const text = (...values: unknown[]): string => String(values.find(Boolean) ?? '')

  return {
    id,
    title: text(post.title),
    description: editorHtmlToText(text(record.description, post.content)),
    tags: [record.tags ?? '']
      .flat()
      .flatMap((tags) => String(tags).split(/[,，;]/))
      .map((tag) => tag.replaceAll('#', '').trim())
      .filter(Boolean),
    videoUrl: mediaUrlOf(text(record.videos, record.videoUrl, record.videourl, record.url)),
    width: count('videoWidth', 'videowidth', 'video_width'),
    height: count('videoHeight', 'videoheight', 'video_height'),
    coverImage: mediaUrlOf(
      text(record.imgs, record.coverImage, record.cover, record.imgurl).split(/[,;]/)[0]!,
    ),
    viewerId: currentUserId(),
    isLiked: Boolean(first('isdianzan', 'isLiked', 'liked')),
    isCollected: Boolean(first('isshoucang', 'isCollected', 'collected')),
    isFollowed: Boolean(post.guanzhuta || record.isFollowed),
    likeCount: count('laud'),
    commentCount: count('talk', 'commentCount', 'commentcount', 'reviewcount'),
    collectCount: count('keepnum', 'collectCount', 'shoucangnum'),
    shareCount: count('shareNum', 'shareCount', 'sharenum'),
    author: {
      userId: text(author.userid, author.userId, post.addcode, record.usercode),
      nickname: text(author.nickname, author.addname, post.addname, record.username),
      avatar: resolveAvatar(author.avatar, author.imgurl || post.imgurl),
      usertitle: text(author.usertitle, post.authortitle),
      location: text(author.location, author.addnamecity, post.authorcity),
    },
    post,
  }
}

/** The author's title and city. */
export function authorLine({ usertitle, location }: VideoDetail['author']): string {
  return [usertitle, location].filter(Boolean).join(' · ')
}

function mediaUrlOf(path: string): string {
  return path.trim() && resolveMediaUrl(path.trim())
}

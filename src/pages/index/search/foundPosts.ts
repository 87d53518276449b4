/*
 * Builds the data of a feed card from a search result. Where a value can stand in several fields,
 * the first truthy one wins, so an empty string or 0 passes on to the next field. Pictures go
 * through `pictureUrl` and `avatarUrl`, whose empty result leads to a default picture.
 */
import { ContentType, type Id, type Post } from '@/api/records'
import type { FeedCard } from '@/components/feed/feedItems'
import { DEFAULT_AVATAR } from '@/utils/media/mediaUrl'
import { avatarUrl, pictureUrl } from './foundPictures'

/** A search result. Different servers send the same value in different fields. */
export interface FoundPost extends Partial<Post> {
  id?: Id
  postId?: Id
  typeId?: number
  summary?: string
  content?: string
  avatar?: string
  authorAvatar?: string
  addcodeimgurl?: string
  coverImage?: string
  img?: string
  authorName?: string
  username?: string
  likeCount?: number
  commentCount?: number
  userId?: Id
  authorId?: Id
  videoUrl?: string
  videos?: string
  videourl?: string
}

export interface FoundPostCard extends FeedCard {
  answerCount: number
}

export function foundPostCard(post: FoundPost): FoundPostCard {
  // A missing or non-numeric type becomes 0 instead of NaN. Example: `typeId` 0 with `typeid` "3"
  // gives 3.
  const typeid = Number(post.typeId || post.typeid) || 0
  // The first filled field alone is tested: if it holds no complete address, the default avatar is
  // used, even if a later field has one.
  const avatar =
    avatarUrl(post.avatar || post.authorAvatar || post.imgurl || post.addcodeimgurl) || DEFAULT_AVATAR
  const isQuestion = typeid === ContentType.question
  return {
    typeid,
    id: post.postId || post.lordid || post.id || '',
    title: post.title || post.summary || post.content || '',
    avatar,
    img:
      pictureUrl(post.coverImage || post.imgs || post.img) || (isQuestion ? avatar : '/static/img/bg01.png'),
    ratio: post.width && post.height ? post.width / post.height : undefined,
    nickname: post.nickname || post.authorName || post.username || '用户',
    likeCount: post.likeCount || post.laud || 0,
    isLiked: false,
    answerCount: post.commentCount || post.talk || 0,
    userId: post.userId || post.authorId || post.addcode || '',
    isVideo: typeid === ContentType.video || Boolean(post.videoUrl || post.videos || post.videourl),
  }
}

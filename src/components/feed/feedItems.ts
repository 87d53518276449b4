import { ContentType, type Post } from '@/api/records'
import { imgCache } from '@/utils/media/imgCache'
import { DEFAULT_AVATAR, firstImageUrl, resolveMediaUrl } from '@/utils/media/mediaUrl'

/** A post in a feed of two columns. */
export interface FeedCard {
  id: number | string
  title: string
  /** The cover; empty when there is none. */
  img: string
  /** The cover's width divided by its height, where the server knows it. */
  ratio?: number
  avatar: string
  nickname: string
  /** The author's id. */
  addcode?: number
  /** Where a tap on the author doesn't open the post, but tells of the author. */
  userId?: number | string
  likeCount: number
  isLiked: boolean
  typeid: number
  isVideo: boolean
  duration?: string
  /** Set by `listInteractionMixin`. */
  isCollected?: boolean
  collectCount?: number
}

/** A question as a tile, which a picture fills: its own, else the author's. */
export interface QuestionCard extends FeedCard {
  cardCover: string
}

const AVATAR_WIDTH = 22
const TILE_WIDTH = 235

/** The server leaves out what a post has not. */
export type FeedItem = Partial<Post> & { username?: string; addname?: string }

export function feedCard(item: FeedItem): FeedCard {
  const cover = firstImageUrl(item.imgs)
  const avatar = firstImageUrl(item.imgurl)
  return {
    id: item.lordid!,
    title: item.title ?? '',
    img: cover && imgCache.cachedCover(cover),
    ratio: item.width && item.height ? item.width / item.height : undefined,
    avatar: avatar ? imgCache.cachedCover(avatar, AVATAR_WIDTH) : DEFAULT_AVATAR,
    nickname: item.nickname || item.username || item.addname || '',
    addcode: item.addcode,
    likeCount: item.laud ?? 0,
    isLiked: false,
    typeid: item.typeid!,
    isVideo: item.typeid === ContentType.video,
  }
}

export function questionCard(item: FeedItem): QuestionCard {
  const card = feedCard(item)
  return { ...card, cardCover: card.img || imgCache.cachedCover(resolveMediaUrl(item.imgurl), TILE_WIDTH) }
}

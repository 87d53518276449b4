import { ContentType, type Post } from '@/api/records'
import { imgCache } from '@/utils/media/imgCache'
import { DEFAULT_AVATAR, firstImageUrl, resolveMediaUrl } from '@/utils/media/mediaUrl'

/** A post as feeds show it. */
export interface FeedCard {
  id: number | string
  title: string
  /** The cover; "" without one. */
  img: string
  /** Aspect ratio (width / height) of the cover, if the server knows it. */
  ratio?: number
  avatar: string
  nickname: string
  /** The author's id. */
  addcode?: number
  /** If set, a tap on the author emits "author" instead of opening the post. */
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

/** A question whose tile has a background picture: the cover, or the author's avatar. */
export interface QuestionCard extends FeedCard {
  cardCover: string
}

const AVATAR_WIDTH_PX = 22
const TILE_WIDTH_PX = 235

/** A post from the server, which leaves out empty fields. */
export type FeedItem = Partial<Post> & { username?: string; addname?: string }

export function feedCard(item: FeedItem): FeedCard {
  const cover = firstImageUrl(item.imgs)
  const avatar = firstImageUrl(item.imgurl)
  return {
    id: item.lordid!,
    title: item.title ?? '',
    img: cover && imgCache.cachedCover(cover),
    ratio: item.width && item.height ? item.width / item.height : undefined,
    avatar: avatar ? imgCache.cachedCover(avatar, AVATAR_WIDTH_PX) : DEFAULT_AVATAR,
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
  return { ...card, cardCover: card.img || imgCache.cachedCover(resolveMediaUrl(item.imgurl), TILE_WIDTH_PX) }
}

import type { OwnListItem, OwnItemKind } from '@/api/mine'
import { ContentType } from '@/api/records'
import { type FeedCard, feedCard, type FeedItem } from '@/components/feed/feedItems'
import { openPost, openVideo } from '@/components/feed/openPost'
import type { PagePath, PageUrl } from '@/platform/navigation'
import { distanceKm, type Point } from '#shared/distance'
import { PRODUCT_TYPE } from '#shared/kinds'
import { cachedImg } from '@/utils/media/cachedImages'
import { firstImageUrl } from '@/utils/media/mediaUrl'
import { listTime } from '#shared/activityTime'

/** A draft, a favourite or an entry of the browsing history, as its card shows it. */
export interface OwnCard {
  id: string
  kind: OwnItemKind
  title: string
  /** URL of the cover or of the default image. */
  cover: string
  /** Height of the cover in a column. */
  heightPx: number
  /** Only meaningful for products. */
  isVisa: boolean
  /** Published, but with unpublished changes. */
  isEdited: boolean
  /** The item as a feed card, which its detail page shows while loading. */
  post: FeedCard
  activity?: { place: string; point?: Point; time: string; avatars: string[]; goingCount: number }
}

const CARD_WIDTH_PX = 176
const DEFAULT_COVER_HEIGHT_PX = 240
/** Longer images, such as screenshots, only show their upper part. */
const MAX_COVER_HEIGHT_PX = 2 * CARD_WIDTH_PX
/** For activities and for the default image. */
const WIDE_COVER_HEIGHT_PX = 132

const DEFAULT_COVER = '/static/img/bg01.png'

export function ownCard(item: OwnListItem, kind: OwnItemKind, untitled: string): OwnCard {
  const id = String(item.lordid || item.targetId || item.id || '')
  const cover = [item.cover, item.coverImage, item.imgs, item.img]
    .map((path) => firstImageUrl(path))
    .find(Boolean)
  return {
    id,
    kind,
    title: item.title || item.name || untitled,
    cover: cover ? cachedImg(cover, CARD_WIDTH_PX) : DEFAULT_COVER,
    heightPx: kind === 'activity' || !cover ? WIDE_COVER_HEIGHT_PX : coverHeight(item),
    isVisa: item.productType !== PRODUCT_TYPE.groupTour && item.typeid !== PRODUCT_TYPE.groupTour,
    isEdited: Boolean(item.isEdited),
    post: { ...feedCard(item as FeedItem), id },
    activity: kind === 'activity' ? activityOf(item) : undefined,
  }
}

export function coverHeight({ imgWidth, imgHeight }: Pick<OwnListItem, 'imgWidth' | 'imgHeight'>): number {
  const [width, height] = [Number(imgWidth), Number(imgHeight)]
  if (!(height > 0)) return DEFAULT_COVER_HEIGHT_PX
  return Math.min(width > 0 ? Math.round((CARD_WIDTH_PX * height) / width) : height, MAX_COVER_HEIGHT_PX)
}

function activityOf(item: OwnListItem): OwnCard['activity'] {
  const [latitude, longitude] = [item.locationLat, item.locationLng].map((value) => parseFloat(String(value)))
  const hasPosition = Number.isFinite(latitude) && Number.isFinite(longitude)
  return {
    place: item.locationName || item.location || item.address || '',
    point: hasPosition ? { latitude, longitude } : undefined,
    time: listTime(item.startTime || item.activityTime || item.time),
    avatars: item.wishAvatars ?? item.avatars ?? [],
    goingCount: item.wishCount || item.goingCount || 0,
  }
}

/** Distance between an activity and the user; empty if either position is unknown. */
export const distanceLabel = ({ point }: NonNullable<OwnCard['activity']>, here: Point | null): string =>
  here && point ? formatKm(distanceKm(here, point)) : ''

/** "400m", "2.4km", "13km" */
export function formatKm(km: number): string {
  if (km < 1) return `${Math.round(km * 1000)}m`
  return `${km < 10 ? Math.round(km * 10) / 10 : Math.round(km)}km`
}

export function openCard(card: OwnCard): void {
  if (card.post.isVideo) openVideo({ ...card.post, img: card.cover })
  else openPost(card.post, pageOf(card))
}

function pageOf({ kind, isVisa }: OwnCard): PagePath | undefined {
  if (kind === 'activity') return '/pages/durad/activeinfo'
  if (kind === 'product') return isVisa ? '/pages/durad/pro_visainfo' : '/pages/durad/pro_groupinfo'
  return kind === 'zhan' ? '/pages/info/zhan' : undefined
}

export function draftEditorUrl({ id, kind, isVisa, post }: OwnCard): PageUrl {
  if (kind === 'activity') return `/pages/post/post_activity?id=${id}`
  if (kind === 'product') return isVisa ? `/pages/post/post_visa?id=${id}` : `/pages/post/post_group?id=${id}`
  if (kind === 'zhan') return `/pages/post/post_zhan?id=${id}`
  if (post.typeid === ContentType.video) return `/pages/post/post_video4?lordid=${id}`
  if (post.typeid === ContentType.question) return `/pages/post/post_wenda1?lordid=${id}`
  return `/pages/post/post_lord4?lordid=${id}`
}

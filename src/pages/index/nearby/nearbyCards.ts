/*
 * Turns exhibitions, topics and activities from the server into one common card shape, so that a
 * single component can show all three. Each converter fills in missing counts, titles and
 * pictures. Topics and activities bring their own avatars, while exhibitions start without any and
 * take them from a shared pool by position.
 */
import type { Activity, Post, Topic } from '@/api/records'
import { ACTIVITY_COVER } from '@/components/activities/activityCard'
import type { PageUrl } from '@/platform/navigation'
import { DEFAULT_AVATAR, firstImageUrl } from '@/utils/media/mediaUrl'
import { activityUrl, exhibitionUrl, topicUrl } from '@/utils/page/open'
import { ACTIVITY_ICON, NEARBY_IMAGE_1, NEARBY_IMAGE_2 } from '@/utils/pictures'
import { formatDateRange } from '#shared/date'

/**
 * Serves both as the limit for avatars from the server and as the step between cards in the pool,
 * so neighbours start where the previous card ended.
 */
const AVATARS_PER_CARD = 3

export interface NearbyCard {
  id: number
  icon: string
  kind: string
  img: string
  title: string
  /**
   * Only exhibitions have a time; topics and activities leave it empty.
   */
  time: string
  /** "12人同行" */
  people: string
  avatars: string[]
  badge: string
  /** An address, not a function: cards are cached as JSON. */
  url: PageUrl
}

/** An exhibition in the home feed. */
export interface ExhibitionPost extends Partial<Omit<Post, 'lordid'>> {
  /**
   * Required, unlike the other fields, because the card's id and address are built from it.
   */
  lordid: number
  stime?: string
  etime?: string
  showtime?: string
  /**
   * Shown as the number of people; a missing value counts as 0.
   */
  lick?: number
}

/** Exhibitions get their avatars from `pickAvatars`. */
export const nearbyExhibition = (post: ExhibitionPost): NearbyCard => ({
  id: post.lordid,
  icon: NEARBY_IMAGE_1,
  kind: '附近展会',
  img: firstImageUrl(post.imgs, ACTIVITY_COVER),
  title: post.title ?? '',
  time: formatDateRange(post.stime, post.etime, post.showtime),
  people: `${post.lick ?? 0}人同行`,
  avatars: [],
  badge: '一起去',
  url: exhibitionUrl(post.lordid),
})

/**
 * The picture comes from the first thumbnail, while urlimg is only passed on in the address.
 */
export const nearbyTopic = ({ talkid, talkname, urlimg, ...topic }: Topic): NearbyCard => ({
  id: talkid,
  icon: NEARBY_IMAGE_2,
  kind: '附近话题',
  img: firstImageUrl(topic.thumbs?.[0], '/static/img/bg01.png'),
  title: `#${talkname}#`,
  time: '',
  people: `${topic.watchCount ?? 0}人正在围观`,
  avatars: shownAvatars(topic.avatars),
  badge: '围观',
  url: topicUrl(talkid, talkname, urlimg),
})

/**
 * The cover is tried without a fallback, so an empty result moves on to imgs, and only then to the
 * default cover. A joinedCount of 0 is kept and doesn't fall through to joinCount.
 */
export const nearbyActivity = (activity: Activity & { joinCount?: number }): NearbyCard => ({
  id: activity.id,
  icon: ACTIVITY_ICON,
  kind: '附近活动',
  img: firstImageUrl(activity.coverImage) || firstImageUrl(activity.imgs, ACTIVITY_COVER),
  title: activity.title ?? '',
  time: '',
  people: `${activity.joinedCount ?? activity.joinCount ?? 0}人正在参与`,
  avatars: shownAvatars(activity.joinedAvatars),
  badge: '围观',
  url: activityUrl(activity.id),
})

/**
 * Anything but an array gives no avatars, so a missing field is harmless.
 */
const shownAvatars = (avatars: unknown): string[] =>
  Array.isArray(avatars)
    ? avatars.slice(0, AVATARS_PER_CARD).map((avatar) => firstImageUrl(avatar, DEFAULT_AVATAR))
    : []

/** Picks avatars by the card's position, so that neighbouring cards differ. */
export const pickAvatars = (pool: string[], index: number): string[] =>
  pool.length
    ? Array.from({ length: AVATARS_PER_CARD }, (_, i) => pool[(index * AVATARS_PER_CARD + i) % pool.length]!)
    : []

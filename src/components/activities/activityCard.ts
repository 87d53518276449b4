/*
 * Turns activities from the server into the uniform cards that lists show, and whole replies into
 * list pages. A card takes its status from `getActivityStatus` and its time text from `listTime`,
 * while the fallbacks here settle the differing field names. `parseActivityList` leaves the
 * conversion of a row to its caller, so it also serves other kinds of items.
 */
import type { PageOf } from '@/api/activity'
import type { Activity, Id } from '@/api/records'
import { type ActivityStatus, getActivityStatus } from './activityStatus'
import type { ListPage } from '@/components/list/pagedListMixin'
import { firstImageUrl } from '@/utils/media/mediaUrl'
import { listTime } from '#shared/activityTime'
import { ACTIVITY_STATE } from '#shared/states'

/** Cover of an activity without a picture. */
export const ACTIVITY_COVER = '/static/img/bg02.png'

/** An activity as lists show it. */
export interface ActivityCard {
  id: Id
  title: string
  statusLabel: string
  statusType: ActivityStatus['type']
  startTime: string
  endTime: string
  tags: string[]
  showTime: string
  distance: string
  location: string
  coverImage: string
  authorName: string
  authorAvatar: string
  canSignUp: boolean
  wishAvatars: string[]
  wishCount: number
}

/** An activity from the server. Some endpoints use other names for the same fields. */
export interface ActivityItem extends Partial<Omit<Activity, 'tags' | 'imgs'>> {
  /**
   * Used as the card's id if `id` is missing or empty.
   */
  lordid?: Id
  name?: string
  tags?: unknown
  exhibitionName?: string
  imgs?: string | string[]
  nickName?: string
  avatar?: string
  wishUserAvatars?: string[]
  followCount?: number
  likeCount?: number
}

/**
 * The fallbacks use `||`, so an empty string or a zero counts as missing: a `wishCount` of 0 with
 * a `followCount` of 5 gives 5.
 */
export function formatActivityItem(item: ActivityItem): ActivityCard {
  const { startTime = '', endTime = '' } = item
  const { label: statusLabel, type: statusType } = getActivityStatus(item)
  return {
    id: item.id || item.lordid || '',
    title: item.title || item.name || '',
    statusLabel,
    statusType,
    startTime,
    endTime,
    tags: normalizeActivityTags(item),
    showTime: listTime(item.showTime || startTime),
    distance: item.distance || '',
    location: item.location || item.locationName || '',
    coverImage: item.coverImage || firstImageUrl(item.imgs),
    authorName: item.authorName || item.nickName || '',
    authorAvatar: item.authorAvatar || item.avatar || '',
    canSignUp: item.statusId === ACTIVITY_STATE.public || item.canSignUp === true,
    wishAvatars: [item.wishAvatars, item.wishUserAvatars].find(Array.isArray) ?? [],
    wishCount: item.wishCount || item.followCount || item.likeCount || 0,
  }
}

/**
 * An array of tags is used even if it is empty; with anything else, the category and the
 * exhibition name take its place. Blank entries are dropped after trimming, so `[' a ', null, '']`
 * becomes `['a']`.
 */
function normalizeActivityTags({ tags, categoryName, exhibitionName }: ActivityItem): string[] {
  const texts = Array.isArray(tags) ? tags : [categoryName, exhibitionName]
  return texts.map((text) => String(text ?? '').trim()).filter(Boolean)
}

/** Converts a reply with activities or buddy offers to a list page. */
export function parseActivityList<Item, Row>(
  data: { list?: Item[]; pageInfo?: PageOf<Item>['pageInfo'] } | null,
  pageSize: number,
  toRow: (item: Item) => Row,
): ListPage<Row> {
  // A null reply, or one without a list, becomes an empty page.
  const list = data?.list ?? []
  // `??` keeps a false from the server. Without that flag a full page counts as a sign of more, so
  // a last page that happens to be full leads to one more request.
  return { rows: list.map(toRow), hasMore: data?.pageInfo?.hasMore ?? list.length >= pageSize }
}

/*
 * Turns a server record with possible gaps into the complete object that a page shows.
 * `shownActivity` works out the banner images first and hands them to the description, which
 * leaves out pictures with the same file name. The result is a snapshot: `closedText` is computed
 * from the server time at the moment of the call, so it changes only when a record is converted
 * again.
 */
import type { ActivityDetail } from '@/api/activity'
import { ACTIVITY_COVER } from '@/components/activities/activityCard'
import { type ActivityStatus, getActivityStatus } from '@/components/activities/activityStatus'
import { resolveAvatar } from '@/utils/media/avatar'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { closedReason } from '#shared/signUp'
import { ACTIVITY_STATE } from '#shared/states'
import { periodTime } from '#shared/activityTime'
import { htmlParagraphs, type HtmlParagraph } from '@/utils/text/htmlParagraphs'
import { htmlToText } from '#shared/htmlText'
import { serverNow } from '@/utils/serverTime'

const MAX_UNFOLDED_CHARS = 120

/** An activity as the server sends it. Any field may be missing. */
export type ActivityRecord = Partial<Omit<ActivityDetail, 'author'>> & {
  author?: Partial<ActivityDetail['author']>
  /**
   * One truthy value among this, `isFollow` and `isFollowed` is enough for the organiser to be
   * shown as followed.
   */
  guanzhuta?: boolean
  isFollowed?: boolean
}

export interface ShownActivity {
  statusId: number
  status: ActivityStatus
  title: string
  tags: string[]
  /** Never empty. */
  images: string[]
  authorId: string
  authorName: string
  authorAvatar: string
  authorLine: string
  showTime: string
  location: string
  locationShort: string
  /**
   * 0 when the server sends no coordinate or one that isn't a number.
   */
  latitude: number
  longitude: number
  distance: string
  joinedCount: number
  maxCount: number
  closedText: string
  joinedAvatars: string[]
  wishCount: number
  wishAvatars: string[]
  paragraphs: HtmlParagraph[]
  /** A long description is collapsed at first. */
  isLong: boolean
  exhibitionId: number | null
  exhibitionName: string
  /** "50"; empty for a free activity. */
  price: string
  chatGroupId: number | null
  iWished: boolean
  isJoined: boolean
  isFollowed: boolean
}

/**
 * The result is a string, so ids compare equal whether they arrive as numbers or as text. It is
 * empty when the organiser is unknown, which a caller must rule out before comparing it with a
 * user id that may be empty too.
 */
export const organiserIdOf = ({ author, addcode }: ActivityRecord): string =>
  String(author?.userId || addcode || '')

export function shownActivity(record: ActivityRecord): ShownActivity {
  const { author = {}, startTime, endTime, tags = [], categoryName } = record
  // Kept apart from the default cover, so that the description is compared only with pictures of
  // the record itself.
  const images = imagesOf(record)
  // A missing or unreadable status becomes 0. `status` stays blank for every id other than
  // `ACTIVITY_STATE.public`.
  const statusId = Number(record.statusId) || 0
  // `maxPeople` steps in when `maxCount` is missing or 0. `closedReason` gets this same number, so
  // it judges by the limit that is shown.
  const maxCount = record.maxCount || record.maxPeople || 0
  return {
    statusId,
    status: statusId === ACTIVITY_STATE.public ? getActivityStatus(record) : { type: '', label: '' },
    title: record.title || '活动标题',
    tags: tags.length ? tags : [categoryName ?? ''].filter(Boolean),
    images: images.length ? images : [ACTIVITY_COVER],
    authorId: String(author.userId ?? ''),
    authorName: author.nickname || '用户昵称',
    authorAvatar: resolveAvatar(author.avatar),
    authorLine: [author.industry || '行业信息', author.city].filter(Boolean).join(' · '),
    showTime: periodTime(startTime, endTime),
    location: record.locationName || record.location || '',
    locationShort: record.locationName || '',
    latitude: Number(record.locationLat) || 0,
    longitude: Number(record.locationLng) || 0,
    distance: record.distance || '',
    joinedCount: record.joinedCount || 0,
    maxCount,
    closedText: closedReason({ ...record, maxPeople: maxCount }, serverNow()),
    joinedAvatars: resolveUrls(record.joinedAvatars),
    wishCount: record.wishCount || 0,
    wishAvatars: resolveUrls(record.wishAvatars),
    paragraphs: descriptionOf(record, images),
    isLong: htmlToText(record.content).length > MAX_UNFOLDED_CHARS,
    exhibitionId: record.exhibitionId || null,
    exhibitionName: record.exhibitionName || '',
    price: record.feeType === 1 && record.feeAmount ? String(record.feeAmount) : '',
    chatGroupId: record.chatGroupId || null,
    iWished: Boolean(record.iWished),
    isJoined: Boolean(record.isJoined),
    isFollowed: Boolean(record.guanzhuta || record.isFollow || record.isFollowed),
  }
}

/**
 * The wrapper passes on the path alone. Given directly to `map`, `resolveMediaUrl` would receive
 * the index as its second argument, which is meant for a fallback picture.
 */
const resolveUrls = (paths: string[] = []): string[] => paths.map((path) => resolveMediaUrl(path))

function imagesOf({ imgs, coverImage }: ActivityRecord): string[] {
  // "a.jpg; b.jpg," yields two paths: the space is trimmed and the empty last part is dropped. The
  // cover counts only if `imgs` is empty.
  const paths = String(imgs || coverImage || '').split(/[;,]/)
  return resolveUrls(paths.map((path) => path.trim()).filter(Boolean))
}

/** Omits pictures that the banner already shows. */
function descriptionOf({ content, detailImages }: ActivityRecord, images: string[]): HtmlParagraph[] {
  const shown = new Set(images.map(fileNameOf))
  const withoutShown = (imgs: string[]): string[] => imgs.filter((img) => img && !shown.has(fileNameOf(img)))
  // Repeated pictures go first and empty paragraphs second, so a paragraph that held nothing but a
  // banner picture disappears entirely.
  const paragraphs = htmlParagraphs(content)
    .map(({ text, imgs }) => ({ text, imgs: withoutShown(imgs) }))
    .filter(({ text, imgs }) => text || imgs.length)
  const moreImages = withoutShown(resolveUrls(detailImages))
  // Judged after the filtering: a text whose only picture is already in the banner still gets the
  // detail images.
  const hasPictures = paragraphs.some(({ imgs }) => imgs.length)
  return hasPictures || !moreImages.length ? paragraphs : [...paragraphs, { text: '', imgs: moreImages }]
}

/**
 * `y/1.jpg?w=2` gives `1.jpg`. The query and fragment are cut off before the split because they
 * may contain slashes themselves. `split` returns at least one part here, so `at(-1)` is never
 * undefined.
 */
const fileNameOf = (url: string): string =>
  url
    .replace(/[?#].*/, '')
    .split('/')
    .at(-1)!

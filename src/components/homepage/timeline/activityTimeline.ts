import type { ActivityHistoryItem } from '@/api/activity'
import { cachedImg } from '@/utils/media/cachedImages'
import { firstImageUrl } from '@/utils/media/mediaUrl'
import { listTime } from '#shared/activityTime'
import { momentOf, parseDate } from '#shared/date'
import { serverNow } from '@/utils/serverTime'
import type { TimelineEntry } from './months'

const PICTURE_WIDTH_PX = 82

/** An activity from the server. Some endpoints lack fields or use other names for the time. */
export type AttendedActivity = Partial<ActivityHistoryItem> & { createTime?: string; activityTime?: string }

/** Timeline entries for the activities that a user has signed up for, past and coming. */
export const activityEntries = (activities: AttendedActivity[]): TimelineEntry[] =>
  activities.map((activity) => {
    const time = activity.startTime || activity.createTime || ''
    const date = parseDate(time || activity.activityTime)
    const isAhead = momentOf(activity.startAt, time) > serverNow()
    return {
      id: activity.id ?? '',
      title: activity.title || '活动标题',
      picture: cachedImg(
        firstImageUrl(activity.coverImage) || firstImageUrl(activity.imgs),
        PICTURE_WIDTH_PX,
      ),
      line: listTime(time),
      avatars: activity.playAvatars ?? [],
      note: `${activity.playCount ?? 0}人${isAhead ? '报名' : '去过'}`,
      date: isNaN(date.getTime()) ? undefined : date,
    }
  })

import { momentOf } from '#shared/date'
import type { Activity } from '@/api/records'
import { serverNow } from '@/utils/serverTime'

export interface ActivityStatus {
  type: 'recruiting' | 'ongoing' | 'ended' | ''
  /** Empty, like `type`, if a time can't be parsed. */
  label: string
}

type Times = Partial<Pick<Activity, 'startTime' | 'endTime' | 'startAt' | 'endAt'>>

/** Status of an activity by the server's clock. */
export function getActivityStatus({ startTime, endTime, startAt, endAt }: Times): ActivityStatus {
  const [start, end] = [momentOf(startAt, startTime), momentOf(endAt, endTime)]
  const now = serverNow()
  if (isNaN(start) || isNaN(end)) return { type: '', label: '' }
  if (now < start) return { type: 'recruiting', label: '报名中' }
  return now <= end ? { type: 'ongoing', label: '进行中' } : { type: 'ended', label: '已结束' }
}

import { momentOf } from '#shared/date'
import type { Activity } from '@/api/records'
import { serverNow } from '@/utils/serverTime'

export interface ActivityStatus {
  type: 'recruiting' | 'ongoing' | 'ended' | ''
  /** Empty, like the type, when a time cannot be read. */
  label: string
}

type Times = Partial<Pick<Activity, 'startTime' | 'endTime' | 'startAt' | 'endAt'>>

/** Whether an activity has begun, and whether it is over. */
export function getActivityStatus({ startTime, endTime, startAt, endAt }: Times): ActivityStatus {
  const [start, end] = [momentOf(startAt, startTime), momentOf(endAt, endTime)]
  const now = serverNow()
  if (isNaN(start) || isNaN(end)) return { type: '', label: '' }
  if (now < start) return { type: 'recruiting', label: '报名中' }
  return now <= end ? { type: 'ongoing', label: '进行中' } : { type: 'ended', label: '已结束' }
}

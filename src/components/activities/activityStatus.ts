import { parseMoment } from '#rules/date'
import { serverNow } from '@/utils/serverTime'

export interface ActivityStatus {
  type: 'recruiting' | 'ongoing' | 'ended' | ''
  /** Empty, like the type, when a time cannot be read. */
  label: string
}

/** Whether an activity has begun, and whether it is over. */
export function getActivityStatus(startTime?: string, endTime?: string): ActivityStatus {
  const [start, end] = [parseMoment(startTime).getTime(), parseMoment(endTime).getTime()]
  const now = serverNow()
  if (isNaN(start) || isNaN(end)) return { type: '', label: '' }
  if (now < start) return { type: 'recruiting', label: '报名中' }
  return now <= end ? { type: 'ongoing', label: '进行中' } : { type: 'ended', label: '已结束' }
}

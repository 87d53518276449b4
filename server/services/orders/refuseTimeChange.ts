import { fail } from '../../http/reply'
import { dayEnd } from '../../time'
import type { ContentRow } from '../content/content'
import { isOver } from './periods'

type Times = Pick<ContentRow, 'start_at' | 'end_at' | 'zone'>

const TEXTS = {
  time: {
    isOver: '活动已结束且有人参加，请发布一个新活动',
    isPast: '已有人报名，活动时间不能早于现在，请重新选择',
  },
  showtime: {
    isOver: '展会已结束且有人预订，请发布一个新展会',
    isPast: '已有人预订，展会时间不能早于现在，请重新选择',
  },
}

/**
 * Protects the guests. A past event can't be moved to the future: the one they attended would disappear, or old tickets
 * would admit again. A start or end that is still ahead can't be moved to the past: they would come too late. `field` is
 * the name of the dates in the form.
 */
export function refuseTimeChange(
  { sold, ...before }: Times & Pick<ContentRow, 'sold'>,
  after: Partial<Times>,
  now: number,
  field: keyof typeof TEXTS,
): void {
  if (!sold) return
  // A mistaken end can be moved later while the day isn't over.
  const isSameDay = before.start_at === after.start_at && dayEnd(before.end_at ?? now, before.zone) > now
  if (isOver(before, now) && !isOver(after, now) && !isSameDay) fail(409, TEXTS[field].isOver, field)

  const isMovedToPast = (edge: 'start_at' | 'end_at'): boolean =>
    (before[edge] ?? Infinity) > now && (after[edge] ?? 0) <= now
  if (isMovedToPast('start_at') || isMovedToPast('end_at')) fail(409, TEXTS[field].isPast, field)
}

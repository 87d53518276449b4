import type { TicketRecord } from '@/api/ticket'
import type { Ticket } from './ticket'

export function toTicket(record: TicketRecord): Ticket {
  const [start = '', end = ''] = (record.activityTime ?? '').split('~').map((time) => time.trim())
  return {
    id: String(record.id),
    title: record.title || '活动标题',
    coverImage: record.coverImage ?? '',
    startTime: record.startTime || start,
    endTime: record.endTime || end,
    startAt: record.startAt,
    endAt: record.endAt,
    address: record.address ?? '',
    category: record.category ?? '',
    status: Number(record.status) || 0,
    statusText: record.statusText ?? '',
    isPass: Boolean(record.isPass),
    isDaily: Boolean(record.isDaily),
    usedUntil: record.usedUntil ?? null,
    isGone: Boolean(record.deleted),
    isCancelled: Boolean(record.cancelled),
    isMoved: Boolean(record.moved),
    isPaid: Boolean(record.paid),
    holder: record.visitors?.[0]?.name ?? '',
  }
}

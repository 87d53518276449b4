import { expect, test, vi } from 'vitest'
import { toTicket } from './toTicket'
import { ticketState } from './ticket'
import { ticketLabel, ticketTime } from './ticketTexts'

const past = { activityTime: '2026-03-08 09:00 ~ 2026-03-09 12:00' }

test.each([
  { record: { status: 1 }, state: 'open', label: '待验票' },
  { record: { status: '2', ...past }, state: 'used', label: '已验票' },
  { record: { status: 3, ...past }, state: 'refunded', label: '已退款' },
  { record: { status: 1, ...past }, state: 'expired', label: '已过期' },
  { record: { status: 1, startTime: '2026-03-08 09:00' }, state: 'expired', label: '已过期' },
  {
    record: { status: 1, startTime: '2026-03-08 09:00', endTime: '2026-03-11' },
    state: 'open',
    label: '待验票',
  },
  { record: { status: 2, deleted: true }, state: 'gone', label: '已失效' },
  { record: { status: 4, statusText: '审核中' }, state: '', label: '审核中' },
  { record: {}, state: '', label: '--' },
])('a ticket with $record is "$state"', ({ record, state, label }) => {
  vi.setSystemTime(new Date('2026-03-10T12:00:00+08:00'))
  const ticket = toTicket({ id: '1', ...record })
  expect([ticketState(ticket), ticketLabel(ticket)]).toEqual([state, label])
})

test.each([
  ['2025-03-08 09:00 ~ 2025-03-08 17:30', '周六 03.08 09:00-17:30'],
  ['2025-03-08 09:00 ~ 2025-03-09 12:00', '周六 03.08 09:00-03.09 12:00'],
  ['2025-03-08 09:00 ~ 待定', '周六 03.08 09:00'],
  ['', '--'],
])('the ticket time "%s" reads "%s"', (activityTime, text) => {
  expect(ticketTime(toTicket({ id: '1', activityTime }))).toBe(text)
})

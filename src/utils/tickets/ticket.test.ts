import { expect, test, vi } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { toTicket } from './toTicket'
import { canRefundLate, ticketState } from './ticket'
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

test('a ticket for an activity of several days is open again on the next one, and stays used after the last', () => {
  const usedUntil = Date.parse('2026-03-11T00:00:00+08:00')
  const ticket = toTicket({ id: '1', isDaily: true, status: 2, usedUntil, endAt: usedUntil + DAY_MS })
  const labelAt = (now: number) => {
    vi.setSystemTime(now)
    return ticketLabel(ticket)
  }
  expect([-1000, 0, 2 * DAY_MS].map((ms) => labelAt(usedUntil + ms))).toEqual(['已验票', '待验票', '已验票'])
})

test('a ticket for an exhibition is used for one day, also in an offline copy, and shows days without times', () => {
  const usedUntil = Date.parse('2026-03-11T00:00:00+08:00')
  const days = {
    startTime: '2026-03-10',
    endTime: '2026-03-12',
    endAt: Date.parse('2026-03-12T23:59:59+08:00'),
  }
  const ticket = toTicket({ id: '1', isPass: true, status: 2, usedUntil, moved: true, ...days })
  vi.setSystemTime(usedUntil - 1000)
  expect([ticketLabel(ticket), ticketTime(ticket)]).toEqual(['已验票', '3月10日-12日'])
  vi.setSystemTime(usedUntil)
  expect([ticketLabel(ticket), canRefundLate(ticket)]).toEqual(['待验票', false])
  vi.setSystemTime(usedUntil + 3 * DAY_MS)
  expect(ticketLabel(ticket)).toBe('已验票')
})

test.each([
  ['2025-03-08 09:00 ~ 2025-03-08 17:30', '周六 03.08 09:00-17:30'],
  ['2025-03-08 09:00 ~ 2025-03-09 12:00', '周六 03.08 09:00-03.09 12:00'],
  ['2025-03-08 09:00 ~ 待定', '周六 03.08 09:00'],
  ['', '--'],
])('the ticket time "%s" reads "%s"', (activityTime, text) => {
  expect(ticketTime(toTicket({ id: '1', activityTime }))).toBe(text)
})

/*
 * Checks that ticket states, activity labels, the recall of messages and relative times follow the
 * server's clock when the phone's is three hours off. The app learns the server time from the
 * `date` header of a single reply, which therefore has to come before the checks.
 */
import { expect, test, vi } from 'vitest'
import { getActivityStatus } from '@/components/activities/activityStatus'
import { newMessage } from '@/pages/messages/chat/listedMessage'
import { canRecallMessage } from '@/pages/messages/chat/menu/messageActions'
import { formatTime } from '@/pages/messages/shared/relativeTime'
import { fakeServer, ok } from '@/testing/fakeServer'
import { http } from '@/utils/request'
import { toTicket } from '@/utils/tickets/toTicket'
import { ticketState } from '@/utils/tickets/ticket'
import { HOUR_MS, MINUTE_MS } from '#shared/durations'

const NOW = Date.parse('2026-03-10T10:05:00+08:00')

test.each([3 * HOUR_MS, -3 * HOUR_MS])(
  'a phone whose clock is %i ms ahead shows states by the server time',
  async (ahead) => {
    vi.useFakeTimers({ now: NOW + ahead })
    fakeServer(() => ({ ...ok(), headers: { date: new Date(NOW).toUTCString() } }))
    await http.get('/open/app/config')
    // The server time runs on from the reply to 10:06, while the phone shows 13:06 or 07:06, both
    // outside the event from 10:00 to 12:00.
    vi.advanceTimersByTime(MINUTE_MS)

    const [startTime, endTime] = ['2026-03-10 10:00', '2026-03-10 12:00']
    expect(ticketState(toTicket({ id: '1', status: 1, startTime, endTime }))).toBe('open')
    expect(getActivityStatus({ startTime, endTime }).label).toBe('进行中')
    const sent = { ...newMessage(1, null, { messageType: 0 }), messageId: 7 }
    expect(canRecallMessage({ ...sent, addtime: new Date(NOW).toISOString() })).toBe(true)
    // `newMessage` has to stamp messages with the server time as well, or this would be three
    // hours off.
    expect(formatTime(sent.addtime, 'notice')).toBe('0秒前')
    expect(formatTime('2026-03-10 10:03:00', 'notice')).toBe('3分钟前')
  },
)

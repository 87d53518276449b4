import { beforeEach, expect, test, vi } from 'vitest'
import type { TicketRecord } from '@/api/ticket'
import * as events from '@/platform/events'
import { fakeServer, deferredReply, ok } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { setToken, setUserInfo } from '@/utils/login/session'
import { MINUTE_MS } from '#shared/durations'
import { offlineTickets } from './ticketStore'
import { asRefunded, type Ticket } from './ticket'
import { changeTicket, startTicketSync, removeTicket, loadTickets } from './ticketSync'

beforeEach(() => {
  localStorage.clear()
  vi.setSystemTime(new Date('2026-03-10T12:00:00+08:00'))
  setToken('token')
  setUserInfo({ userId: 1 })
})

const ticket = (id: string, startTime: string, status = 1): TicketRecord => ({ id, startTime, status })
const offlineIds = (): string =>
  offlineTickets()
    .map(({ id }) => id)
    .join(' ')

test('offline tickets keep the order of the server, across pages', async () => {
  const next = ticket('next', '2026-03-11 09:00')
  const party = ['first guest', 'second guest', 'third guest'].map((id) => ticket(id, '2026-03-12 09:00'))
  const spent = [ticket('used', '2026-03-20 09:00', 2), ticket('over', '2026-03-01 09:00')]
  const pages = [
    [next, ...party.slice(0, 2)],
    [party[2]!, ...spent],
  ]
  for (const page of [...pages, ...pages]) await loadTickets(async () => page)
  expect(offlineTickets().map(({ id }) => id)).toEqual([...pages[0]!, ...pages[1]!].map(({ id }) => id))

  vi.setSystemTime(new Date('2026-03-11T12:00:00+08:00'))
  expect(offlineIds()).toBe('first guest second guest third guest used next over')
})

test("a late reply doesn't revert tickets that were refunded or removed meanwhile", async () => {
  const tickets = ['a', 'b', 'c'].map((id) => ticket(id, '2026-03-12 09:00'))
  const [first] = await loadTickets(async () => tickets)
  const late = deferredReply<TicketRecord[]>()
  const load = loadTickets(() => late.reply)
  changeTicket(asRefunded(first!))
  removeTicket('b')
  late.give(tickets)

  const idsAndStatus = (all: Ticket[]) => all.map(({ id, status }) => `${id} ${status}`)
  expect(idsAndStatus(await load)).toEqual(['a 3', 'c 1'])
  expect(idsAndStatus(offlineTickets())).toEqual(['c 1', 'a 3'])

  // The reply to a later request already includes the changes.
  await loadTickets(async () => tickets)
  expect(offlineIds()).toBe('a b c')
})

test('tickets are loaded at the start and after news, without a toast for a lost reply', async () => {
  vi.useFakeTimers()
  // The first page ends with a ticket that was used today.
  const pages = [[ticket('fair', '2026-03-10 23:59', 2)], [ticket('a', '2026-03-12 10:00')]]
  let isLost = true
  const seen = fakeServer(({ query: { page } }) =>
    isLost ? 'no reply' : ok({ list: pages[Number(page) - 1], hasMore: page === '1' }),
  )
  startTicketSync()
  await vi.advanceTimersByTimeAsync(MINUTE_MS)
  expect([seen.length, await shownToast()]).toEqual([1, ''])

  isLost = false
  events.emit('bz:order-changed')
  await vi.advanceTimersByTimeAsync(MINUTE_MS)
  expect(offlineTickets()).toMatchObject([{ id: 'fair' }, { startTime: '2026-03-12 10:00' }])
  vi.useRealTimers()
})

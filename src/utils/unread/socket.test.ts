import { beforeEach, expect, test, vi } from 'vitest'
import * as events from '@/platform/events'
import { connectSocket, type SocketEvents } from '@/platform/socket'
import { setToken, setUserInfo } from '@/utils/login/session'
import { isUnreadSocketOpen, resumeUnreadSocket, startUnreadSocket } from './socket'

vi.mock('@/platform/socket')

const connect = vi.mocked(connectSocket)
const socket = { send: vi.fn(), close: vi.fn() }
const server = (): SocketEvents => connect.mock.lastCall![1]
const fail = new Error('refused') as never

const emitted: unknown[] = []
for (const name of ['bz:unread-changed', 'bz:message', 'bz:socket-state'])
  events.on(name, (payload) => emitted.push(payload === undefined ? name : [name, payload]))

/** Advances the clock to the next attempt, and returns the seconds. */
function secondsToReconnect(): number {
  const attempts = connect.mock.calls.length
  let seconds = 0
  while (connect.mock.calls.length === attempts && seconds < 100) {
    vi.advanceTimersByTime(1000)
    seconds += 1
  }
  return seconds
}

beforeEach(() => {
  vi.useFakeTimers()
  events.emit('bz:logout')
  setToken('a+b')
  setUserInfo({ userId: 1 })
  vi.clearAllMocks()
  connect.mockReturnValue(socket)
  startUnreadSocket()
  server().open()
  emitted.length = 0
})

test('starting twice opens one connection, with the token in its URL', () => {
  startUnreadSocket()
  expect(connect).toHaveBeenCalledOnce()
  expect(connect.mock.lastCall![0]).toMatch(/^ws:\/\/.+\/ws\/unread\?token=a%2Bb$/)
})

test.each([
  { reports: 'one event', lose: () => server().error(fail), waits: [3, 6, 12, 24, 30, 30] },
  {
    reports: 'an error and its end',
    lose: () => (server().error(fail), server().close()),
    waits: [6, 24, 30, 30],
  },
])('connections lost with $reports are retried with exponential backoff', ({ lose, waits }) => {
  for (const seconds of waits) {
    lose()
    expect(secondsToReconnect()).toBe(seconds)
  }
  server().open()
  server().close()
  expect(secondsToReconnect()).toBe(3)
})

test('only frames with news become events, one each', () => {
  for (const frame of [
    '{"type":"unread"}',
    '{"type":"message","sessionId":42,"n":1}',
    '{"type":"pong"}',
    'null',
    '{',
  ])
    server().message(frame)
  server().message(new ArrayBuffer(4))
  expect(emitted).toEqual(['bz:unread-changed', ['bz:message', { type: 'message', sessionId: 42, n: 1 }]])
})

test('a connection stays open while the server answers heartbeats, and is dropped when it is silent', () => {
  socket.send.mockImplementation(() => server().message('{"type":"pong"}'))
  vi.advanceTimersByTime(200_000)
  expect(isUnreadSocketOpen()).toBe(true)

  socket.send.mockReset()
  vi.advanceTimersByTime(50_000)
  expect(isUnreadSocketOpen()).toBe(true)
  vi.advanceTimersByTime(25_000)
  expect(socket.close).toHaveBeenCalledOnce()
  expect(emitted).toEqual([['bz:socket-state', false]])
})

test.each([
  { state: 'that still answers', answer: () => server().message('{"type":"pong"}'), connections: 1 },
  { state: 'that was lost silently', answer: () => {}, connections: 2 },
])('when the app returns, a connection $state is recognized within seconds', ({ answer, connections }) => {
  vi.advanceTimersByTime(10_000)
  socket.send.mockImplementation(answer)
  resumeUnreadSocket()
  vi.advanceTimersByTime(6000)
  expect(connect).toHaveBeenCalledTimes(connections)
  expect(isUnreadSocketOpen()).toBe(connections === 1)
})

test("a late event of a dropped connection doesn't close its successor", () => {
  const first = server()
  first.error(fail)
  secondsToReconnect()
  server().open()
  first.close()
  expect(isUnreadSocketOpen()).toBe(true)
})

test('a logout closes the connection until the next login', () => {
  events.emit('bz:logout')
  server().close()
  expect(socket.close).toHaveBeenCalledOnce()
  expect(emitted).toEqual([['bz:socket-state', false]])
  expect(secondsToReconnect()).toBe(100)
  startUnreadSocket()
  expect(connect).toHaveBeenCalledTimes(2)
})

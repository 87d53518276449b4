/*
 * Tests the "/ws/unread" route and the `LiveConnections` behind it. The first two tests open
 * sockets on a started server, while the last one gives `LiveConnections` fake sockets and a fake
 * clock, so that two minutes pass at once.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { WebSocket } from 'ws'
import { LiveConnections } from '../../services/chats/live'
import { startServer } from '../../testing'

test('an app hears of its own news until its session ends', async () => {
  const { app, context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  await app.ready()
  const socket = await app.injectWS(`/ws/unread?token=${anna.token}`)
  const frames: string[] = []
  socket.on('message', (frame) => frames.push(String(frame)))
  const ping = () => new Promise((resolve) => (socket.once('message', resolve), socket.send('ping')))

  // Sent before Anna's news, so that a frame reaching the wrong user would be among those
  // collected below.
  context.notify(ben.id, { type: 'unread' })
  context.notify(anna.id, { type: 'message', sessionId: 42 })
  // `ping` settles on the next message of whatever kind, so the news itself may settle the first
  // one. The second gives the other frame time to arrive.
  await ping()
  await ping()
  expect(frames.map((frame) => JSON.parse(frame))).toContainEqual({ type: 'message', sessionId: 42 })
  expect(frames.join()).not.toContain('unread')

  await anna.post('/open/auth/logout')
  // The route looks the session up again at each ping, so this one is answered with a close
  // instead of a pong.
  socket.send('ping')
  expect(await new Promise((resolve) => socket.on('close', resolve))).toBe(4401)
})

test('a user has ten sockets at most, and a flood of frames ends its own', async () => {
  const { app, user } = await startServer()
  const { token } = user()
  await app.ready()
  const connect = () => app.injectWS(`/ws/unread?token=${token}`)
  const closed = (socket: WebSocket) => new Promise((resolve) => socket.on('close', resolve))

  const [first] = await Promise.all(Array.from({ length: 10 }, connect))
  expect(await closed(await connect())).toBe(1013)

  let answers = 0
  first.on('message', () => (answers += 1))
  // Every ping that is accepted earns a pong. Fewer than 50 answers to 1000 pings show that the
  // socket was ended long before the flood was worked through.
  for (let i = 0; i < 1000; i++) first.send('ping')
  await closed(first)
  expect(answers).toBeLessThan(50)
})

test('who neither pings nor takes what is sent is cut off', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const live = new LiveConnections()
  const connect = (bufferedAmount = 0) => {
    // Keeps the handlers by event name, so that `ping` can play an incoming message and
    // `terminate` can report the close as a real socket would.
    const hears: Record<string, () => void> = {}
    const socket = {
      bufferedAmount,
      on: (event: string, hear: () => void) => (hears[event] = hear),
      send: vi.fn(),
      terminate: vi.fn(() => hears.close()),
    }
    live.add(1, socket as unknown as WebSocket)
    return { ...socket, ping: () => hears.message() }
  }

  const [awake, silent, slow] = [connect(), connect(), connect(1_000_000)]
  live.send(1, { type: 'unread' })
  expect([awake, silent, slow].map(({ send }) => send.mock.calls.length)).toEqual([1, 1, 0])
  expect(slow.terminate).toHaveBeenCalled()

  // `awake` pings at 60 seconds and `silent` never does. At 120 seconds the last sign of `awake`
  // is 60 seconds old and it stays, while `silent` has been quiet for 120 and is cut off.
  vi.advanceTimersByTime(60_000)
  awake.ping()
  vi.advanceTimersByTime(60_000)
  expect([awake, silent].map(({ terminate }) => terminate.mock.calls.length)).toEqual([0, 1])
})

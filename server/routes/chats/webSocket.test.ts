/*
 * Three tests open sockets on a started server through `injectWS` and watch which frames and close
 * codes arrive. The last one drives `WebSocketConnections` directly with hand-made sockets,
 * because it needs fake timers and a chosen `bufferedAmount`. Waiting is done by promises on
 * 'message' and 'close', whose listeners are attached before the step that should trigger them.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { WebSocket } from 'ws'
import { DAY_MS, MINUTE_MS } from '#shared/durations'
import { WebSocketConnections } from '../../services/chats/webSockets'
import { startSession } from '../../services/accounts/sessions'
import { startServer } from '../../testing'

test("a WebSocket gets only its user's frames, and is closed when the session ends", async () => {
  const { app, context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  await app.ready()
  const socket = await app.injectWS(`/ws/unread?token=${anna.token}`)
  const frames: string[] = []
  socket.on('message', (frame) => frames.push(String(frame)))
  // The listener is attached before 'ping' is sent, so a quick answer cannot be missed. It
  // resolves on whichever frame comes next, not necessarily the pong.
  const ping = () => new Promise((resolve) => (socket.once('message', resolve), socket.send('ping')))

  context.pushFrame(ben.id, { type: 'unread' })
  context.pushFrame(anna.id, { type: 'message', sessionId: 42 })
  // The pushed frame may itself end the first wait, so a second ping follows. Had Ben's earlier
  // frame also reached Anna, the two waits would cover both pushed frames.
  await ping()
  await ping()
  expect(frames.map((frame) => JSON.parse(frame))).toContainEqual({ type: 'message', sessionId: 42 })
  expect(frames.join()).not.toContain('unread')

  const closed = new Promise((resolve) => socket.on('close', resolve))
  await anna.post('/open/auth/logout')
  expect(await closed).toBe(4401)
})

test('a password change closes the sockets of other sessions, and a ping closes that of an expired one', async () => {
  const { app, context, clock, codes, user } = await startServer()
  const me = user({ phone: '13800000001' })
  await app.ready()
  const connect = async (token: string) => {
    const socket = await app.injectWS(`/ws/unread?token=${token}`)
    return { socket, closed: new Promise((resolve) => socket.on('close', resolve)) }
  }
  // Both tokens belong to the same user, so only the session tells the two sockets apart.
  const [own, other] = [await connect(me.token), await connect(startSession(context, me.id))]

  await me.post('/open/mine/password/send-code')
  await me.post('/open/mine/password/update-by-code', { newPwd: 'lighthouse-8', code: codes[0].code })
  expect(await other.closed).toBe(4401)
  const answer = new Promise((resolve) => own.socket.once('message', (frame) => resolve(String(frame))))
  own.socket.send('ping')
  expect(await answer).toContain('pong')

  // Moving the clock closes nothing by itself. The protocol-level ping that follows makes the
  // server look at the session again.
  clock.now += 31 * DAY_MS
  own.socket.ping()
  expect(await own.closed).toBe(4401)
})

test('a user can have ten sockets at most, and one that floods the server is closed', async () => {
  const { app, user } = await startServer()
  const { token } = user()
  await app.ready()
  const connect = () => app.injectWS(`/ws/unread?token=${token}`)
  const closed = (socket: WebSocket) => new Promise((resolve) => socket.on('close', resolve))

  const [first] = await Promise.all(Array.from({ length: 10 }, connect))
  expect(await closed(await connect())).toBe(1013)

  let answers = 0
  first.on('message', () => (answers += 1))
  for (let i = 0; i < 1000; i++) first.send('ping')
  await closed(first)
  // Far fewer answers than the 1000 pings show that the socket was cut off in the middle of the
  // flood.
  expect(answers).toBeLessThan(50)
})

test('sockets without a heartbeat or with too much unsent data are terminated', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const connections = new WebSocketConnections()
  const connect = (bufferedAmount = 0) => {
    // Keeps the handlers by event name, so that the test can fire 'message' itself and `terminate`
    // can report 'close' as a real socket would.
    const listeners: Record<string, () => void> = {}
    const socket = {
      bufferedAmount,
      on: (event: string, listener: () => void) => (listeners[event] = listener),
      send: vi.fn(),
      terminate: vi.fn(() => listeners.close()),
    }
    connections.add(1, socket as unknown as WebSocket, () => true)
    return { ...socket, ping: () => listeners.message() }
  }

  const [awake, silent, slow] = [connect(), connect(), connect(1_000_000)]
  connections.send(1, { type: 'unread' })
  expect([awake, silent, slow].map(({ send }) => send.mock.calls.length)).toEqual([1, 1, 0])
  expect(slow.terminate).toHaveBeenCalled()

  // Only `awake` sends something after the first minute, so by the end of the second only `silent`
  // has been terminated.
  vi.advanceTimersByTime(MINUTE_MS)
  awake.ping()
  vi.advanceTimersByTime(MINUTE_MS)
  expect([awake, silent].map(({ terminate }) => terminate.mock.calls.length)).toEqual([0, 1])
})

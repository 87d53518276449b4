/*
 * Checks the live socket of a signed-in user: it gets its own notifications, none of another user,
 * and is closed after logout.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

test('an open app hears of its own news until its session ends', async () => {
  const { app, context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  await app.ready()
  const socket = await app.injectWS(`/ws/unread?token=${anna.token}`)
  const frames: string[] = []
  socket.on('message', (frame) => frames.push(String(frame)))
  // Resolves with the next frame, whichever it is.
  const ping = () => new Promise((resolve) => (socket.once('message', resolve), socket.send('ping')))

  context.notify(ben.id, { type: 'unread' })
  context.notify(anna.id, { type: 'message', sessionId: 42 })
  // The first ping can be resolved by the notification itself, so a second one follows.
  await ping()
  await ping()
  expect(frames.map((frame) => JSON.parse(frame))).toContainEqual({ type: 'message', sessionId: 42 })
  expect(frames.join()).not.toContain('unread')

  await anna.post('/open/auth/logout')
  socket.send('ping')
  expect(await new Promise((resolve) => socket.on('close', resolve))).toBe(4401)
})

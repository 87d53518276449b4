/*
 * Makes writes fail and repeats them, then compares the `clientId` that each attempt used. The
 * first test goes through `postOnce` and the HTTP client, whose own retry also shows in the
 * recorded ids. The other two call `sendWithClientId` directly with a `send` that reports its id.
 * Pending ids live in local storage, which is emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, ok } from '@/testing/fakeServer'
import { HOUR_MS } from '#shared/durations'
import { privacy } from '../privacy'
import { setUserInfo } from '../login/session'
import { http } from '.'
import { postOnce, sendWithClientId } from './idempotency'

beforeEach(() => {
  localStorage.clear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  privacy.markAgreed()
})

test('a write keeps its `clientId` until it succeeds, and an equal one after that gets a new one', async () => {
  fakeServer(() => ok())
  await http.get('/any') // the server may now be sent a write twice
  const ids: (string | null)[] = []
  let online = false
  fakeServer((request) => {
    ids.push(new URLSearchParams(request.body).get('clientId'))
    return online ? ok(1) : 'no reply'
  })
  const send = (text: string) => postOnce('/comment', { text }).catch(() => {})

  await send('hello')
  await send('another')
  online = true
  await send('hello')
  await send('hello')

  // Offline, each write is sent twice by the client's retry, so the six ids belong to hello,
  // hello, another, another, hello, hello. The skipped one is the retry of "another".
  const [first, retried, another, , repeated, later] = ids
  expect([retried, repeated]).toEqual([first, first])
  expect(new Set([first, another, later]).size).toBe(3)
})

test('the `clientId` of a write without a reply is kept for a day, across restarts and per user', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const sendWithoutReply = async (clientId: string): Promise<string> => {
    // A fresh import has no module state from the call before, so an earlier id can only come from
    // storage.
    vi.resetModules()
    const { sendWithClientId: sendAfterRestart } = await import('./idempotency')
    return sendAfterRestart('order', clientId, (usedId) => Promise.reject(usedId)).catch((usedId) => usedId)
  }
  setUserInfo({ userId: 1 })
  expect([await sendWithoutReply('a'), await sendWithoutReply('b')]).toEqual(['a', 'a'])
  setUserInfo({ userId: 2 })
  expect(await sendWithoutReply('c')).toBe('c')
  setUserInfo({ userId: 1 })
  vi.setSystemTime(Date.now() + 25 * HOUR_MS)
  expect(await sendWithoutReply('d')).toBe('d')
  vi.useRealTimers()
})

test('a form that is filled in again after a lost reply reuses its `clientId`, until any version succeeds', async () => {
  const ids: string[] = []
  const send = (content: string, clientId: string, isLost = false) =>
    sendWithClientId(content, clientId, async (usedId) => {
      ids.push(usedId)
      if (isLost) throw new Error('no reply')
    }).catch(() => {})

  await send('for two', 'first page', true)
  await send('for three', 'first page', true)
  // This success removes every pending entry with the id "first page", including the one for "for
  // three". That is why the last call uses its own "third page".
  await send('for two', 'second page')
  await send('for three', 'third page')
  expect(ids).toEqual(['first page', 'first page', 'first page', 'third page'])
})

/*
 * Runs `postOnce` against a fake server that gives no reply at first and succeeds later, and
 * compares the `clientId` each request carried.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, ok } from '@/testing/fakeServer'
import { privacy } from '../privacy'
import { postOnce } from './postOnce'

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  privacy.markAgreed()
})

test('a write keeps its name until it has succeeded, and an equal one after that is a new one', async () => {
  const names: (string | null)[] = []
  let online = false
  fakeServer((request) => {
    names.push(new URLSearchParams(request.body).get('clientId'))
    return online ? ok(1) : 'no reply'
  })
  const send = (text: string) => postOnce('/comment', { text }).catch(() => {})

  await send('hello')
  await send('another')
  online = true
  await send('hello')
  await send('hello')

  // One name per call: without a reply so far, `knowsKeys` is still false, so `http` doesn't retry
  // the first two posts.
  const [lost, another, again, later] = names
  expect(again).toBe(lost)
  expect(new Set([lost, another, later]).size).toBe(3)
})

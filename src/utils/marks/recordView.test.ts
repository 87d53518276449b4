/*
 * Runs `recordView` against a fake server and compares the requests that reach it. The remembered
 * view times outlive a single test, so both tests share one clock, `now`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, ok } from '@/testing/fakeServer'
import { privacy } from '@/utils/privacy'
import { recordView } from './recordView'
import { setToken, setUserInfo } from '@/utils/login/session'

let now = Date.now()

beforeEach(() => {
  // A minute exceeds the 5 s throttle, so views remembered from an earlier test can't suppress one
  // here.
  vi.setSystemTime((now += 60000))
  privacy.markAgreed()
  setToken('token')
  setUserInfo({ userId: 1 })
})

test('a view is recorded at most once in 5 s, per item and type, whatever happens to the clock', () => {
  const seen = fakeServer(() => ok())
  recordView(7, 31)
  recordView('7', '31')
  recordView(7, 2)
  vi.setSystemTime((now += 5000))
  recordView(7, 31)
  // An hour back, the remembered time lies in the future: a plain difference would be negative,
  // thus below 5000, and would block the view.
  vi.setSystemTime(now - 3_600_000)
  recordView(7, 31)
  expect(seen.map(({ path, body }) => `${path} ${body}`)).toEqual([
    '/open/interaction/view/add lordid=7&typeid=31',
    '/open/interaction/view/add lordid=7&typeid=2',
    '/open/interaction/view/add lordid=7&typeid=31',
    '/open/interaction/view/add lordid=7&typeid=31',
  ])
})

test('previews, invalid ids and guests are not recorded', () => {
  const seen = fakeServer(() => ok())
  recordView(8, 31, true)
  recordView(8, '')
  recordView(0, 31)
  recordView('x', 31)
  setToken('')
  recordView(8, 31)
  expect(seen).toEqual([])
})

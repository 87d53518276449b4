/*
 * Exercises the verification status cache against a fake server: what a reply stores, when the
 * cache stands in for a failed request, and when a reply is ignored. Each test starts with a new
 * login, and its first successful reply fills the cache that its later steps rely on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, type FakeReply, deferredReply, ok } from '@/testing/fakeServer'
import { auth } from '@/utils/auth'
import { setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import { getCachedRenzhengStatus, getRenzhengStatus, refreshRenzhengStatus } from './renzheng'

const states = (renzhengGr: unknown, renzhengQy: unknown, renzhengJs: unknown) => ({
  renzhengGr,
  renzhengQy,
  renzhengJs,
})

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  auth.clearLocalAuth()
  privacy.markAgreed()
  signIn(1)
})

/**
 * Makes every token different. The in-memory cache outlives a test and is matched by token, so a
 * repeated one would expose the previous test's status.
 */
let logins = 0

function signIn(userId: number): void {
  auth.setToken(`login ${++logins}`)
  setUserInfo({ userId })
}

async function requestWith(reply: FakeReply | 'no reply') {
  fakeServer(() => reply)
  return getRenzhengStatus({ silent: true })
}

test('the cached status is used when the request fails; without a cache the request rejects', async () => {
  await expect(requestWith('no reply')).rejects.toThrow()
  expect(getCachedRenzhengStatus()).toBeNull()

  expect(await requestWith(ok({ ...states('2', 0, 0), level: 5 }))).toMatchObject({ fromCache: false })
  expect(getCachedRenzhengStatus()).toEqual(states(2, 0, 0))
  // Code 200 counts as a failure, since only 0 is success: its zeros must not replace the cached
  // "2".
  for (const reply of ['no reply' as const, ok(null), { body: { code: 200, data: states(0, 0, 0) } }])
    expect(await requestWith(reply)).toMatchObject({
      code: 0,
      fromCache: true,
      data: { renzhengGr: '2', level: 5 },
    })
})

test('states missing in a reply keep their cached value', async () => {
  await requestWith(ok(states(2, 2, 0)))
  // Null and "" count as missing, so the first state stays 2, whereas 0 is a real state and
  // replaces the second 2.
  expect((await requestWith(ok(states(null, 0, '')))).data).toEqual(states(2, 0, 0))
  expect(getCachedRenzhengStatus()).toEqual(states(2, 0, 0))
})

test('a late reply for another account is dropped', async () => {
  await requestWith(ok(states(2, 2, 2)))
  const late = deferredReply<FakeReply>()
  fakeServer(() => late.reply)
  // Must start before the logout, because the request remembers the user id at its start. The
  // zeros differ from the late reply's 2s, which shows that the result is the fallback.
  const refreshed = refreshRenzhengStatus({ renzhengGr: 0, renzhengQy: 0, renzhengJs: 0 })
  auth.clearLocalAuth()
  expect(getCachedRenzhengStatus()).toBeNull()
  signIn(2)
  late.give(ok(states(2, 2, 2)))
  expect(await refreshed).toEqual(states(0, 0, 0))
  expect(getCachedRenzhengStatus()).toBeNull()
})

/*
 * Plays one app run through a guest, a first user and a second one, to show when `accountSwitch`
 * restarts the app. The steps build on each other: the owner of the open pages stays user 1 once
 * set, and the restart count grows from step to step.
 */
import { expect, test, vi } from 'vitest'
import * as runtime from '@/platform/runtime'
import * as storage from '@/platform/storage'
import { fakeServer, ok } from '@/testing/fakeServer'
import { privacy } from '@/utils/privacy'
import { http } from '@/utils/request'
import { followOtherTabs } from './accountSwitch'
import { getUserInfo, removeSession, setToken, setUserInfo } from './session'

vi.mock('@/platform/runtime', { spy: true })
vi.mock('@/platform/storage', { spy: true })

const emitStorageEvent = () => window.dispatchEvent(new StorageEvent('storage', { key: 'app:user_info' }))

test('a request is never sent for another user, and each window restarts when the account changes', async () => {
  const restart = vi.mocked(runtime.restart).mockImplementation(() => {})
  // Without this fake, the first restart would block the storage for the steps that follow.
  const freeze = vi.mocked(storage.freeze).mockImplementation(() => {})
  const seen = fakeServer(() => ok())
  privacy.markAgreed()
  followOtherTabs()

  await http.post('/by-a-guest')
  setUserInfo({ userId: 1 })
  emitStorageEvent()
  await http.post('/by-the-first')
  setUserInfo({ userId: 1, nickname: '舟' })
  emitStorageEvent()
  expect(restart).not.toHaveBeenCalled()

  setUserInfo({ userId: 2 })
  await expect(http.post('/by-the-second')).rejects.toThrow()
  await expect(http.upload('/by-the-second', '')).rejects.toThrow()
  expect(seen).toHaveLength(2)
  // One restart for each of the two refused requests; neither reached the server.
  expect(restart).toHaveBeenCalledTimes(2)

  // Causes the third restart, as user 2 is still stored. The expired session of user 1 adds none.
  emitStorageEvent()
  setUserInfo({ userId: 1 })
  removeSession({ expired: true })
  emitStorageEvent()
  expect(restart).toHaveBeenCalledTimes(3)
  storage.remove('session_ended_of')
  setToken('t') // a logout removes the token last, and other tabs see each step
  emitStorageEvent()
  expect(restart).toHaveBeenCalledTimes(4)

  // While the app restarts, a late reply can't change data of the next user.
  freeze.mockReset()
  // The event now really freezes the storage while it holds user 2, so both later changes are
  // lost.
  setUserInfo({ userId: 2 })
  emitStorageEvent()
  setUserInfo({ userId: 1 })
  storage.remove('user_info')
  expect(getUserInfo()).toEqual({ userId: 2 })
})

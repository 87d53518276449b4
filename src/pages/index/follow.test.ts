/*
 * Mounts the follow page against a fake server and checks which server time is kept as the last
 * view. Loading a first page only counts as seen once the page is visible.
 */
import { shallowMount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { getFollowLastView } from '@/components/topBar/followUnread'
import * as device from '@/platform/device'
import { fakeServer, ok } from '@/testing/fakeServer'
import { setToken, setUserInfo } from '@/utils/login/session'
import FollowPage from './follow.vue'

test('posts count as seen up to the latest first page that was visible', async () => {
  setToken('t')
  setUserInfo({ userId: 1 })
  // Goes up by 1000 with each list reply, so the first page carries 2000 and the later page 3000.
  let now = 1000
  fakeServer(({ path, query }) =>
    ok(path.endsWith('follow/list') && { now: (now += 1000), hasMore: true, list: [{ lordid: query.p }] }),
  )
  const { vm } = shallowMount(FollowPage, { global: { stubs: { 'status-bar': true } } })

  // The first page loads while hidden, so the stored time stays 0 until markSeen runs visibly.
  const isVisible = vi.spyOn(device, 'isVisible').mockReturnValue(false)
  await vm.loadData()
  expect(getFollowLastView()).toBe(0)

  isVisible.mockReturnValue(true)
  vm.markSeen()
  expect(getFollowLastView()).toBe(2000)

  await vm.loadData() // a later page
  vm.markSeen() // no new first page since then
  expect(getFollowLastView()).toBe(2000)
})

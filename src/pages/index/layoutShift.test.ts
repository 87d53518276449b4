/*
 * Checks on two pages that the main list stays hidden while the request for the content above it
 * is pending. The list then appears either when that reply arrives or after two seconds.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { fakeServer, deferredReply, ok } from '@/testing/fakeServer'
import TopicsPage from './index_huati.vue'
import SearchPage from './search.vue'

const topics = [{ talkid: 1, talkname: '春茶', title: '春茶' }]

test.each([
  { name: 'topics', Page: TopicsPage, above: '/open/home/huati/top' },
  { name: 'searches', Page: SearchPage, above: '/open/api/search/history' },
])('$name appear after the content above them has loaded, or after two seconds', async ({ Page, above }) => {
  vi.useFakeTimers()
  for (const isLate of [false, true]) {
    const { reply, give } = deferredReply<ReturnType<typeof ok>>()
    // Only the request for the upper content waits; the others get the topics at once.
    fakeServer(({ path }) => (path === above ? reply : ok(topics)))
    const global = {
      stubs: ['status-bar', 'IndexTopNav', 'IndexTabs', 'BottomNav', 'SearchBar', 'OfflineGate'],
    }
    const page = mount(Page as typeof TopicsPage, { global })
    // Mounting doesn't run this page hook, so the test calls it.
    page.vm.$options.onLoad!.call(page.vm, {})
    await flushPromises()
    expect(page.text()).not.toContain('春茶')

    // In the late case the reply is never given, so only the timer can reveal the list.
    if (isLate) await vi.advanceTimersByTimeAsync(2000)
    else give(ok([]))
    await flushPromises()
    expect(page.text()).toContain('春茶')
  }
})

/*
 * Searches for one word on the chat search page, then changes the input without searching again,
 * and checks that the heading and the highlight keep the first word.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeServer, ok } from '@/testing/fakeServer'
import SearchPage from './search.vue'

/** Draws all rows: without a layout, none is visible. */
const VirtualList = { props: ['rows'], template: '<div><slot v-for="row in rows" :row="row" /></div>' }

test('results keep their word while the user types another one', async () => {
  // One row with a total of 1200 shows that the heading uses the server's total, not the number of
  // rows.
  fakeServer(() =>
    ok({ list: [{ messageId: 1, content: '春茶上市', sendTime: '2026-03-05 14:03:00' }], total: 1200 }),
  )
  const page = mount(SearchPage, { global: { stubs: { OfflineGate: true, SearchBar: true, VirtualList } } })
  Object.assign(page.vm, { sessionId: '1', keyword: '春茶' })
  page.vm.doSearch()
  await flushPromises()
  page.vm.keyword = '绿'
  await flushPromises()
  expect(page.text()).toContain('共 1200 条与"春茶"相关的聊天记录')
  expect(page.get('.match').text()).toBe('春茶')
})

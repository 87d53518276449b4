/*
 * Tests PagedList with a small order page whose `load` cuts pages out of the array `orders`, which
 * plays the server. The tests change that array or let requests fail, then emit the page-show
 * event or call `reachEnd`, and compare the rows on screen. Two optional promises hold back
 * replies, so that their order can be chosen.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import * as view from '@/platform/view'
import { deferredReply } from '@/testing/fakeServer'
import PagedList from './PagedList.vue'
import type { ListPage } from './pagedListMixin'

interface Order {
  id: number
  status?: string
}

const PAGE_SIZE = 3
let orders: Order[]
let requestedPages: number[]
let isServerDown: boolean
/** Promises that delay the replies, if set. */
let listReply: Promise<void> | undefined
let cancelReply: Promise<void> | undefined

const Orders = defineComponent({
  components: { PagedList },
  methods: {
    async load(page: number): Promise<ListPage<Order>> {
      requestedPages.push(page)
      if (isServerDown) throw new Error('timeout')
      const end = page * PAGE_SIZE
      // The rows are copied before the wait, so a delayed reply carries the state at the time of
      // the request, and a change to a row on screen does not reach the server's data.
      const rows = orders.slice(end - PAGE_SIZE, end).map((order) => ({ ...order }))
      await listReply
      return { rows, hasMore: end < orders.length }
    },

    async cancel(change: (changes: Partial<Order>) => void): Promise<void> {
      // Without a delay this awaits undefined and goes on almost at once.
      await cancelReply
      change({ status: '已取消' })
    },
  },
  template: `
    <PagedList v-slot="{ row, change, remove }" :load="load" revalidate-on-show empty-text="暂无订单">
      <button class="order" @click="remove">{{ row.id }}</button>
      <button class="cancel" @click="cancel(change)">{{ row.status }}</button>
    </PagedList>`,
})

/** Replaces the virtual list, which renders no rows here, because elements have no height in tests. */
const AllRows = {
  props: ['rows'],
  template: '<div><slot v-for="(row, index) in rows" :row="row" :index="index" /></div>',
}

/**
 * Kept by the mocked `watchNearEnd` instead of being called, so each test decides when the end
 * comes into view.
 */
let reachEnd: () => void
let unmount = () => {}

async function open() {
  const page = mount(Orders, { global: { stubs: { VirtualList: AllRows } } })
  unmount = () => page.unmount()
  // The list requests its first page by itself; this waits until it is there.
  await flushPromises()
  return { page, ids: () => page.findAll('.order').map((order) => Number(order.text())) }
}

beforeEach(() => {
  // Removes the list of the previous test, which could otherwise still react to the page-show
  // event.
  unmount()
  orders = [1, 2, 3, 4, 5, 6, 7].map((id) => ({ id }))
  requestedPages = []
  isServerDown = false
  listReply = cancelReply = undefined
  vi.spyOn(dialogs, 'toast').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(view, 'measure').mockResolvedValue([null])
  vi.spyOn(view, 'watchNearEnd').mockImplementation((_owner, _selector, _marginPx, reached) => {
    reachEnd = reached
    return () => {}
  })
})

test('revalidates all loaded pages when its page comes back to the front', async () => {
  const { ids } = await open()
  reachEnd()
  await flushPromises()
  expect(ids()).toEqual([1, 2, 3, 4, 5, 6])

  orders.splice(4, 1)
  requestedPages = []
  events.emit('bz:page-show')
  await flushPromises()
  // Without order 5, the pages are 1, 2, 3 and 4, 6, 7.
  expect(ids()).toEqual([1, 2, 3, 4, 6, 7])
  expect(requestedPages).toEqual([1, 2])
})

test('after a row is removed the next page skips no row', async () => {
  const { page, ids } = await open()
  // The server's list now starts at 2, so its second page is 5, 6, 7. Asking only for that page
  // would lose 4, which is why 4 must be on screen right after the removal.
  orders.splice(0, 1)
  await page.get('.order').trigger('click')
  await flushPromises()
  expect(ids()).toEqual([2, 3, 4])

  reachEnd()
  await flushPromises()
  expect(ids()).toEqual([2, 3, 4, 5, 6, 7])
})

test('when its page shows again a failed list loads, and a loaded one keeps its rows if revalidation fails', async () => {
  isServerDown = true
  const { page, ids } = await open()
  expect(page.text()).toBe('加载失败，点击重试')

  isServerDown = false
  events.emit('bz:page-show')
  await flushPromises()
  expect(ids()).toEqual([1, 2, 3])

  // This time there are rows on screen, and the failure must not replace them with the retry text.
  isServerDown = true
  events.emit('bz:page-show')
  await flushPromises()
  expect(ids()).toEqual([1, 2, 3])
})

test.each(['change', 'list'])(
  'a change during revalidation stays visible, whichever reply comes first: the %s',
  async (first) => {
    const { page } = await open()
    const [change, list] = [deferredReply<void>(), deferredReply<void>()]
    // Set after the first load, so only the revalidation waits.
    listReply = list.reply
    cancelReply = change.reply
    events.emit('bz:page-show')
    await page.get('.cancel').trigger('click')

    // With the change first, the list reply that follows still holds the order without a status
    // and must not undo it.
    for (const { give } of first === 'change' ? [change, list] : [list, change]) {
      give()
      await flushPromises()
    }
    expect(page.findAll('.cancel').map((status) => status.text())).toEqual(['已取消', '', ''])
  },
)

import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import * as view from '@/platform/view'
import { held } from '@/testing/fakeServer'
import PagedList from './PagedList.vue'
import type { ListPage } from './pagedListMixin'

interface Order {
  id: number
  status?: string
}

const PAGE_SIZE = 3
let orders: Order[]
let asked: number[]
let isDown: boolean
/** What the replies wait for. */
let answer: Promise<void> | undefined
let cancelled: Promise<void> | undefined

const Orders = defineComponent({
  components: { PagedList },
  methods: {
    async load(page: number): Promise<ListPage<Order>> {
      asked.push(page)
      if (isDown) throw new Error('timeout')
      const end = page * PAGE_SIZE
      const rows = orders.slice(end - PAGE_SIZE, end).map((order) => ({ ...order }))
      await answer
      return { rows, hasMore: end < orders.length }
    },

    async cancel(change: (news: Partial<Order>) => void): Promise<void> {
      await cancelled
      change({ status: '已取消' })
    },
  },
  template: `
    <PagedList v-slot="{ row, change, remove }" :load="load" revalidate-on-show empty-text="暂无订单">
      <button class="order" @click="remove">{{ row.id }}</button>
      <button class="cancel" @click="cancel(change)">{{ row.status }}</button>
    </PagedList>`,
})

/** In a test nothing has a height, so the list that draws what is near the window draws nothing. */
const AllRows = {
  props: ['rows'],
  template: '<div><slot v-for="(row, index) in rows" :row="row" :index="index" /></div>',
}

let reachEnd: () => void
let unmount = () => {}

async function open() {
  const page = mount(Orders, { global: { stubs: { VirtualList: AllRows } } })
  unmount = () => page.unmount()
  await flushPromises()
  return { page, ids: () => page.findAll('.order').map((order) => Number(order.text())) }
}

beforeEach(() => {
  unmount()
  orders = [1, 2, 3, 4, 5, 6, 7].map((id) => ({ id }))
  asked = []
  isDown = false
  answer = cancelled = undefined
  vi.spyOn(dialogs, 'toast').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(view, 'measure').mockResolvedValue([null])
  vi.spyOn(view, 'watchNearEnd').mockImplementation((_owner, _selector, _marginPx, reached) => {
    reachEnd = reached
    return () => {}
  })
})

test('comes back with all rows that were shown, as they are now', async () => {
  const { ids } = await open()
  reachEnd()
  await flushPromises()
  expect(ids()).toEqual([1, 2, 3, 4, 5, 6])

  orders.splice(4, 1)
  asked = []
  events.emit('bz:page-show')
  await flushPromises()
  expect(ids()).toEqual([1, 2, 3, 4, 6, 7])
  expect(asked).toEqual([1, 2])
})

test('a row that is taken off leaves none of the others out', async () => {
  const { page, ids } = await open()
  orders.splice(0, 1)
  await page.get('.order').trigger('click')
  await flushPromises()
  expect(ids()).toEqual([2, 3, 4])

  reachEnd()
  await flushPromises()
  expect(ids()).toEqual([2, 3, 4, 5, 6, 7])
})

test('a list that has failed loads by itself when its page shows again, and one that stands keeps its rows', async () => {
  isDown = true
  const { page, ids } = await open()
  expect(page.text()).toBe('加载失败，点击重试')

  isDown = false
  events.emit('bz:page-show')
  await flushPromises()
  expect(ids()).toEqual([1, 2, 3])

  isDown = true
  events.emit('bz:page-show')
  await flushPromises()
  expect(ids()).toEqual([1, 2, 3])
})

test.each(['change', 'list'])(
  'what is changed while the list renews shows, the %s answered first',
  async (first) => {
    const { page } = await open()
    const [change, list] = [held<void>(), held<void>()]
    answer = list.reply
    cancelled = change.reply
    events.emit('bz:page-show')
    await page.get('.cancel').trigger('click')

    for (const { give } of first === 'change' ? [change, list] : [list, change]) {
      give()
      await flushPromises()
    }
    expect(page.findAll('.cancel').map((status) => status.text())).toEqual(['已取消', '', ''])
  },
)

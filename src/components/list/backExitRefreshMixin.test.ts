/*
 * Calls the mixin's back hook directly on a mounted page and counts the refreshes. The mocked
 * number of open pages decides whether going back leaves the app.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as navigation from '@/platform/navigation'
import { backExitRefreshMixin } from './backExitRefreshMixin'

vi.mock('@/platform/navigation', { spy: true })

const Page = defineComponent({
  mixins: [backExitRefreshMixin],
  data: () => ({ refreshes: 0 }),
  methods: {
    onPullRefresh(): void {
      this.refreshes += 1
    },
  },
  render: () => null,
})

function pressBack(pagesOpen: number, times = 1) {
  vi.mocked(navigation.pages).mockReturnValue(Array(pagesOpen).fill({}))
  const { vm } = mount(Page)
  for (let i = 0; i < times; i++) expect(vm.$options.onBackPress!.call(vm)).toBeUndefined()
  return vm
}

test('leaving the app refreshes its last page, once for a double press', () => {
  // The second press follows within `MIN_REFRESH_INTERVAL_MS`, so it gets past the page count but
  // stops at the interval check.
  const page = pressBack(1, 2)
  expect(page.refreshes).toBe(1)
  expect(page._exitRefreshAt).toBeGreaterThan(0)
})

test('going back to a page below refreshes nothing', () => {
  expect(pressBack(2).refreshes).toBe(0)
})

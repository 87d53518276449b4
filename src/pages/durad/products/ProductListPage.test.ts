/*
 * Loads two pages of ten products, lets the third request fail, and checks that the twenty loaded
 * rows stay. The retry must then ask for page 3 again, neither skipping it nor starting over.
 */
import { shallowMount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { fakeServer, ok } from '@/testing/fakeServer'
import ProductListPage from './ProductListPage.vue'

test('a page that fails to load keeps the rows above it, and can be retried', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let isOnline = true
  const products = (page: string) =>
    Array.from({ length: 10 }, (_, i) => ({ id: `${page}${i}`, name: '签证' }))
  const seen = fakeServer(({ query }) => (isOnline ? ok({ list: products(query.page) }) : 'no reply'))
  const $page = { route: 'pages/durad/pro' }
  const { vm } = shallowMount(ProductListPage, { global: { mocks: { $page } } })
  await vm.loadData(true)
  await vm.loadData()

  isOnline = false
  await vm.loadData()
  expect([vm.productList.length, vm.listFailed, vm.offlineBlocked]).toEqual([20, true, false])

  isOnline = true
  await vm.retryList()
  expect(vm.productList).toHaveLength(30)
  // The failed request is recorded too, which is why page 3 appears twice.
  expect(seen.map(({ query }) => query.page)).toEqual(['1', '2', '3', '3'])
})

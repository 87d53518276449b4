/*
 * Loads ten activities, takes the server offline, and follows how the list and its error flags
 * react to a refresh, a further load and another tab.
 */
import { shallowMount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { fakeServer, ok } from '@/testing/fakeServer'
import Active from './active.vue'

test('a lost reply keeps the activities, and only another tab or filter empties the list', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let isOnline = true
  const list = (page: string) => Array.from({ length: 10 }, (_, i) => ({ id: `${page}${i}` }))
  fakeServer(({ query }) => (isOnline ? ok({ list: list(query.page) }) : 'no reply'))
  const { vm } = shallowMount(Active, { global: { mocks: { $page: { route: 'pages/durad/active' } } } })
  await vm.loadData(true)

  isOnline = false
  const shown = () => [vm.activityList.length, vm.listFailed, vm.offlineBlocked]
  // A failed refresh stays silent: neither the rows nor the flags change, unlike after the failed
  // loadData below.
  await vm.refreshList()
  expect(shown()).toEqual([10, false, false])
  await vm.loadData()
  expect(shown()).toEqual([10, true, false])
  vm.chooseTab('hot')
  // Nothing awaits the request of the new tab, so the check is repeated until its failure has
  // arrived.
  await vi.waitFor(() => expect(shown()).toEqual([0, true, false]))
})

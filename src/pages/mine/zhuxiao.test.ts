/*
 * Checks that the account deletion page asks for the paid orders again after a failed request, and
 * warns before deletion.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { type FakeReply, fakeServer, ok } from '@/testing/fakeServer'
import AccountDeletionPage from './zhuxiao.vue'

test('a user with paid orders is warned, even if the first request for them has failed', async () => {
  // Replies are used up in order: the opening request gets the 502, and the next one gets the two
  // tours that the warning counts.
  const replies: FakeReply[] = [{ status: 502 }, ok({ tours: 2, visas: 0, tickets: 0, customers: 0 })]
  fakeServer(() => replies.shift()!)
  const stubs = { 'status-bar': true, OfflineGate: true, LazyLayers: { template: '<slot />' } }
  const page = mount(AccountDeletionPage, { global: { stubs } })
  await page.vm.loadPaid().catch(() => {}) // as the page opens

  await page.get('[role=checkbox]').trigger('click')
  await page.get('footer button').trigger('click')
  await flushPromises()
  expect(page.get('[role=alertdialog]').text()).toContain(
    '你还有2个已付款的展团订单未使用，注销后无法再申请退款。',
  )
})

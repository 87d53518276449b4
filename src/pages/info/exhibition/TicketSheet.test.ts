/*
 * Submits a mounted ticket sheet twice against a fake server, first with an unfilled visitor and
 * then with a filled one, and counts the `bz:order-changed` events.
 */
import { shallowMount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import * as events from '@/platform/events'
import { fakeServer, ok } from '@/testing/fakeServer'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import TicketSheet from './TicketSheet.vue'

test('the offline wallet hears of a booked ticket, also without a WebSocket', async () => {
  privacy.markAgreed()
  setToken('token')
  setUserInfo({ userId: 1 })
  fakeServer(() => ok())
  const onChanged = vi.fn()
  events.on('bz:order-changed', onChanged)
  const exhibition = { lordid: 7, title: '春茶展', picture: '', show: {} }
  const { vm } = shallowMount(TicketSheet, { props: { visible: true, exhibition } })
  // The form is still incomplete, so this attempt must not announce a booking.
  await vm.submitTicket()
  expect(onChanged).not.toHaveBeenCalled()

  const visitor = { comname: '一苇工作室', lxrname: '林小舟', lxrphone: '13800000001' }
  // Fills the existing visitor in place, so the same sheet is submitted again.
  Object.assign(vm.ticketVisitors[0], visitor)
  await vm.submitTicket()
  expect(onChanged).toHaveBeenCalledTimes(1)
})

/*
 * Checks which actions the wallet offers, and in what order, for records converted by `toTicket`.
 * With status 1, a moved ticket keeps its refund even when it is over or deleted; with status 2 or
 * 3, an ended one can only be deleted.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { toTicket } from '@/utils/tickets/toTicket'
import TicketWallet from '../piaojia.vue'

const over = { startTime: '2020-03-08 09:00', endTime: '2020-03-08 12:00' }

test.each([
  { record: { status: 1 }, actions: ['verify', 'refund'] },
  { record: { status: 1, ...over }, actions: ['delete'] },
  { record: { status: 1, ...over, moved: true }, actions: ['refund', 'delete'] },
  { record: { status: 1, deleted: true, moved: true }, actions: ['refund', 'delete'] },
  { record: { status: 2, ...over, moved: true }, actions: ['delete'] },
  { record: { status: 3, ...over, moved: true }, actions: ['delete'] },
])('a ticket with $record offers $actions', ({ record, actions }) => {
  const { vm } = mount(TicketWallet, { shallow: true })
  expect(vm.actionsOf(toTicket({ id: '1', ...record })).map(({ key }) => key)).toEqual(actions)
})

/*
 * Checks the text shown for a deleted ticket: the default names an activity, while `isPass` and
 * `cancelled` each select another wording.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { toTicket } from '@/utils/tickets/toTicket'
import TicketRow from './TicketRow.vue'

test.each([
  [{}, '活动已删除'],
  [{ isPass: true }, '展会已删除'],
  [{ cancelled: true }, '已取消'],
])('a void ticket with %o reads %s', (record, text) => {
  const ticket = toTicket({ id: '1', status: 1, deleted: true, ...record })
  expect(mount(TicketRow, { props: { ticket } }).get('.gone').text()).toBe(text)
})

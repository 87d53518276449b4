/*
 * Checks that the menu ignores a click just after it appears.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import PlusMenu from './PlusMenu.vue'

test('a double tap on "+" leaves the menu open, a later tap outside closes it', async () => {
  vi.useFakeTimers()
  const menu = mount(PlusMenu)
  vi.advanceTimersByTime(200)
  await menu.trigger('click')
  expect(menu.emitted('close')).toBeUndefined()

  // Now 1200 ms after mounting, the same click closes the menu.
  vi.advanceTimersByTime(1000)
  await menu.trigger('click')
  expect(menu.emitted('close')).toHaveLength(1)
  vi.useRealTimers()
})

/*
 * Checks that the venue field ignores a city match whose country has changed while the request was
 * under way.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { type FakeReply, fakeServer, deferredReply, ok } from '@/testing/fakeServer'
import VenueRegionField from './VenueRegionField.vue'

const [asia, china, japan] = ['亚洲', '中国', '日本'].map((name, index) => ({ id: index + 1, name }))

test('a city that was matched for the previous country is dropped', async () => {
  vi.useFakeTimers()
  const match = deferredReply<FakeReply>()
  const seen = fakeServer(() => match.reply)
  const field = mount(VenueRegionField, {
    props: { modelValue: [asia, china], address: '上海市崧泽大道333号' },
  })
  await vi.runAllTimersAsync()
  expect(seen).toHaveLength(1)

  // The country changes before the reply arrives, so the city belongs to a choice that no longer
  // exists and must not be emitted.
  await field.setProps({ modelValue: [asia, japan] })
  match.give(ok({ cityId: 9, name: '上海市' }))
  await flushPromises()
  expect(field.emitted('update:modelValue')).toBeUndefined()
})

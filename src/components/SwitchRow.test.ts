/*
 * Checks how a switch keeps in step with the server. A tap shows at once and `save` follows. If
 * that fails, the switch moves back, or asks through `load` when a lost reply leaves the outcome
 * unknown. `open` plays both the page, which passes updates back as a prop, and the server, whose
 * `isOn` changes only when a save succeeds.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import * as dialogs from '@/platform/dialogs'
import { PlatformError } from '@/platform/errors'
import { deferredReply } from '@/testing/fakeServer'
import { networkState } from '@/utils/offline/networkState'
import SwitchRow from './SwitchRow.vue'

let server: { isOn: boolean; replies: Promise<unknown>[] }

beforeEach(() => {
  vi.spyOn(dialogs, 'toast').mockReset()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/**
 * With `isOn` undefined, the setting hasn't loaded yet. `replies` holds one promise for each save
 * in turn; saves beyond them succeed at once.
 */
function open(isOn: boolean | undefined, replies: Promise<unknown>[] = [], more = {}) {
  server = { isOn: Boolean(isOn), replies }
  const row = mount(SwitchRow, {
    props: {
      text: '系统消息',
      modelValue: isOn,
      ...more,
      save: async (wanted: boolean) => {
        // A rejected reply throws here, so the stored state stays as it was.
        await server.replies.shift()
        server.isOn = wanted
      },
      'onUpdate:modelValue': (modelValue: boolean) => void row.setProps({ modelValue }),
    },
  })
  return { row, isOn: () => row.attributes('aria-checked') === 'true' }
}

test('optimistic update: quick taps show at once, and the last state is saved', async () => {
  const first = deferredReply<void>()
  const { row, isOn } = open(false, [first.reply])
  const shown = []
  for (let tap = 0; tap < 4; tap++) {
    await row.trigger('click')
    shown.push(isOn())
  }
  // Only now does the first save store true, though the switch is back at false. Another save has
  // to follow it. Had the later ones run in parallel, they would have finished earlier, and the
  // server would end with true.
  first.give()
  await flushPromises()
  expect(shown).toEqual([true, false, true, false])
  expect([isOn(), server.isOn]).toEqual([false, false])
})

test('the switch moves back when saving fails', async () => {
  const { row, isOn } = open(true, [Promise.reject(new Error('timeout'))])
  await row.trigger('click')
  await flushPromises()
  expect([isOn(), server.isOn]).toEqual([true, true])
  expect(dialogs.toast).toHaveBeenCalledWith('保存失败')
})

test.each([
  { answer: 'has the new state', stored: true, shown: true, toasts: 0 },
  { answer: 'has the old state', stored: false, shown: false, toasts: 1 },
  { answer: 'is out of reach', stored: undefined, shown: false, toasts: 1 },
])('after a save without a reply, the switch asks the server, which $answer', async (known) => {
  // Plays a page that loads the setting into the prop; `undefined` means that the state is still
  // unknown.
  const load = async () => void (await row.setProps({ modelValue: known.stored }))
  const { row, isOn } = open(false, [Promise.reject(new PlatformError('request', 'timeout'))], { load })
  await row.trigger('click')
  await flushPromises()
  // Without an answer the switch shows the old state but stays busy. A toast appears unless the
  // server turns out to have the new state.
  expect([isOn(), row.attributes('aria-busy')]).toEqual([known.shown, String(known.stored === undefined)])
  expect(dialogs.toast).toHaveBeenCalledTimes(known.toasts)
})

test('without a network, the switch keeps its last known state, and loads again after a reconnect', async () => {
  const load = vi.fn(async () => {})
  const { row, isOn } = open(true, [Promise.reject(new PlatformError('request', 'no reply'))], { load })
  // Puts the app offline before the tap.
  networkState.reportRequestFail({})
  await row.trigger('click')
  await flushPromises()
  expect([isOn(), load.mock.calls.length]).toEqual([true, 1])

  // Up to here `load` brought no state. Now it would bring false, but only the reconnect below can
  // trigger it.
  load.mockImplementation(async () => void (await row.setProps({ modelValue: false })))
  networkState.markOnline()
  await flushPromises()
  expect([isOn(), row.attributes('aria-busy')]).toEqual([false, 'false'])
})

// Until the setting has loaded, the switch shows the default, and a tap asks for the opposite.
// With default off, the user wants it on: if it is stored as off, true is saved; if it is already
// on, nothing needs saving. If loading brings no state, the tap is dropped and the default shows
// again.
test.each([
  { defaultOn: false, stored: false, shown: true, saved: true },
  { defaultOn: false, stored: true, shown: true, saved: undefined },
  { defaultOn: true, stored: true, shown: false, saved: false },
  { defaultOn: false, stored: undefined, shown: false, saved: undefined },
])('a tap before the setting has loaded counts: default $defaultOn, stored as $stored', async (known) => {
  const answer = deferredReply<boolean | undefined>()
  const load = async () => void row.setProps({ modelValue: await answer.reply })
  const { row, isOn } = open(undefined, [], { defaultOn: known.defaultOn, load })
  await row.trigger('click')
  expect(isOn()).toBe(!known.defaultOn)
  answer.give(known.stored)
  await flushPromises()
  // The first update that the switch emitted, or `undefined` if there was none. The prop set by
  // `load` emits nothing.
  expect([isOn(), row.emitted<[boolean]>('update:modelValue')?.[0][0]]).toEqual([known.shown, known.saved])
})

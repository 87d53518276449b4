/*
 * Drives the voice button by touch and by click, with `startRecording` replaced so that each test
 * decides when and whether a recording begins. The tests then look at the toast, the emitted
 * `voice` event, or whether the recording was finished or discarded.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import * as media from '@/platform/media'
import { offerBackToLayers } from '@/platform/systemBack'
import { shownToast } from '@/testing/shown'
import HoldToTalk from './HoldToTalk.vue'

test('a recording that fails to start shows one toast, and no second one on release', async () => {
  vi.spyOn(media, 'startRecording').mockRejectedValueOnce(new Error('in use'))
  const button = mount(HoldToTalk, { global: { mocks: { $page: null } } }).get('button')
  await button.trigger('touchstart', { touches: [{ clientX: 0, clientY: 0 }] })
  // The rejected start must be handled before the finger lifts; otherwise the release would meet a
  // recording that is still starting.
  await flushPromises()
  await button.trigger('touchend')
  expect(await shownToast()).toBe('录音启动失败')
})

test('a user who let go to allow the microphone is told to hold the button again', async () => {
  vi.useFakeTimers()
  const recording = { finish: async () => '_doc/voice.mp3', discard: vi.fn() }
  // Replaced by the real resolver when the button calls `startRecording`, so `allow()` has an
  // effect only after the touch has begun.
  let allow = () => {}
  vi.spyOn(media, 'startRecording').mockImplementationOnce(
    () => new Promise((resolve) => (allow = () => resolve(recording))),
  )
  const button = mount(HoldToTalk, { global: { mocks: { $page: null } } }).get('button')
  await button.trigger('touchstart', { touches: [{ clientX: 0, clientY: 0 }] })
  // The touch ends while the permission is still pending, so the recording that arrives later has
  // no finger holding it and must be discarded.
  await button.trigger('touchcancel')
  vi.advanceTimersByTime(3000)
  allow()
  await flushPromises()
  expect(recording.discard).toHaveBeenCalled()
  expect(await shownToast()).toBe('麦克风已开启，请按住说话')
})

test('without a held finger, one click begins a voice message, the next one sends it, and system back discards it', async () => {
  vi.useFakeTimers()
  const recording = { finish: vi.fn(async () => '_doc/voice.mp3'), discard: vi.fn() }
  vi.spyOn(media, 'startRecording').mockResolvedValue(recording)
  const wrapper = mount(HoldToTalk, { global: { mocks: { $page: null } } })
  const click = async () => {
    // A click with `detail` 0 comes from a keyboard, an assistive tool or a script, not from a
    // pointer.
    await wrapper.get('button').trigger('click', { detail: 0 })
    await flushPromises()
  }
  await click()
  vi.advanceTimersByTime(3000)
  expect(wrapper.emitted('voice')).toBeUndefined()
  await click()
  expect(wrapper.emitted('voice')).toHaveLength(1)

  await click()
  expect(offerBackToLayers()).toBe(true)
  expect(recording.discard).toHaveBeenCalledOnce()
  // Both messages share one `recording` object, so the counts cover the whole test: one finished
  // by the second click, one discarded by system back.
  expect(recording.finish).toHaveBeenCalledOnce()
})

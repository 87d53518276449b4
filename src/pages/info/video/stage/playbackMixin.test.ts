import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { type VideoSource, playbackMixin } from './playbackMixin'
import { ANDROID, IOS } from '../variant'

const page = (variant = ANDROID) =>
  mount(defineComponent({ mixins: [playbackMixin(variant)], render: () => null })).vm

const film = (lordId: string, more: Partial<VideoSource> = {}): VideoSource => {
  const src = `https://films/${lordId}.mp4`
  return { lordId, src, remoteSrc: src, cover: '', width: 540, height: 960, ...more }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

test('the next film waits in the second player and is shown from there', () => {
  const vm = page()
  vm.playSource(film('1'))
  const waiting = vm.standbySlot!
  vm.prewarmStandbySlot(film('2'))
  waiting.ready = true

  vm.playSource(film('2'))
  expect(vm.activeSlot).toBe(waiting)
  expect(vm.videoFrameShown).toBe(true)
  expect(vm.standbySlot!.lordId).toBe('1') // the way back
})

test('with one player the new film takes the place of the old one', () => {
  const vm = page(IOS)
  vm.playSource(film('1'))
  vm.activeSlot.ready = true
  vm.prewarmStandbySlot(film('2'))
  expect(vm.activeSlot.lordId).toBe('1')

  vm.playSource(film('3'))
  expect(vm.activeSlot).toMatchObject({ lordId: '3', ready: false })
})

test('a copy on the device that does not play gives way to the film itself, once', () => {
  const vm = page()
  vm.playSource(film('1', { src: '_doc/tmp/1.mp4' }))
  vm.onSlotError(vm.activeSlot, 'decode')
  expect(vm.activeSlot).toMatchObject({ src: film('1').remoteSrc, failed: false })

  vm.onSlotError(vm.activeSlot, 'decode')
  vi.advanceTimersByTime(2000)
  expect(vm.videoFailed).toBe(true)
})

test('a film that cannot begin says so after two seconds, unless the viewer has gone on', () => {
  const vm = page()
  vm.playSource(film('1'))
  vm.onSlotError(vm.activeSlot, '404')
  vi.advanceTimersByTime(1900)
  vm.playSource(film('2'))
  vi.advanceTimersByTime(5000)
  expect(vm.videoFailed).toBe(false)

  vm.onSlotError(vm.activeSlot, '404')
  vi.advanceTimersByTime(2000)
  expect(vm).toMatchObject({ videoFailed: true, isPaused: true })
  vm.togglePlayPause()
  expect(vm).toMatchObject({ videoFailed: false, isPaused: false })
})

test('a film waits when it has not moved for a moment', () => {
  const vm = page()
  vm.playSource(film('1'))
  vm.onSlotWaiting(vm.activeSlot) // it has not begun yet
  vm.onSlotPlay(vm.activeSlot)
  vm.onSlotTimeUpdate(vm.activeSlot, 3)

  vm.onSlotWaiting(vm.activeSlot)
  vm.onSlotTimeUpdate(vm.activeSlot, 3.2)
  vi.advanceTimersByTime(400)
  expect(vm.videoBuffering).toBe(false)

  vm.onSlotWaiting(vm.activeSlot)
  vi.advanceTimersByTime(400)
  expect(vm.videoBuffering).toBe(true)
  vm.onSlotTimeUpdate(vm.activeSlot, 3.3)
  expect(vm.videoBuffering).toBe(false)
})

test('what the player behind does changes nothing on screen', () => {
  const vm = page()
  vm.playSource(film('1'))
  vm.onSlotPlay(vm.activeSlot)
  const behind = vm.standbySlot!
  vm.onSlotPause(behind)
  vm.onSlotInterrupt(behind)
  vm.onSlotTimeUpdate(behind, 9)
  vm.onSlotError(behind, '404')
  vi.advanceTimersByTime(2000)
  expect(vm).toMatchObject({ isPlaying: true, isPaused: false, currentTime: 0, videoFailed: false })
})

test('a finger on the progress bar moves the film when it is lifted, to a whole second', () => {
  const vm = page()
  vm.dragProgress(50)
  expect(vm.progressDragging).toBe(false) // no film to move through

  vm.playSource(film('1'))
  vm.activeSlot.duration = 25
  vm.dragProgress(30)
  vm.onSlotTimeUpdate(vm.activeSlot, 1)
  expect(vm.progressPercent).toBe(30)

  vm.commitProgressDrag()
  expect(vm.activeSlot.jump).toEqual({ to: 8 })
  expect(vm.progressPercent).toBe(32)
})

test('a tap while the film loads keeps it from beginning, and the next one lets it', () => {
  const vm = page()
  vm.playSource(film('1'))
  vm.togglePlayPause()
  expect(vm.isPaused).toBe(true)
  vm.togglePlayPause()
  expect(vm.isPaused).toBe(false)
})

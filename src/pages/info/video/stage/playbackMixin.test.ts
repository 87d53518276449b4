/*
 * Drives the playback state without any player element: the tests call the `onSlot…` handlers
 * themselves and set `ready` or `duration` on a slot where a real player would report them.
 * `playSource` comes first in nearly all of them, because it fills the active slot and resets the
 * playback state. Fake timers stand in for the waits before buffering or an error is shown.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { type VideoSource, playbackMixin } from './playbackMixin'
import { ANDROID, IOS } from '../variant'

const page = (variant = ANDROID) =>
  mount(defineComponent({ mixins: [playbackMixin(variant)], render: () => null })).vm

/**
 * `src` equals `remoteSrc` unless `more` changes it, so an error counts as a failure of the video
 * and not of a preloaded file.
 */
const source = (lordId: string, more: Partial<VideoSource> = {}): VideoSource => {
  const src = `https://videos/${lordId}.mp4`
  return { lordId, src, remoteSrc: src, cover: '', width: 540, height: 960, ...more }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

test('the next video loads in the standby player, which then becomes the active one', () => {
  const vm = page()
  vm.playSource(source('1'))
  // The first `playSource` stays in the active slot, whose `src` was empty, so this one is still
  // free.
  const standby = vm.standbySlot!
  vm.prewarmStandbySlot(source('2'))
  standby.ready = true

  // The standby slot already holds id 2, so it is only rewound and keeps `ready`; a fresh load
  // would have reset it.
  vm.playSource(source('2'))
  expect(vm.activeSlot).toBe(standby)
  expect(vm.videoFrameShown).toBe(true)
  expect(vm.standbySlot!.lordId).toBe('1') // for a swipe back
})

test('with a single player the new video replaces the old one', () => {
  const vm = page(IOS)
  vm.playSource(source('1'))
  vm.activeSlot.ready = true
  // Without a standby slot this does nothing, so video 1 isn't disturbed.
  vm.prewarmStandbySlot(source('2'))
  expect(vm.activeSlot.lordId).toBe('1')

  vm.playSource(source('3'))
  expect(vm.activeSlot).toMatchObject({ lordId: '3', ready: false })
})

test('a preloaded file that does not play is replaced by the remote file, once', () => {
  const vm = page()
  vm.playSource(source('1', { src: '_doc/tmp/1.mp4' }))
  // The first error only swaps `src` for `remoteSrc` and returns before `failed` is set. At the
  // second one both are equal, so the error timer starts.
  vm.onSlotError(vm.activeSlot, 'decode')
  expect(vm.activeSlot).toMatchObject({ src: source('1').remoteSrc, failed: false })

  vm.onSlotError(vm.activeSlot, 'decode')
  vi.advanceTimersByTime(2000)
  expect(vm.videoFailed).toBe(true)
})

test('a video that cannot start fails after two seconds, unless the user has swiped on, and a tap retries', () => {
  const vm = page()
  vm.playSource(source('1'))
  vm.onSlotError(vm.activeSlot, '404')
  vi.advanceTimersByTime(1900)
  // 100 ms before the error would show, `playSource` clears its timer.
  vm.playSource(source('2'))
  vi.advanceTimersByTime(5000)
  expect(vm.videoFailed).toBe(false)

  vm.onSlotError(vm.activeSlot, '404')
  vi.advanceTimersByTime(2000)
  expect(vm).toMatchObject({ videoFailed: true, isPaused: true })
  vm.togglePlayPause()
  expect(vm).toMatchObject({ videoFailed: false, isPaused: false })
})

test('shows buffering when the video has not moved for 400 ms', () => {
  const vm = page()
  vm.playSource(source('1'))
  // Ignored, because the slot isn't `ready`: no timer starts.
  vm.onSlotWaiting(vm.activeSlot) // it hasn't started yet
  vm.onSlotPlay(vm.activeSlot)
  vm.onSlotTimeUpdate(vm.activeSlot, 3)

  vm.onSlotWaiting(vm.activeSlot)
  // The video moved 0.2 s from the position noted at the wait, more than the 0.05 s allowed, so
  // the timer leaves buffering off.
  vm.onSlotTimeUpdate(vm.activeSlot, 3.2)
  vi.advanceTimersByTime(400)
  expect(vm.videoBuffering).toBe(false)

  vm.onSlotWaiting(vm.activeSlot)
  vi.advanceTimersByTime(400)
  expect(vm.videoBuffering).toBe(true)
  vm.onSlotTimeUpdate(vm.activeSlot, 3.3)
  expect(vm.videoBuffering).toBe(false)
})

test('events of the standby player change nothing on screen', () => {
  const vm = page()
  vm.playSource(source('1'))
  vm.onSlotPlay(vm.activeSlot)
  const standby = vm.standbySlot!
  vm.onSlotPause(standby)
  vm.onSlotInterrupt(standby)
  vm.onSlotTimeUpdate(standby, 9)
  // Only marks the standby slot as failed. Advancing the clock below proves that no error timer
  // was started for it.
  vm.onSlotError(standby, '404')
  vi.advanceTimersByTime(2000)
  expect(vm).toMatchObject({ isPlaying: true, isPaused: false, currentTime: 0, videoFailed: false })
})

test('dragging the progress bar seeks when the finger is lifted, to a whole second', () => {
  const vm = page()
  vm.dragProgress(50)
  expect(vm.progressDragging).toBe(false) // no video to seek in

  vm.playSource(source('1'))
  vm.activeSlot.duration = 25
  vm.dragProgress(30)
  // One second of 25 would be 4 %, but the finger's position has priority during a drag.
  vm.onSlotTimeUpdate(vm.activeSlot, 1)
  expect(vm.progressPercent).toBe(30)

  vm.commitProgressDrag()
  // 30 % of 25 s is 7.5 s, rounded to 8, and 8 of 25 s puts the bar at 32 %.
  expect(vm.activeSlot.jump).toEqual({ to: 8 })
  expect(vm.progressPercent).toBe(32)
})

test('a tap while the video loads pauses it, and the next one resumes it', () => {
  const vm = page()
  vm.playSource(source('1'))
  // No `onSlotPlay` has come yet, so this tap only decides whether the video will start by itself.
  vm.togglePlayPause()
  expect(vm.isPaused).toBe(true)
  vm.togglePlayPause()
  expect(vm.isPaused).toBe(false)
})

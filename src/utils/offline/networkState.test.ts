/*
 * Checks how the app's availability follows from two sources: the device's connection and the
 * outcome of requests. The state under test lives in module variables, so `beforeEach` brings it
 * back to online through the public functions. Fake timers move the clock on which the toast,
 * recovery and reconnect intervals depend. Listeners would outlive their test, so each test that
 * subscribes also removes them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as network from '@/platform/network'
import { shownToast } from '@/testing/shown'
import { HOUR_MS } from '#shared/durations'
import { networkState as state } from './networkState'

const failure = { errMsg: 'request:fail no reply' }

/**
 * The property changes before the event, so a listener that reads it during the event sees the new
 * value.
 */
function setDevice(online: boolean): void {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(online)
  window.dispatchEvent(new Event(online ? 'online' : 'offline'))
}

beforeEach(() => {
  vi.useFakeTimers()
  state.initNet()
  setDevice(true)
  state.markOnline()
  state.setOfflineToastSuppressed(false)
  // An hour also exceeds the pauses between toasts and between reconnect notifications, so none of
  // them reaches into a test.
  vi.advanceTimersByTime(HOUR_MS) // past the reconnect
})

test('a request without a reply makes the app offline until the next reply, even if the device is online', async () => {
  state.reportRequestFail(failure)
  expect([state.isOffline(), state.isDeviceOffline()]).toEqual([true, false])
  expect(state.notifyOffline()).toBe(true)
  expect(await shownToast()).toBe('服务器连接失败，请稍后重试')

  state.markOnline()
  expect(state.isOffline()).toBe(false)
})

test("losing the device's connection notifies listeners at once, and has a toast of its own", async () => {
  const calls: boolean[] = []
  const stop = state.subscribe((offline) => calls.push(offline))

  setDevice(false)
  state.notifyOffline()
  expect(await shownToast()).toBe('网络不太顺畅，请检查网络设置')
  setDevice(true)
  stop()
  setDevice(false)
  expect(calls).toEqual([true, false])
})

test("a late reply does not hide the loss of the device's connection from the next failure", () => {
  // The reply clears the offline flag although the device is still disconnected. The next failure
  // has to ask the device again to restore it.
  setDevice(false)
  state.markOnline()
  state.reportRequestFail(failure)
  expect(state.isDeviceOffline()).toBe(true)
})

test('a device that reconnects makes the app online before any request has succeeded', async () => {
  state.reportRequestFail(failure)
  // A probe that finds no change leaves the server marked as unreachable. The event below clears
  // that mark even though the device was never offline, but only a reply clears the time of the
  // last failure.
  await state.probeNetwork() // it was online all the time
  expect(state.isOffline()).toBe(true)

  setDevice(true)
  expect(state.isOffline()).toBe(false)
  expect(state.hasRecentRequestFail()).toBe(true)
})

test('a request that fails right after a reconnect makes the app offline for 2 s only', () => {
  setDevice(false)
  setDevice(true)
  state.reportRequestFail(failure)
  expect(state.isOffline()).toBe(true)
  vi.advanceTimersByTime(2_000)
  expect(state.isOffline()).toBe(false)

  // Now 12 s have passed since the reconnect, more than the 5 s of grace, so this failure starts
  // no recovery timer and lasts.
  vi.advanceTimersByTime(10_000)
  state.reportRequestFail(failure)
  vi.advanceTimersByTime(HOUR_MS)
  expect(state.isOffline()).toBe(true)
})

test('while requests succeed and fail in turn, reconnect listeners run every 5 s at most', () => {
  vi.advanceTimersByTime(10_000)
  const reload = vi.fn()
  const stop = state.subscribeReconnect(reload)
  // These 120 rounds span 12 s. The listener runs in the first round, then 5 s and 10 s later,
  // hence three calls. Each failure cancels the waiting notification, and each reply schedules it
  // again for the time that is left.
  for (let ms = 0; ms < 12_000; ms += 100) {
    state.reportRequestFail(failure)
    state.markOnline()
    vi.advanceTimersByTime(100)
  }
  stop()
  expect(reload).toHaveBeenCalledTimes(3)
})

test('reconnect listeners run even if the clock was set back since the last time', () => {
  const reload = vi.fn()
  const stop = state.subscribeReconnect(reload)
  // In the second round, the last notification lies almost an hour in the future. A signed
  // difference would postpone the next one by about an hour; the absolute one is far above 5 s, so
  // it runs at once.
  for (const clockStep of [0, -HOUR_MS]) {
    vi.setSystemTime(Date.now() + clockStep)
    state.reportRequestFail(failure)
    state.markOnline()
    vi.advanceTimersByTime(10_000)
  }
  stop()
  expect(reload).toHaveBeenCalledTimes(2)
})

test.each(['request:fail abort', 'chooseImage:fail Cancel'])(
  '"%s" does not count as a network failure',
  (errMsg) => {
    // Request listeners stay silent too, because an aborted request returns before any state
    // changes. The second row shows that case doesn't matter.
    const calls = vi.fn()
    const stop = state.subscribeRequest(calls)
    state.reportRequestFail({ errMsg })
    stop()
    expect(state.isOffline()).toBe(false)
    expect(calls).not.toHaveBeenCalled()
  },
)

test('a failure is recent for 15 s, or until a reply', () => {
  state.reportRequestFail(failure)
  vi.advanceTimersByTime(10_000)
  expect(state.hasRecentRequestFail()).toBe(true)
  vi.advanceTimersByTime(6_000)
  expect(state.hasRecentRequestFail()).toBe(false)

  state.reportRequestFail(failure)
  state.markOnline()
  expect(state.hasRecentRequestFail()).toBe(false)
})

test('the offline toast appears every 3 s at most, unless the app was online in between', () => {
  state.reportRequestFail(failure)
  expect(state.notifyOffline()).toBe(true)
  vi.advanceTimersByTime(2_000)
  expect(state.notifyOffline()).toBe(false)

  // Going online resets the time of the last toast, so the next one appears although only 2 s have
  // passed.
  state.markOnline()
  state.reportRequestFail(failure)
  expect(state.notifyOffline()).toBe(true)
})

test('a suppressed toast is not shown, whatever its text', () => {
  state.setOfflineToastSuppressed(true)
  expect(state.notifyOffline('离线')).toBe(false)
})

test('availability listeners run before request listeners, and a failing one does not stop the others', () => {
  const calls: string[] = []
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The request listener is added first but called last, so the order comes from the kind of
  // listener, not from the time of subscribing. The broken one throws at both changes, which gives
  // two warnings.
  const stops = [
    state.subscribeRequest((success) => calls.push(`reply ${success}`)),
    state.subscribe(() => {
      throw new Error('broken listener')
    }),
    state.subscribe((offline) => calls.push(`offline ${offline}`)),
  ]
  state.reportRequestFail(failure)
  state.markOnline()
  stops.forEach((stop) => stop())

  expect(calls).toEqual(['offline true', 'reply false', 'offline false', 'reply true'])
  expect(warn).toHaveBeenCalledTimes(2)
})

test('concurrent probes share one query of the device', async () => {
  const networkType = vi.spyOn(network, 'networkType').mockResolvedValue('none')
  expect(await Promise.all([state.confirmOffline(), state.confirmOffline()])).toEqual([true, true])
  expect(networkType).toHaveBeenCalledTimes(1)

  // The shared probe is dropped once it settles, so this call asks the device anew. As that fails,
  // the answer is the last known state, offline.
  networkType.mockRejectedValue(new Error())
  expect(await state.confirmOffline()).toBe(true)
})

import { beforeEach, expect, test, vi } from 'vitest'
import * as network from '@/platform/network'
import { shownToast } from '@/testing/shown'
import { HOUR_MS } from '#shared/durations'
import { networkState as state } from './networkState'

const failure = { errMsg: 'request:fail no reply' }

function setDevice(online: boolean): void {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(online)
  window.dispatchEvent(new Event(online ? 'online' : 'offline'))
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.advanceTimersByTime(HOUR_MS)
  state.initNet()
  setDevice(true)
  state.markOnline()
  state.setOfflineToastSuppressed(false)
})

test('a request without a reply makes the app offline though the device is not, until any reply', async () => {
  state.reportRequestFail(failure)
  expect([state.isOffline(), state.isDeviceOffline()]).toEqual([true, false])
  expect(state.notifyOffline()).toBe(true)
  expect(await shownToast()).toBe('服务器连接失败，请稍后重试')

  state.markOnline()
  expect(state.isOffline()).toBe(false)
})

test('the loss of the device connection is told at once and names it', async () => {
  const heard: boolean[] = []
  const stop = state.subscribe((offline) => heard.push(offline))

  setDevice(false)
  state.notifyOffline()
  expect(await shownToast()).toBe('网络不太顺畅，请检查网络设置')
  setDevice(true)
  stop()
  setDevice(false)
  expect(heard).toEqual([true, false])
})

test('a reply that comes in after the loss does not hide it from the next request', () => {
  setDevice(false)
  state.markOnline()
  state.reportRequestFail(failure)
  expect(state.isDeviceOffline()).toBe(true)
})

test('a device that comes back gets a fresh chance before any request has succeeded', async () => {
  state.reportRequestFail(failure)
  await state.probeNetwork() // it was there all the time
  expect(state.isOffline()).toBe(true)

  setDevice(true)
  expect(state.isOffline()).toBe(false)
  expect(state.hasRecentRequestFail()).toBe(true)
})

test('what fails while the connection is only just back gets another chance soon', () => {
  setDevice(false)
  setDevice(true)
  state.reportRequestFail(failure)
  expect(state.isOffline()).toBe(true)
  vi.advanceTimersByTime(2_000)
  expect(state.isOffline()).toBe(false)

  vi.advanceTimersByTime(10_000)
  state.reportRequestFail(failure)
  vi.advanceTimersByTime(HOUR_MS)
  expect(state.isOffline()).toBe(true)
})

test('where one request gets through and another does not, what is missing is loaded every 5 s, not all the time', () => {
  vi.advanceTimersByTime(10_000)
  const reload = vi.fn()
  const stop = state.subscribeReconnect(reload)
  for (let ms = 0; ms < 12_000; ms += 100) {
    state.reportRequestFail(failure)
    state.markOnline()
    vi.advanceTimersByTime(100)
  }
  stop()
  expect(reload).toHaveBeenCalledTimes(3)
})

test('what is missing is loaded though the clock has been put back since the last time', () => {
  const reload = vi.fn()
  const stop = state.subscribeReconnect(reload)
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
  '"%s" says nothing about the network',
  (errMsg) => {
    const heard = vi.fn()
    const stop = state.subscribeRequest(heard)
    state.reportRequestFail({ errMsg })
    stop()
    expect(state.isOffline()).toBe(false)
    expect(heard).not.toHaveBeenCalled()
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

test('the toast pauses for 3 s, but not when the app was available in between', () => {
  state.reportRequestFail(failure)
  expect(state.notifyOffline()).toBe(true)
  vi.advanceTimersByTime(2_000)
  expect(state.notifyOffline()).toBe(false)

  state.markOnline()
  state.reportRequestFail(failure)
  expect(state.notifyOffline()).toBe(true)
})

test('a suppressed toast is not shown, whatever its text', () => {
  state.setOfflineToastSuppressed(true)
  expect(state.notifyOffline('离线')).toBe(false)
})

test('availability is told before the outcome of the request, and a failing listener stops no other', () => {
  const told: string[] = []
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const stops = [
    state.subscribeRequest((success) => told.push(`reply ${success}`)),
    state.subscribe(() => {
      throw new Error('broken listener')
    }),
    state.subscribe((offline) => told.push(`offline ${offline}`)),
  ]
  state.reportRequestFail(failure)
  state.markOnline()
  stops.forEach((stop) => stop())

  expect(told).toEqual(['offline true', 'reply false', 'offline false', 'reply true'])
  expect(warn).toHaveBeenCalledTimes(2)
})

test('callers that ask at the same time share one look at the device', async () => {
  const look = vi.spyOn(network, 'networkType').mockResolvedValue('none')
  expect(await Promise.all([state.confirmOffline(), state.confirmOffline()])).toEqual([true, true])
  expect(look).toHaveBeenCalledTimes(1)

  look.mockRejectedValue(new Error())
  expect(await state.confirmOffline()).toBe(true)
})

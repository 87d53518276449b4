/*
 * Checks when the gate covers its page with an offline notice and when it loads the page again.
 * Requests are simulated by reporting their outcome to the real `networkState`, while the network
 * type and the page stack are mocked. The order of reports matters: a failure covers a page only
 * as long as none of its own requests has succeeded.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { defineComponent } from 'vue'
import { PlatformError } from '@/platform/errors'
import * as navigation from '@/platform/navigation'
import * as network from '@/platform/network'
import { networkState } from '@/utils/offline/networkState'
import { MINUTE_MS } from '#shared/durations'
import OfflineGate from './OfflineGate.vue'

// With `spy`, the functions of the module stay real until a test replaces one.
vi.mock('@/platform/network', { spy: true })
vi.mock('@/platform/navigation', { spy: true })

const setNetworkType = (type: string) => vi.mocked(network.networkType).mockResolvedValue(type)
const failRequest = () => networkState.reportRequestFail(new PlatformError('request', 'timeout'))
/**
 * A timer fires only after all pending promise callbacks, including those that they add.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve))

const opened: { unmount(): void }[] = []

async function open(vm: Record<string, unknown> = {}, props = {}) {
  const load = vi.fn()
  // The same object serves as `$page` and as the top of the stack, so the gate takes its page for
  // the current one.
  const page = { vm: { reloadForOfflineRetry: load, ...vm } } as unknown as navigation.PageHandle
  vi.mocked(navigation.pages).mockReturnValue([page])
  const gate = mount(OfflineGate as ReturnType<typeof defineComponent>, {
    props,
    global: { mocks: { $page: page } },
  })
  opened.push(gate)
  await settle()
  return { gate, load, title: () => (gate.find('h2').exists() ? gate.find('h2').text() : '') }
}

beforeEach(() => {
  setNetworkType('wifi')
  networkState.markOnline()
  // Without fake timers this changes only `Date`, so the `setTimeout` in `settle` still runs.
  vi.setSystemTime(Date.now() + MINUTE_MS) // past the minimum time between two reconnects
})
// A gate left mounted would go on reacting to `networkState`, which the tests share. `splice` also
// empties the list, so that no gate is unmounted twice.
afterEach(() => opened.splice(0).forEach((gate) => gate.unmount()))

test('a page whose first request fails is covered, and loaded again when the server is back', async () => {
  const { load, title } = await open()
  failRequest()
  await settle()
  expect(title()).toBe('加载失败')

  networkState.markOnline()
  await settle()
  expect(title()).toBe('')
  expect(load).toHaveBeenCalledOnce()
})

test('a page that has loaded something is not covered', async () => {
  const { title } = await open()
  // Stands for a request of this page that succeeded before the failure.
  networkState.markOnline()
  failRequest()
  await settle()
  expect(title()).toBe('')
})

test('only requests of its own page cover it', async () => {
  const { title } = await open()
  const failure = new PlatformError('request', 'timeout')
  const below = { route: 'pages/index/index' } as navigation.PageHandle
  for (const other of [below, null]) networkState.reportRequestFail(failure, other)
  await settle()
  expect(title()).toBe('')

  // Successes elsewhere must not count as content of this page either, so its own first failure
  // still covers it.
  for (const other of [below, null]) networkState.markOnline(other)
  networkState.reportRequestFail(failure, navigation.pages()[0])
  await settle()
  expect(title()).toBe('加载失败')
})

test('a page with an offline cache of its own is not covered', async () => {
  setNetworkType('none')
  // The page's own `offlineCacheKey` outweighs `gateOnEnter`, which without a network would cover
  // it on opening.
  const { title } = await open({ offlineCacheKey: () => '' }, { gateOnEnter: true })
  failRequest()
  await settle()
  expect(title()).toBe('')
})

test('with `gateOnEnter` a page is covered as soon as it opens offline, and a double tap reloads once', async () => {
  setNetworkType('none')
  const { gate, load, title } = await open({}, { gateOnEnter: true })
  expect(title()).toBe('当前网络不可用')

  const [settings, reload] = gate.findAll('button')
  await settings.trigger('click')
  expect(gate.text()).toContain('请在系统设置中开启网络')

  setNetworkType('wifi')
  // Neither tap is awaited, so the second one arrives while the first is still being handled.
  void reload.trigger('click')
  void reload.trigger('click')
  await settle()
  expect(load).toHaveBeenCalledOnce()
})

/*
 * Mounts the row on a mocked page stack and checks when it emits `retry`, either by itself on a
 * reconnect or after a tap on its button. Every test starts from a reported request failure on a
 * clock that has moved on a minute.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { PlatformError } from '@/platform/errors'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { setToken, setUserInfo } from '@/utils/login/session'
import { networkState } from '@/utils/offline/networkState'
import { privacy } from '@/utils/privacy'
import { MINUTE_MS } from '#shared/durations'
import RetryRow from './RetryRow.vue'

vi.mock('@/platform/navigation', { spy: true })

/**
 * Both pages are empty objects, so only their identity tells the row's own page from the one in
 * front.
 */
const page = {} as navigation.PageHandle

beforeEach(() => {
  vi.setSystemTime(Date.now() + MINUTE_MS) // past the minimum time between two reconnects
  networkState.reportRequestFail(new PlatformError('request', 'timeout'))
})

test.each([
  { rule: 'a failed load is retried when the network is back', front: page, times: 1 },
  { rule: 'a covered page waits until it is in front', front: {} as navigation.PageHandle, times: 0 },
])('$rule', ({ front, times }) => {
  vi.mocked(navigation.pages).mockReturnValue([page, front])
  const row = mount(RetryRow, { global: { mocks: { $page: page } } })
  networkState.markOnline()
  // `emitted` gives undefined for an event that never fired, which counts as zero here.
  expect(row.emitted('retry') ?? []).toHaveLength(times)
  row.unmount()
})

test('on a personal page with an expired session, retrying asks for the login first', async () => {
  privacy.markAgreed()
  const $page = { route: 'pages/mine/mine', fullPath: '/pages/mine/mine' } as navigation.PageHandle
  vi.mocked(navigation.pages).mockReturnValue([$page])
  // The user declines the dialog, so the first tap must not emit anything.
  const showModal = vi.spyOn(dialogs, 'modal').mockResolvedValue({ confirmed: false, text: '' })
  const row = mount(RetryRow, { global: { mocks: { $page } } })
  await row.get('button').trigger('click')
  expect(row.emitted('retry')).toBeUndefined()
  expect(showModal).toHaveBeenCalledWith(expect.objectContaining({ confirmText: '去登录' }))

  setToken('t')
  setUserInfo({ userId: 7 })
  await row.get('button').trigger('click')
  // Exactly one event shows that the declined tap was dropped, not postponed until the login.
  expect(row.emitted('retry')).toHaveLength(1)
})

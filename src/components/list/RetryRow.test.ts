import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { PlatformError } from '@/platform/errors'
import * as navigation from '@/platform/navigation'
import { networkState } from '@/utils/offline/networkState'
import RetryRow from './RetryRow.vue'

vi.mock('@/platform/navigation', { spy: true })

const page = {} as navigation.PageHandle

beforeEach(() => networkState.reportRequestFail(new PlatformError('request', 'timeout')))

test.each([
  { rule: 'what did not load is asked for again when the network is back', front: page, times: 1 },
  { rule: 'a covered page waits until it is in front', front: {} as navigation.PageHandle, times: 0 },
])('$rule', ({ front, times }) => {
  vi.mocked(navigation.pages).mockReturnValue([page, front])
  const row = mount(RetryRow, { global: { mocks: { $page: page } } })
  networkState.markOnline()
  expect(row.emitted('retry') ?? []).toHaveLength(times)
  row.unmount()
})

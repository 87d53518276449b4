import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import * as device from '@/platform/device'
import { MINUTE_MS } from '#shared/durations'
import FollowBadge from './FollowBadge.vue'
import * as followUnread from './followUnread'

test('asks for new posts each minute, but not while the app is hidden', () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const refresh = vi.spyOn(followUnread, 'refreshFollowUnread').mockResolvedValue()
  const isVisible = vi.spyOn(device, 'isVisible').mockReturnValue(false)
  mount(FollowBadge)
  vi.advanceTimersByTime(5 * MINUTE_MS)
  expect(refresh).not.toHaveBeenCalled()

  isVisible.mockReturnValue(true)
  vi.advanceTimersByTime(2 * MINUTE_MS)
  expect(refresh).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})

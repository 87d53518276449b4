/*
 * Replaces the whole navigation module, so `returnTo` only computes a distance from the faked page
 * list and the test reads which call it made.
 */
import { expect, test, vi } from 'vitest'
import * as navigation from '@/platform/navigation'
import { returnTo } from './goBack'

vi.mock('@/platform/navigation')

const HUB = 'pages/renzheng/renzheng'

// The topmost match counts: with the hub at 0 and 2 of four pages, 4 - 1 - 2 = 1 step.
test.each([
  { open: [HUB, 'pages/renzheng/geren', 'pages/renzheng/geren2'], steps: 2 },
  { open: [HUB, 'pages/renzheng/geren', HUB, 'pages/renzheng/geren2'], steps: 1 },
  { open: ['pages/renzheng/geren2'], steps: 0 },
  { open: ['pages/mine/mine', HUB], steps: 0 },
])('with $open open, `returnTo` goes $steps pages back, or relaunches for 0', async ({ open, steps }) => {
  vi.mocked(navigation.pages).mockReturnValue(open.map((route) => ({ route }) as navigation.PageHandle))
  await returnTo(`/${HUB}`)
  expect(vi.mocked(navigation.back).mock.calls).toEqual(steps ? [[steps]] : [])
  expect(vi.mocked(navigation.relaunch).mock.calls).toEqual(steps ? [] : [[`/${HUB}`]])
})

/*
 * Follows the colours that reach the device. The module under test remembers the last colour and
 * the route that set it, so each test must start from a known state.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as device from '@/platform/device'
import { restoreSystemNavBarColor, setSystemNavBarColor } from './navBarColor'

const apply = vi.spyOn(device, 'setNavigationBarColor')

beforeEach(() => {
  // An empty route passes the owner check, so this resets the bar whichever page coloured it last,
  // and leaves it without an owner.
  restoreSystemNavBarColor({ route: '' })
  apply.mockClear()
})

test('the bar gets any hexadecimal colour, but an unchanged one only with `force`', () => {
  setSystemNavBarColor('#0d0d14')
  setSystemNavBarColor('#0D0D14FF')
  expect(apply.mock.calls).toEqual([['#0D0D14']])

  setSystemNavBarColor('#0D0D14', { force: true })
  setSystemNavBarColor('red')
  expect(apply.mock.calls.slice(1)).toEqual([['#0D0D14'], ['#FFFFFF']])
})

test('a closing page does not reset the colour that a later page has set', () => {
  setSystemNavBarColor('#170C7E', { route: 'pages/post/card_yu' })
  setSystemNavBarColor('#0D0D14', { route: 'pages/info/video_android' })
  restoreSystemNavBarColor({ route: 'pages/post/card_yu' })
  expect(apply).toHaveBeenLastCalledWith('#0D0D14')

  restoreSystemNavBarColor({ route: 'pages/info/video_android' })
  expect(apply).toHaveBeenLastCalledWith('#FFFFFF')
  restoreSystemNavBarColor({ route: 'pages/post/card_yu' }) // no page owns the bar now
  // Two colours and two resets; the restore by the covered owner added none.
  expect(apply).toHaveBeenCalledTimes(4)
})

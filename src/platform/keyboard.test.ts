import { expect, test, vi } from 'vitest'
import { followKeyboard } from './keyboard'

test('the window comes back down once the keyboard has gone, and not before', () => {
  const view = Object.assign(new EventTarget(), { height: window.innerHeight - 300 })
  vi.stubGlobal('visualViewport', view)
  vi.stubGlobal('scrollY', 260)
  const scrollTo = vi.spyOn(window, 'scrollTo').mockReturnValue()
  followKeyboard()

  view.dispatchEvent(new Event('resize'))
  expect(scrollTo).not.toHaveBeenCalled()
  view.height = window.innerHeight
  view.dispatchEvent(new Event('resize'))
  expect(scrollTo).toHaveBeenCalledWith(0, 0)
})

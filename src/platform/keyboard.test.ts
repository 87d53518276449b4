/*
 * Checks `undoKeyboardScroll` by sending `resize` events from a viewport whose height the test
 * sets.
 */
import { expect, test, vi } from 'vitest'
import { undoKeyboardScroll } from './keyboard'

test('scrolls the window back once the keyboard is closed, not before', () => {
  // 300 px are missing, more than `MIN_KEYBOARD_PX`, so the keyboard counts as open.
  const view = Object.assign(new EventTarget(), { height: window.innerHeight - 300 })
  vi.stubGlobal('visualViewport', view)
  vi.stubGlobal('scrollY', 260)
  const scrollTo = vi.spyOn(window, 'scrollTo').mockReturnValue()
  undoKeyboardScroll()

  view.dispatchEvent(new Event('resize'))
  expect(scrollTo).not.toHaveBeenCalled()
  view.height = window.innerHeight
  view.dispatchEvent(new Event('resize'))
  expect(scrollTo).toHaveBeenCalledWith(0, 0)
})

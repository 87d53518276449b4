/*
 * Plays the browser's part for a mounted `ScrollArea`, with sizes, resize notices and scroll
 * events all made by hand.
 */
import { mount } from '@vue/test-utils'
import { expect, onTestFinished, test, vi } from 'vitest'
import ScrollArea from './ScrollArea.vue'

test('an area with `keepsEnd` follows its end while rows get their heights, until the user scrolls up', () => {
  let notifyResize = () => {}
  class FakeResizeObserver {
    constructor(callback: () => void) {
      notifyResize = callback
    }
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal('ResizeObserver', FakeResizeObserver)
  onTestFinished(() => void vi.unstubAllGlobals())

  const area = mount(ScrollArea, { props: { keepsEnd: true } }).element as HTMLElement
  const shownPx = 400
  let contentPx = 1000
  Object.defineProperty(area, 'clientHeight', { value: shownPx })
  Object.defineProperty(area, 'scrollHeight', { get: () => contentPx })
  // Clamps as a browser does: 1000 px of content in a 400 px view can scroll to 600 at most.
  area.scrollTo = (to) => void (area.scrollTop = Math.min((to as ScrollToOptions).top!, contentPx - shownPx))
  const scroll = (top = area.scrollTop) => {
    area.scrollTop = top
    area.dispatchEvent(new Event('scroll'))
  }
  notifyResize()
  scroll()
  expect(area.scrollTop).toBe(600)

  // Rows above turn out shorter, which changes the scroll position, and the last ones taller.
  contentPx = 1500
  // The position falls from 600 to 500 together with a change of height, so it mustn't count as
  // the user scrolling up.
  scroll(500)
  notifyResize()
  scroll()
  expect(area.scrollTop).toBe(1100)

  // Now the height is unchanged and 900 lies above the end at 1100, so later growth must leave the
  // position alone.
  scroll(900)
  contentPx = 1700
  notifyResize()
  expect(area.scrollTop).toBe(900)
})

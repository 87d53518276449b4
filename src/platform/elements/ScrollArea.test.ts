import { mount } from '@vue/test-utils'
import { expect, onTestFinished, test, vi } from 'vitest'
import ScrollArea from './ScrollArea.vue'

test('an area that keeps its end follows it while rows find their heights, until the reader goes up', () => {
  let measure = () => {}
  class Sizes {
    constructor(tell: () => void) {
      measure = tell
    }
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal('ResizeObserver', Sizes)
  onTestFinished(() => void vi.unstubAllGlobals())

  const area = mount(ScrollArea, { props: { keepsEnd: true } }).element as HTMLElement
  const shownPx = 400
  let contentPx = 1000
  Object.defineProperty(area, 'clientHeight', { value: shownPx })
  Object.defineProperty(area, 'scrollHeight', { get: () => contentPx })
  area.scrollTo = (to) => void (area.scrollTop = Math.min((to as ScrollToOptions).top!, contentPx - shownPx))
  const scroll = (top = area.scrollTop) => {
    area.scrollTop = top
    area.dispatchEvent(new Event('scroll'))
  }
  measure()
  scroll()
  expect(area.scrollTop).toBe(600)

  // Rows further up turn out lower, which moves the area, and the last ones higher.
  contentPx = 1500
  scroll(500)
  measure()
  scroll()
  expect(area.scrollTop).toBe(1100)

  scroll(900)
  contentPx = 1700
  measure()
  expect(area.scrollTop).toBe(900)
})

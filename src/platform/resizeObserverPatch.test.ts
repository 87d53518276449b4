import { expect, test, vi } from 'vitest'
import { patchResizeObserver } from './resizeObserverPatch'

const entry = (height: number, offsetHeight: number) => ({
  contentRect: { width: height && 390, height },
  target: { offsetHeight },
})

test.each([
  { what: 'a row', report: entry(76, 76), told: 1 },
  { what: 'a hidden row', report: entry(0, 0), told: 1 },
  { what: 'a row that is called empty and is not', report: entry(0, 76), told: 0 },
])('the size of $what is told $told times', ({ report, told }) => {
  let tell = (_entries: unknown[]) => {}
  class Native {
    constructor(listener: typeof tell) {
      tell = listener
    }
  }
  vi.stubGlobal('ResizeObserver', Native)
  patchResizeObserver()
  const listener = vi.fn()
  new ResizeObserver(listener)
  tell([report])
  expect(listener).toHaveBeenCalledTimes(told)
})

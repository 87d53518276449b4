/*
 * Feeds made-up entries through the patched `ResizeObserver` and counts the calls that reach the
 * listener.
 */
import { expect, test, vi } from 'vitest'
import { patchResizeObserver } from './resizeObserverPatch'

const entry = (height: number, offsetHeight: number) => ({
  contentRect: { width: height && 390, height },
  target: { offsetHeight },
})

test.each([
  { element: 'a row', report: entry(76, 76), calls: 1 },
  { element: 'a hidden row', report: entry(0, 0), calls: 1 },
  { element: 'a row wrongly reported as empty', report: entry(0, 76), calls: 0 },
])('forwards the size of $element $calls times', ({ report, calls }) => {
  // Becomes the filtering callback that the patch hands to the native class.
  let notify = (_entries: unknown[]) => {}
  class Native {
    constructor(listener: typeof notify) {
      notify = listener
    }
  }
  // Must come before the patch, which extends whatever class is global at that moment.
  vi.stubGlobal('ResizeObserver', Native)
  patchResizeObserver()
  const listener = vi.fn()
  new ResizeObserver(listener)
  notify([report])
  expect(listener).toHaveBeenCalledTimes(calls)
})

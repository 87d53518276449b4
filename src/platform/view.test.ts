/*
 * Checks how `view` converts window coordinates to those of a page, before and after it is
 * rotated. The mocked boxes stay the same throughout, so only the conversion changes the results.
 */
import { expect, test, vi } from 'vitest'
import { rotatePage } from './rotatePage'
import * as view from './view'

/** A page that fills a window of 390 × 844, with an element at this position. */
function pageWith(element: { left: number; top: number; width: number; height: number }) {
  const el = document.createElement('div')
  const button = el.appendChild(document.createElement('button'))
  mockBox(el, { left: 0, top: 0, width: 390, height: 844 })
  mockBox(button, element)
  // `$page` has no `vm`, so the search starts at `$el`: the button itself, which matches the
  // selector.
  const page = { $el: button, $page: { el } } as unknown as Parameters<typeof view.touchPoint>[0]
  return { page, measure: async () => (await view.measure(page, ['button']))[0] }
}

function mockBox(element: HTMLElement, { left, top, width, height }: Record<string, number>): void {
  const box = { left, top, width, height, right: left + width, bottom: top + height }
  vi.spyOn(element, 'getBoundingClientRect').mockReturnValue(box as DOMRect)
  vi.spyOn(element, 'getClientRects').mockReturnValue([box] as unknown as DOMRectList)
}

const touchAt = (clientX: number, clientY: number) =>
  ({ touches: [{ clientX, clientY }], changedTouches: [] }) as unknown as TouchEvent

test('a rotated page measures touches and elements from its own corner', async () => {
  const { page, measure } = pageWith({ left: 300, top: 100, width: 40, height: 200 })
  expect(await measure()).toMatchObject({ left: 300, top: 100, width: 40, height: 200 })

  rotatePage(page, true)
  // The element's right edge is at 300 + 40 = 340, so x = 100 - 0 = 100 and y = 390 - 340 = 50;
  // width and height swap.
  expect(await measure()).toMatchObject({ left: 100, top: 50, width: 200, height: 40 })
  expect(view.touchPoint(page, touchAt(340, 100))).toEqual({ x: 100, y: 50 })
  // On the page the finger is at (120, 60); less the button's corner (100, 50), that leaves (20,
  // 10).
  expect(view.touchPointWithin(page, touchAt(330, 120))).toEqual({ x: 20, y: 10 })
})

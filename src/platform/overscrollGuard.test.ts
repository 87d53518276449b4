/*
 * Sends simulated touches to the guard's document listeners and checks whether the move is
 * cancelled and whether a later click gets through. `build` makes a page with fixed scroll sizes,
 * and `drag` sends one touchstart and one touchmove to an element of it. The listeners keep their
 * state between tests, so each drag begins with its own touchstart.
 */
import { expect, test, vi } from 'vitest'
import { installOverscrollGuard } from './overscrollGuard'

installOverscrollGuard()
// The second call returns early, as the guard registers its listeners only once.
installOverscrollGuard()

interface Sizes {
  scrollTop: number
  scrollHeight: number
}

/** A text field in a list in a page that doesn't scroll; each is 100 px high. */
function build(list: Sizes): HTMLElement {
  document.body.innerHTML = `<main><ul style="overflow-y: auto"><li><textarea style="overflow-y: auto"></textarea></li></ul></main>`
  const set = (selector: string, sizes: Sizes) => {
    // Own properties hide the prototype's getters, so the guard reads these numbers instead of a
    // real layout.
    for (const [name, value] of Object.entries({ ...sizes, clientHeight: 100 }))
      Object.defineProperty(document.querySelector(selector), name, { value })
  }
  set('ul', list)
  // Nothing is hidden in the field (100 - 100 = 0), so the guard goes on to the list around it.
  set('textarea', { scrollTop: 0, scrollHeight: 100 })
  return document.querySelector('textarea')!
}

function drag(element: Element, by: { x: number; y: number }, fingers = 1): boolean {
  const touch = (type: string, x: number, y: number) => {
    const touches = Array(fingers).fill({ clientX: x, clientY: y })
    const event = Object.assign(new Event(type, { bubbles: true, cancelable: true }), { touches })
    element.dispatchEvent(event)
    return event.defaultPrevented
  }
  touch('touchstart', 50, 50)
  return touch('touchmove', 50 + by.x, 50 + by.y)
}

// The list can scroll to 300 - 100 = 200. At 0, a drag by -9 has room; at 200 it has none and is
// blocked.
test.each([
  {
    rule: 'a list scrolls when dragged by the short field in it',
    by: { x: 0, y: -9 },
    top: 0,
    isBlocked: false,
  },
  { rule: 'a pull down at the top is blocked', by: { x: 0, y: 9 }, top: 0, isBlocked: true },
  { rule: 'a pull up at the end is blocked', by: { x: 0, y: -9 }, top: 200, isBlocked: true },
  { rule: 'a horizontal swipe is allowed', by: { x: 20, y: 9 }, top: 0, isBlocked: false },
  { rule: 'two fingers are allowed', by: { x: 0, y: 9 }, top: 0, fingers: 2, isBlocked: false },
])('$rule', ({ by, top, fingers, isBlocked }) => {
  expect(drag(build({ scrollTop: top, scrollHeight: 300 }), by, fingers)).toBe(isBlocked)
})

test('drops the click after a blocked drag, but not the next tap', () => {
  const page = build({ scrollTop: 0, scrollHeight: 100 }).closest('main')!
  const onClick = vi.fn()
  page.addEventListener('click', onClick)
  expect(drag(page, { x: 0, y: 9 })).toBe(true)
  page.click()
  expect(onClick).not.toHaveBeenCalled()

  // The dropped click has already ended the blocking, so a second drag is needed to show that a
  // touchstart ends it too.
  drag(page, { x: 0, y: 9 })
  page.dispatchEvent(Object.assign(new Event('touchstart', { bubbles: true }), { touches: [{}] }))
  page.click()
  expect(onClick).toHaveBeenCalledTimes(1)
})

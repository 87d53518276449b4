/*
 * Drags a simulated finger over a small list and checks when the mixin cancels the move. Each drag
 * mounts a new component, sends one start and one move, and reads whether the default action was
 * prevented.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent } from 'vue'
import { overscrollMixin } from './overscrollMixin'

const List = defineComponent({
  mixins: [overscrollMixin],
  template: `<section @touchstart="overscrollTouchStart" @touchmove="overscrollTouchMove">
    <h1>Title</h1>
    <ul style="overflow-y: auto"><li>Row</li></ul>
  </section>`,
})

/** Drags a finger over `selector`. Returns whether scrolling was prevented. */
function drag(
  selector: string,
  by: number,
  list: { scrollTop: number; scrollHeight: number },
  sideways = 0,
): boolean {
  const page = mount(List, { attachTo: document.body })
  const ul = page.find('ul').element
  // Defined on the element itself, these sizes hide the inherited ones, so the test decides how
  // far the list can scroll.
  for (const [name, value] of Object.entries({ ...list, clientHeight: 100 }))
    Object.defineProperty(ul, name, { value })

  const touch = (type: string, clientY: number, clientX = 0) => {
    // It must be cancelable: the handler skips other events, and `preventDefault` would have no
    // effect on them.
    const event = new Event(type, { bubbles: true, cancelable: true })
    page.find(selector).element.dispatchEvent(Object.assign(event, { touches: [{ clientX, clientY }] }))
    return event.defaultPrevented
  }
  touch('touchstart', 50)
  const isStopped = touch('touchmove', 50 + by, sideways)
  page.unmount()
  return isStopped
}

// With a height of 100, content of 300 ends at offset 200. The handler allows one pixel for
// fractions, so 199.5 already counts as the end.
test.each([
  { rule: 'a list that fits cannot be dragged', by: -5, scrollTop: 0, scrollHeight: 100, stopped: true },
  { rule: 'dragging down at the top is blocked', by: 5, scrollTop: 0, scrollHeight: 300, stopped: true },
  { rule: 'dragging up at the top scrolls', by: -5, scrollTop: 0, scrollHeight: 300, stopped: false },
  { rule: 'dragging up at the end is blocked', by: -5, scrollTop: 199.5, scrollHeight: 300, stopped: true },
  { rule: 'dragging down at the end scrolls', by: 5, scrollTop: 199.5, scrollHeight: 300, stopped: false },
  { rule: 'a finger at rest blocks nothing', by: 0, scrollTop: 0, scrollHeight: 100, stopped: false },
])('$rule', ({ by, stopped, ...list }) => {
  expect(drag('li', by, list)).toBe(stopped)
})

test('a touch outside a list is not blocked', () => {
  expect(drag('h1', 5, { scrollTop: 0, scrollHeight: 300 })).toBe(false)
})

test('a mostly horizontal swipe is not blocked', () => {
  // 20 pixels sideways outweigh 5 down, so even a list that fits leaves the swipe alone.
  expect(drag('li', 5, { scrollTop: 0, scrollHeight: 100 }, 20)).toBe(false)
})

/*
 * Checks how MasonryColumn measures its rows, places them and keeps its total height. Heights are
 * read from the cells' text through replaced layout getters, and fake timers step through the
 * frames in which further rows are measured. The tests read the result from the column's style and
 * the `top` of placed cells.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import MasonryColumn from './MasonryColumn.vue'

/** Text and key of a row, such as "300 a": its height in px, and a name. */
type Row = string

/**
 * Makes `offsetParent` null, as in a browser for elements inside a container that is not
 * displayed.
 */
let isHidden = false
/** The test environment has no layout, so a cell's height comes from its text. */
const layout: PropertyDescriptorMap = {
  offsetHeight: {
    configurable: true,
    get(this: HTMLElement) {
      return Number(this.textContent!.split(' ')[0])
    },
  },
  offsetParent: { configurable: true, get: () => (isHidden ? null : document.body) },
}

beforeEach(() => {
  vi.useFakeTimers()
  isHidden = false
  Object.defineProperties(HTMLElement.prototype, layout)
})

afterEach(() => {
  vi.useRealTimers()
  // Possible because the getters are declared `configurable`; they sit on the prototype that all
  // HTML elements share.
  for (const name of Object.keys(layout)) Reflect.deleteProperty(HTMLElement.prototype, name)
})

const columnProps = (data: Row[]) => ({ data, indexes: data.map((_, i) => i) })

const columnOf = (data: Row[], fromPx = 0, toPx = 500) =>
  mount(MasonryColumn, {
    props: {
      ...columnProps(data),
      // The text is the key, so a row keeps its measured height when an insertion shifts its
      // index.
      rowKey: (row: Row) => row,
      heights: reactive(new Map<PropertyKey, number>()),
      startMargin: 0,
      fromPx,
      toPx,
    },
    slots: { default: ({ item }: { item: Row }) => item },
  })

const heightOf = (column: ReturnType<typeof columnOf>): string => column.attributes('style')!
const positionsOf = (column: ReturnType<typeof columnOf>): string[] =>
  column
    .findAll<HTMLElement>('.cell:not(.unplaced)')
    .map((cell) => `${cell.text()}: ${cell.element.style.top}`)

test('rows are placed once they are measured: first those for the window, then a batch per frame', async () => {
  const column = columnOf(Array.from({ length: 20 }, (_, i) => `100 ${i}`))
  await nextTick()
  // Six rows of 100px cover the window of 500px. After that each frame adds three rows, and the
  // last one the remaining two.
  expect(heightOf(column)).toContain('height: 600px')
  for (const px of [900, 1200, 1500, 1800, 2000]) {
    vi.advanceTimersToNextFrame()
    expect(heightOf(column)).not.toContain(`height: ${px}px`) // only after the frame is painted
    await vi.advanceTimersByTimeAsync(1)
    expect(heightOf(column)).toContain(`height: ${px}px`)
  }
  // All 20 rows count for the height, but only those for the window keep a placed cell.
  expect(positionsOf(column)).toHaveLength(6)
})

test("an inserted row counts with its neighbour's height until it is measured", async () => {
  const column = columnOf(['300 a', '100 b', '200 c', '400 d'], 600, 900)
  await nextTick()
  // 300 + 100 + 200 puts the last row at 600.
  expect(positionsOf(column)).toEqual(['400 d: 600px'])
  isHidden = true
  await column.setProps(columnProps(['300 a', '100 b', '250 new', '200 c', '400 d']))
  // The new row borrows 100 from the row before it: 300 + 100 + 100 + 200 + 400.
  expect(heightOf(column)).toContain('height: 1100px') // a shorter column would change the scroll position
  isHidden = false
  await column.setProps({ toPx: 1000 })
  // Measured now, it counts with its own 250: 300 + 100 + 250 + 200.
  expect(positionsOf(column)).toContain('400 d: 850px')
})

test('rows on a hidden page are measured once it shows', async () => {
  isHidden = true
  const column = columnOf(['300 a', '100 b'])
  await nextTick()
  // The height getter would still answer 300 here, so it is the null `offsetParent` that must
  // prevent measuring.
  expect(heightOf(column)).toContain('height: 0px')
  isHidden = false
  await column.setProps({ toPx: 600 })
  expect(heightOf(column)).toContain('height: 400px')
})

/*
 * Checks how rows are spread over two columns, and that every row is drawn once for measuring
 * without drawing many in one frame. The second test replaces the virtualizer with a stub and
 * reads its `keepMounted` prop, frame by frame.
 */
import { flushPromises, shallowMount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import WindowedList from './WindowedList.vue'

const columnsOf = (heights: number[], rowHeight?: (row: { px: number }) => number): number[][] => {
  const rows = heights.map((px, id) => ({ id, px }))
  const { vm } = shallowMount(WindowedList as never, { props: { rows, columns: 2, rowHeight } as never })
  const { rowsOfColumns } = vm as unknown as { rowsOfColumns: (typeof rows)[] }
  return rowsOfColumns.map((column) => column.map(({ id }) => id))
}

test('rows take turns, or go where there is most room', () => {
  expect(columnsOf([900, 100, 100, 100])).toEqual([
    [0, 2],
    [1, 3],
  ])
  expect(columnsOf([900, 100, 100, 100, 800], ({ px }) => px)).toEqual([[0], [1, 2, 3, 4]])
})

test('rows that stand in columns are all drawn once to be measured, a few at a time', async () => {
  vi.useFakeTimers()
  // With this getter each element reports a parent, as if it were laid out. It must be
  // configurable, or the test could not delete it at the end.
  Object.defineProperty(HTMLElement.prototype, 'offsetParent', {
    get: () => document.body,
    configurable: true,
  })
  const Column = { props: ['keepMounted'], template: '<i />', methods: { getItemOffset: () => 0 } }
  const list = shallowMount(WindowedList as never, {
    props: { rows: [], columns: 2 } as never,
    global: { stubs: { Virtualizer: Column } },
  })
  // Sets count a place once, however many frames keep it mounted.
  const drawn = [new Set<number>(), new Set<number>()]
  const draw = (): void =>
    list.findAllComponents(Column).forEach((column, side) => {
      const places: number[] = column.props('keepMounted') ?? []
      expect(places.length).toBeLessThanOrEqual(5)
      places.forEach((place) => drawn[side].add(place))
    })
  const rows = Array.from({ length: 25 }, (_, id) => ({ id }))
  // 13 alternating rows make columns of 7 and 6, and 25 make 13 and 12. The sets are kept between
  // the rounds, so the second one also covers rows appended to a measured list.
  for (const [count, perColumn] of [
    [13, [7, 6]],
    [25, [13, 12]],
  ] as const) {
    await list.setProps({ rows: rows.slice(0, count) } as never)
    for (let frame = 0; frame < 20; frame++) {
      draw()
      await vi.advanceTimersToNextFrame()
      await flushPromises()
    }
    expect(drawn.map(({ size }) => size)).toEqual(perColumn)
  }
  Reflect.deleteProperty(HTMLElement.prototype, 'offsetParent')
  vi.useRealTimers()
})

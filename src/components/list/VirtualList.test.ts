/*
 * Mounts the list with two columns and reads back which row ids each one received.
 */
import { shallowMount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import VirtualList from './VirtualList.vue'

const columnsOf = (heights: number[], rowHeight?: (row: { px: number }) => number): number[][] => {
  const rows = heights.map((px, id) => ({ id, px }))
  const { vm } = shallowMount(VirtualList as never, { props: { rows, columns: 2, rowHeight } as never })
  const { rowsByColumn } = vm as unknown as { rowsByColumn: (typeof rows)[] }
  return rowsByColumn.map((column) => column.map(({ id }) => id))
}

test('rows alternate between the columns, or with a `rowHeight` go to the shortest one', () => {
  expect(columnsOf([900, 100, 100, 100])).toEqual([
    [0, 2],
    [1, 3],
  ])
  // Row 0 fills the first column to 900. The three rows of 100 make the second 300 high, so the
  // row of 800 still goes there.
  expect(columnsOf([900, 100, 100, 100, 800], ({ px }) => px)).toEqual([[0], [1, 2, 3, 4]])
})

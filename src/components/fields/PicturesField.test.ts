/*
 * Drags the first of three photos to various points and checks the order that the field emits. The
 * test environment has no layout, so a replacement for `getBoundingClientRect` places the tiles in
 * one row.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import PicturesField from './PicturesField.vue'

const [TILE_PX, GAP_PX] = [90, 10]
/**
 * The middles are at 45, 145 and 245. The tiles cover 0–90, 100–190 and 200–290, so x = 197 lies
 * in a gap, 7px from the second and 3px from the third.
 */
const middleOf = (index: number) => index * (TILE_PX + GAP_PX) + TILE_PX / 2

/** Layout of the tiles on a phone. The dragged one follows the finger. */
function boxOf(this: Element): DOMRect {
  const index = [...(this.parentElement?.children ?? [])].indexOf(this)
  const isTile = this.classList.contains('tile')
  // Reads the horizontal part of `translate`. An empty style gives NaN, which becomes 0.
  const by = parseFloat((this as HTMLElement).style.translate) || 0
  const left = isTile ? index * (TILE_PX + GAP_PX) + by : 0
  return { left, right: isTile ? left + TILE_PX : 390, top: 100, bottom: 200 } as DOMRect
}

test.each([
  { where: 'on the third', x: middleOf(2), y: 150, order: 'bca' },
  { where: 'below the third', x: middleOf(2), y: 230, order: 'bca' },
  { where: 'between the second and the third, nearer to the third', x: 197, y: 150, order: 'bca' },
  { where: 'behind the last', x: 380, y: 150, order: 'bca' },
  { where: 'still at its own place', x: middleOf(0) + 20, y: 150, order: undefined },
  { where: 'far below', x: middleOf(2), y: 300, order: undefined },
])('drag and drop: the first photo, dropped $where, gives the order $order', async ({ x, y, order }) => {
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(boxOf)
  const field = mount(PicturesField, { props: { modelValue: ['a', 'b', 'c'] }, shallow: true })
  const touches = (clientX: number, clientY: number) => ({ touches: [{ clientX, clientY }] })
  field.vm.lift(0, touches(middleOf(0), 150) as unknown as TouchEvent)
  // Moves in three steps, as a finger does, rather than in one jump.
  for (const step of [0.3, 0.6, 1])
    await field.trigger('touchmove', touches(middleOf(0) + (x - middleOf(0)) * step, y))
  await field.trigger('touchend')
  // Without an event the whole chain gives undefined, which is what the cases without a new order
  // expect.
  expect(field.emitted<[string[]]>('update:modelValue')?.[0][0].join('')).toBe(order)
})

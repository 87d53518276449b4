/*
 * Tests the tab logic of a scrolling page without a real layout. `tops`, `barHeight` and
 * `contentHeight` describe the page, the mocked `measure` turns them into positions, and `scroll`
 * reports a scroll and returns the active tab. Measuring is asynchronous, so a changed layout
 * takes effect only once the test advances the fake clock. `moves` collects the positions that the
 * mixin scrolls to.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as view from '@/platform/view'
import { stickyTabsMixin } from './stickyTabsMixin'

vi.mock('@/platform/view')

const AREA_PX = 600
const BAR_PX = 90
const THRESHOLD_PX = 200

/** Position of each section in the content, by id. */
let tops: Record<string, number>
let barHeight: number
let contentHeight: number

const Page = defineComponent({
  mixins: [stickyTabsMixin],
  data: () => ({ stickyAnchors: ['facts', 'reviews', 'text', 'more'], stickyThreshold: THRESHOLD_PX }),
  watch: {
    scrollTo: {
      flush: 'sync',
      // Needs the `sync` flush: a watcher that waits for the next flush would miss the first of
      // two positions set in a row, such as 709 and 710.
      handler(to: number): void {
        moves.push(to)
      },
    },
  },
  render: () => null,
})
let moves: number[]
/** The listener for a change of the content's size. */
let onGrown: () => void

beforeEach(() => {
  vi.mocked(view.watchSizeUntilTouched).mockImplementation((_owner, _area, changed) => {
    onGrown = changed
    return () => {}
  })
  vi.useFakeTimers()
  moves = []
  tops = { facts: 100, reviews: 800, text: 1500, more: 2900 }
  barHeight = BAR_PX
  contentHeight = 3200
})

function open() {
  const { vm } = mount(Page)
  vi.mocked(view.measure).mockImplementation(async (_owner, selectors) =>
    selectors.map((selector) => {
      if (selector === '.page-body') return { top: 0, height: AREA_PX } as view.Rect
      if (selector === '.sticky-nav') return barHeight ? ({ height: barHeight } as view.Rect) : null
      const top = tops[selector.slice(1)]
      // Positions are relative to the visible area: a section at 800 has a top of 500 after
      // scrolling by 300.
      return top === undefined ? null : ({ top: top - vm.scrollTop } as view.Rect)
    }),
  )
  const scroll = (scrollTop: number) => {
    vm.stickyHandleScroll({ detail: { scrollTop, scrollHeight: contentHeight } })
    return vm.activeTab
  }
  return { vm, scroll }
}

/** Opens the page and waits for the first measurement. */
async function openAndWait() {
  const page = open()
  page.scroll(0)
  await vi.advanceTimersByTimeAsync(1200)
  return page
}

test('scrolling activates the tab of the section below the bar, and at the end the last tab', async () => {
  const { scroll } = await openAndWait()
  // A tab changes 4 px early, at 800 - 90 - 4 = 706. The last section would need 2806, but
  // scrolling ends at 3200 - 600 = 2600, so its tab takes over 2 px before that.
  const line = 800 - BAR_PX - 4
  expect([line - 1, line, 1500, 2597, 2598].map(scroll)).toEqual([0, 1, 2, 2, 3])
})

test('sections are measured again after late images have moved them', async () => {
  const { vm, scroll } = await openAndWait()
  expect(scroll(1450)).toBe(2)
  // The third section now begins at 2400, so 1451 lies in the second.
  tops = { ...tops, text: 2400, more: 3800 }
  contentHeight = 4100
  scroll(1451)
  await vi.advanceTimersByTimeAsync(800)
  expect(vm.activeTab).toBe(1)
})

test('a bar that appears while scrolling is measured', async () => {
  barHeight = 0
  const { vm, scroll } = await openAndWait()
  barHeight = BAR_PX
  // Without the bar the second tab starts at 796, with it at 706, so the same position 750 changes
  // sides once the bar is measured.
  expect(scroll(750)).toBe(0)
  await vi.advanceTimersByTimeAsync(800)
  expect(vm.activeTab).toBe(1)
})

test('a tap scrolls to its section, below the bar if that covers the content, and locks the active tab', async () => {
  const { vm, scroll } = await openAndWait()
  await vm.stickyScrollToTab(1)
  expect(moves).toEqual([800 - BAR_PX])
  expect(scroll(300)).toBe(1)
  await vi.advanceTimersByTimeAsync(700)
  expect(scroll(300)).toBe(0)

  moves = []
  await vm.stickyScrollToTab(1)
  await vm.stickyScrollToTab(0)
  // `scrollTo` still holds 710 although the page has moved, and setting an equal value would
  // trigger nothing, so 709 comes first. The last target, 100, lies before the threshold of 200,
  // so the bar's height is not subtracted.
  expect(moves).toEqual([800 - BAR_PX - 1, 800 - BAR_PX, 100])
})

test('a first section at the very top can be reached again', async () => {
  tops.facts = 0
  const { vm, scroll } = await openAndWait()
  scroll(900)
  await vm.stickyScrollToTab(0)
  // Here the detour goes to 1, since one less than 0 would be negative.
  expect(moves).toEqual([1, 0])
})

test('the tab of a missing section becomes active without scrolling', async () => {
  delete tops.reviews
  const { vm, scroll } = await openAndWait()
  await vm.stickyScrollToTab(1)
  expect([vm.activeTab, moves]).toEqual([1, []])
  await vi.advanceTimersByTimeAsync(700)
  expect(scroll(0)).toBe(0)
})

test('a page with a single section is measured again while it scrolls', async () => {
  tops = { reviews: 0 }
  const { vm, scroll } = await openAndWait()
  expect(scroll(900)).toBe(0)
  tops = { facts: 0, reviews: 500 }
  await vi.advanceTimersByTimeAsync(800)
  // 900 lies past 500 - 90 - 4 = 406, and the tab changes without another scroll event.
  expect(vm.activeTab).toBe(1)
})

test('a section stays in view while images above it load', async () => {
  const { vm, scroll } = await openAndWait()
  await vm.stickyScrollToTab(2)
  scroll(1500 - BAR_PX)
  tops.text = 2400
  onGrown()
  await vi.advanceTimersByTimeAsync(0)
  // The section moved down by 900, so the position follows from 1410 to 2310.
  expect(moves).toEqual([1500 - BAR_PX, 2400 - BAR_PX])
})

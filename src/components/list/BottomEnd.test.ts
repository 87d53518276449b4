/*
 * Checks when BottomEnd shows its end text and when its sentinel is in the page. The position of
 * the end comes from a mocked `measure`, and fake timers skip the time until the component has
 * measured.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import * as view from '@/platform/view'
import BottomEnd from './BottomEnd.vue'

vi.mock('@/platform/view')

const WINDOW_PX = 768
const END = '到底了'
/**
 * Holds for later measurements until it is called again, so a test can move the end while the
 * component is mounted.
 */
const at = (top: number) => vi.mocked(view.measure).mockResolvedValue([{ top } as view.Rect])

beforeEach(() => {
  vi.useFakeTimers()
  Object.assign(window, { innerHeight: WINDOW_PX })
})

test.each([
  { rule: 'a list that fits the screen has no end text', top: 300, text: '' },
  { rule: 'a list that is longer than the screen has an end text', top: 900, text: END },
])('$rule', async ({ top, text }) => {
  at(top)
  const end = mount(BottomEnd)
  await vi.advanceTimersByTimeAsync(1600)
  expect(end.text()).toBe(text)
})

test('a list that ends behind the tab bar has an end text', async () => {
  // 740 is above the window's edge at 768, but the padding of 52 leaves only 716 visible.
  at(740)
  const area = document.createElement('div')
  area.style.cssText = 'overflow-y: auto; padding-bottom: 52px'
  document.body.append(area)
  const end = mount(BottomEnd, { attachTo: area })
  await vi.advanceTimersByTimeAsync(1600)
  expect(end.text()).toBe(END)
})

test('a list that outgrows the screen when its pictures load has an end text', async () => {
  at(300)
  const end = mount(BottomEnd)
  await vi.advanceTimersByTimeAsync(900)
  // The end moves between measurements; one taken only at the start would find 300 and show no
  // text.
  at(900)
  await vi.advanceTimersByTimeAsync(700)
  expect(end.text()).toBe(END)
})

test('a list with a second page always has an end text', async () => {
  at(300)
  // `loading` goes on and off twice, for two pages; the position 300 alone would give no end text.
  const end = mount(BottomEnd, { props: { showEnd: false, loading: true } })
  await end.setProps({ loading: false })
  await end.setProps({ loading: true })
  await end.setProps({ loading: false, showEnd: true })
  await vi.advanceTimersByTimeAsync(1600)
  expect(end.text()).toBe(END)
})

test('the sentinel comes back when a short list gets another page', async () => {
  at(300)
  const end = mount(BottomEnd)
  await vi.advanceTimersByTimeAsync(1600)
  expect(end.find('.sentinel').exists()).toBe(false)
  await end.setProps({ showEnd: false })
  expect(end.find('.sentinel').exists()).toBe(true)
})

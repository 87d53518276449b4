/*
 * Mounts the comment sheet around a stubbed list and checks its closing transition, its total and
 * the ways to close it. The tests run on fake timers, so the transition advances only when a test
 * moves the clock. Each starts with `mountPopup` and an advance of 0 ms, which lets pending
 * promises settle before the sheet is inspected.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { offerBackToLayers } from '@/platform/systemBack'
import * as view from '@/platform/view'
import CommentListPopup from './CommentListPopup.vue'

vi.spyOn(view, 'measure').mockResolvedValue([null])

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function mountPopup() {
  const popup = mount(CommentListPopup, {
    props: { visible: true, lordId: 5, commentTotal: '7' },
    global: { stubs: { DetailCommentList: true, ScrollArea: { template: '<div><slot /></div>' } } },
  })
  return popup
}

test('a sheet that is reopened during its closing transition keeps its comments', async () => {
  const popup = mountPopup()
  await vi.advanceTimersByTimeAsync(0)
  const list = popup.findComponent({ name: 'DetailCommentList' }).element
  expect(popup.classes()).toContain('up')

  await popup.setProps({ visible: false })
  expect(popup.classes()).not.toContain('up')
  // One millisecond short of the 380 ms after which the sheet is expected to be gone, so its
  // removal is still pending when it reopens. The 1000 ms that follow would reveal a removal that
  // wasn't cancelled.
  await vi.advanceTimersByTimeAsync(379)
  await popup.setProps({ visible: true })
  await vi.advanceTimersByTimeAsync(1000)
  expect(popup.findComponent({ name: 'DetailCommentList' }).element).toBe(list)
  expect(popup.classes()).toContain('up')

  await popup.setProps({ visible: false })
  await vi.advanceTimersByTimeAsync(380)
  expect(popup.find('.sheet').exists()).toBe(false)
})

test('the list corrects the total, and another post gets a new list', async () => {
  const popup = mountPopup()
  await vi.advanceTimersByTimeAsync(0)
  expect(popup.text()).toContain('共 7 条评论')
  const list = popup.findComponent({ name: 'DetailCommentList' })
  list.vm.$emit('totalChange', 9)
  await popup.vm.$nextTick()
  expect(popup.text()).toContain('共 9 条评论')
  expect(popup.emitted('totalChange')).toEqual([[9]])

  await popup.setProps({ lordId: 6 })
  expect(popup.findComponent({ name: 'DetailCommentList' }).element).not.toBe(list.element)
})

test('a touch on the backdrop and system back close the sheet', async () => {
  const popup = mountPopup()
  await vi.advanceTimersByTimeAsync(0)
  // Nothing sets `visible` to false after the first event, so the sheet stays open and system back
  // asks it to close a second time.
  await popup.find('.mask').trigger('touchstart')
  expect(offerBackToLayers()).toBe(true)
  expect(popup.emitted('update:visible')).toEqual([[false], [false]])
})

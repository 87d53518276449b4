/*
 * Calls the dialog functions and reads the rendered document, so that state, component and system
 * back are tested together. The state belongs to the module and outlives a test, so a box or
 * dialog left open would show up in the next one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { dialogButton } from '@/testing/shown'
import { offerBackToLayers } from '../systemBack'
import * as dialogs from '.'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/**
 * Vue renders asynchronously, on promises rather than timers, so this wait also ends while the
 * timers are fake.
 */
const shownText = async () => {
  await nextTick()
  return document.body.textContent
}

test('a toast stays for its full duration when the loading box closes', async () => {
  dialogs.showLoading('上传中')
  dialogs.toast('服务器错误')
  dialogs.hideLoading()
  vi.advanceTimersByTime(1400)
  expect(await shownText()).toContain('服务器错误')

  // The first toast's timer still has 100 ms to run. If the new toast didn't clear it, it would
  // vanish after 100 ms instead of 1500.
  dialogs.toast('已保存')
  vi.advanceTimersByTime(1400)
  expect(await shownText()).toContain('已保存')
  vi.advanceTimersByTime(200)
  expect(await shownText()).not.toContain('已保存')
})

test('changing the text of a loading box keeps its mask', async () => {
  dialogs.showLoading('视频上传 1%', { mask: true })
  dialogs.showLoading('视频上传 2%')
  expect(await shownText()).toContain('2%')
  expect(document.querySelector('.loading-mask')).not.toBeNull()

  dialogs.hideLoading()
  // Hiding dropped the old state, so an omitted `mask` now falls back to false instead of the
  // previous true.
  dialogs.showLoading('加载中')
  await shownText()
  expect(document.querySelector('.loading-mask')).toBeNull()
  dialogs.hideLoading()
})

test('system back cancels the newest dialog, but not one without a cancel button', async () => {
  const forced = dialogs.modal({ content: '必须升级', showCancel: false, confirmText: '升级' })
  const question = dialogs.modal({ content: '退出？' })

  expect(offerBackToLayers()).toBe(true)
  expect(await question).toEqual({ confirmed: false, text: '', isDismissed: true })

  // The forced dialog uses up the back action although it stays open; otherwise the page below
  // would receive it.
  expect(offerBackToLayers()).toBe(true)
  expect(await shownText()).toContain('必须升级')
  dialogButton('升级')!.click()
  expect(await forced).toEqual({ confirmed: true, text: '' })
  expect(offerBackToLayers()).toBe(false)
})

test('focus trap: Tab cycles within a dialog, and the focus returns when it closes', async () => {
  const before = document.body.appendChild(document.createElement('button'))
  before.focus()
  const answer = dialogs.modal({ content: '删除？' })
  await shownText()
  const [cancel, confirm] = document.querySelectorAll<HTMLElement>('[aria-label="删除？"] button')
  // A dispatched Tab event doesn't move the focus by itself, so a change of focus comes from the
  // dialog's own key handling.
  const pressTab = (shiftKey = false) =>
    document.activeElement!.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Tab', shiftKey, bubbles: true }),
    )

  confirm!.focus()
  pressTab()
  expect(document.activeElement).toBe(cancel)
  pressTab(true)
  expect(document.activeElement).toBe(confirm)

  confirm!.click()
  await answer
  await shownText()
  expect(document.activeElement).toBe(before)
})

/*
 * Checks the action menu of a comment, which is opened by an event and reports a deletion by
 * another. `openMenu` must mount the component before it emits, as nobody would hear the event
 * otherwise. The tests cover closing, copying and deleting, with a fake server that records the
 * requests it gets.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as device from '@/platform/device'
import * as events from '@/platform/events'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { COMMENT_DELETED, COMMENT_MENU_OPEN, type CommentMenuPayload } from './events'
import { privacy } from '@/utils/privacy'
import CommentActionMenu from './CommentActionMenu.vue'

/**
 * The user's own comment, which can be deleted. Tests override single fields.
 */
const OWN: CommentMenuPayload = {
  lordId: '5',
  reviewId: 2,
  parentId: 1,
  content: '你好',
  nickname: '林',
  canDelete: true,
}
/**
 * Replaces the clipboard and records the copied texts.
 */
const copy = vi.spyOn(device, 'copyText').mockResolvedValue()
const onDeleted = vi.fn()

async function openMenu(payload: Partial<CommentMenuPayload> = {}) {
  const menu = mount(CommentActionMenu, { global: { stubs: { transition: true } } })
  events.emit(COMMENT_MENU_OPEN, { ...OWN, ...payload })
  // The buttons exist only after Vue has rendered the opened menu.
  await menu.vm.$nextTick()
  const buttons = () => menu.findAll('button').map((button) => button.text())
  const tap = (name: string) =>
    menu
      .findAll('button')
      .find((button) => button.text() === name)!
      .trigger('click')
  return { menu, buttons, tap }
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  privacy.markAgreed()
  events.on(COMMENT_DELETED, onDeleted)
})

// Removes the same function that was registered, so listeners don't pile up and count a deletion
// twice.
afterEach(() => {
  events.off(COMMENT_DELETED, onDeleted)
})

test('lifting the finger after the long press does not close the menu', async () => {
  const { menu, buttons } = await openMenu({ canDelete: false })
  const backdrop = menu.find('.bottom-sheet')
  expect(buttons()).toEqual(['复制', '取消'])

  await backdrop.trigger('click') // the press began before the menu opened
  expect(buttons()).toHaveLength(2)
  // A click closes the menu only if its press also began on the backdrop, hence the pair of
  // events.
  await backdrop.trigger('pointerdown')
  await backdrop.trigger('click')
  expect(buttons()).toHaveLength(0)
})

test('copying shows a toast; a comment without text copies nothing', async () => {
  const { buttons, tap } = await openMenu()
  await tap('复制')
  expect(await shownToast()).toBe('已复制')
  expect(buttons()).toEqual([])

  // Opens the same menu a second time, now for a comment without text.
  events.emit(COMMENT_MENU_OPEN, { ...OWN, content: '' })
  await shownToast()
  await tap('复制')
  // Two taps but one recorded call: the empty text never reached the clipboard, although the menu
  // closed both times.
  expect(copy.mock.calls).toEqual([['你好']])
  expect(buttons()).toEqual([])
})

test('an open menu is closed when its page comes back to the front', async () => {
  const { menu, buttons } = await openMenu()
  // Emitted by hand in place of a real return to the page.
  events.emit('bz:page-show')
  await menu.vm.$nextTick()
  expect(buttons()).toEqual([])
})

test.each([
  {
    rule: 'all lists are notified',
    reply: ok(),
    payloads: [[{ lordId: '5', reviewId: 2, parentId: 1 }]],
    toast: '已删除',
  },
  { rule: 'a refusal changes nothing', reply: refused(460, '无权删除'), payloads: [], toast: '无权删除' },
])('deleting a comment needs a confirmation: $rule', async ({ reply, payloads, toast }) => {
  // `seen` fills up as requests arrive, so it can be checked before and after the confirmation.
  const seen = fakeServer(() => reply)
  const { menu, tap } = await openMenu()
  await tap('删除')
  expect(menu.text()).toContain('删除后不可恢复，确定删除这条评论吗？')
  // The tap on delete only asks; nothing is sent before the form is submitted.
  expect(seen).toEqual([])

  await menu.find('form').trigger('submit')
  await vi.waitFor(async () => expect(await shownToast()).toBe(toast))
  // Compared after the toast, when the reply has been handled. After a refusal no event may be
  // sent, or lists would remove a comment that still exists.
  expect(onDeleted.mock.calls).toEqual(payloads)
})

/*
 * Mounts a bare page and calls the mixin's methods on its instance, checking which actions run,
 * what they resolve with, and which locks, toasts and overlays remain. `slowAction` keeps an
 * action open, so that a test can look at the locks before and after it ends. The clock is faked
 * and moves only when a test advances it. Call counts on the mocked dialogs are meant per test, so
 * they rely on mocks being cleared in between.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { PlatformError } from '@/platform/errors'
import { firstError } from '#shared/fieldErrors'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import { ApiError } from '@/utils/request'
import { submitGuardMixin } from './submitGuardMixin'

// Vitest hoists this above the imports, so the mixin gets the same mocked dialogs as the tests.
vi.mock('@/platform/dialogs')
vi.spyOn(console, 'error').mockImplementation(() => {})
vi.spyOn(console, 'warn').mockImplementation(() => {})

const Page = defineComponent({
  mixins: [submitGuardMixin],
  template: '<main><fieldset name="kind"><legend>种类</legend><button>选择</button></fieldset></main>',
})

/** An action that runs until `end` is called. */
function slowAction() {
  // The Promise constructor runs its callback at once, so `end` is set before it is returned.
  let end!: (result?: string) => void
  const result = new Promise<string | undefined>((resolve) => (end = resolve))
  return { run: vi.fn(() => result), end }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('a second tap is dropped while the first action runs', async () => {
  const { vm } = mount(Page)
  const { run, end } = slowAction()
  const first = vm.guardedSubmit(run)
  // The first call has set its lock before its first await, so this one returns without calling
  // `run`.
  expect(await vm.guardedSubmit(run)).toBeUndefined()
  expect(run).toHaveBeenCalledOnce()

  end('saved')
  expect(await first).toBe('saved')
  expect(vm.isSubmitLocked()).toBe(false)
})

test('actions under different keys run side by side, under one loading overlay', async () => {
  const { vm } = mount(Page)
  const [one, two] = [slowAction(), slowAction()]
  const first = vm.guardedSubmit(one.run, { key: 'card-1', loading: '处理中...' })
  const second = vm.guardedSubmit(two.run, { key: 'card-2', loading: '处理中...' })

  one.end()
  await first
  // The overlay depth went from 2 to 1, and `card-2` still holds its lock.
  expect(vm.submitBusy).toBe(true)
  expect(dialogs.hideLoading).not.toHaveBeenCalled()

  two.end()
  await second
  expect(vm.submitBusy).toBe(false)
  expect(dialogs.hideLoading).toHaveBeenCalledOnce()
})

test("after `maxWait` the key is free, and a late end of the first action doesn't release the next lock", async () => {
  const { vm } = mount(Page)
  const [late, next] = [slowAction(), slowAction()]
  const first = vm.guardedSubmit(late.run, { maxWait: 60000 })
  vi.advanceTimersByTime(60000)
  void vm.guardedSubmit(next.run)
  expect(next.run).toHaveBeenCalled()

  // The timer has already used up the first release function. Without that, this end would unlock
  // the key that `next` holds now.
  late.end()
  await first
  expect(vm.isSubmitLocked()).toBe(true)
})

// Rows with 0 toasts are failures for which `failToast` must not add a second message.
test.each([
  { failure: new ApiError('库存不足', { code: 409, msg: '库存不足', data: null }), toasts: 0 },
  { failure: new Error('您还没有登录'), toasts: 0 },
  { failure: new Error('服务器错误'), toasts: 1 },
  { failure: new PlatformError('request', 'timeout'), toasts: 1 },
])('after "$failure.message" the page adds $toasts toasts', async ({ failure, toasts }) => {
  const { vm } = mount(Page)
  const action = () => Promise.reject(failure)
  expect(await vm.guardedSubmit(action, { failToast: '提交失败' })).toBeUndefined()
  expect(dialogs.toast).toHaveBeenCalledTimes(toasts)

  await expect(vm.guardedSubmit(action, { rethrow: true })).rejects.toBe(failure)
  expect(vm.hasPendingSubmit()).toBe(false)
})

test('a closing page hides its own loading overlay, once', async () => {
  const page = mount(Page)
  const { run, end } = slowAction()
  const running = page.vm.guardedSubmit(run, { loading: '提交中...' })
  page.unmount()
  expect(dialogs.hideLoading).toHaveBeenCalledOnce()

  // Unmounting has set the overlay depth to 0, so the late release finds nothing to hide.
  end()
  await running
  expect(dialogs.hideLoading).toHaveBeenCalledOnce()
})

describe('sendForm', () => {
  // Without a login, `sendForm` returns before it looks at errors or sends.
  beforeEach(() => {
    privacy.markAgreed()
    setToken('t')
    setUserInfo({ id: 1 })
  })

  test('a form with errors is not sent, and marks the first invalid field until it is touched', async () => {
    // Only an element within the document can take the focus that is checked below.
    const form = mount(Page, { attachTo: document.body })
    const send = vi.fn()
    // The first rule has not failed, so the second wins, and the failed third one is not reported.
    const rules = firstError([
      ['name', false, '请填写姓名'],
      ['kind', true, '请选择种类'],
      ['name', true, '姓名太长'],
    ])
    await form.vm.sendForm('save', rules, send)
    expect(send).not.toHaveBeenCalled()
    expect(dialogs.toast).toHaveBeenCalledExactlyOnceWith('请选择种类', expect.anything())
    expect(form.get('fieldset').attributes('aria-invalid')).toBe('true')
    expect(document.activeElement).toBe(form.get('button').element)

    await form.get('button').trigger('click')
    expect(form.get('fieldset').attributes('aria-invalid')).toBeUndefined()
    form.unmount()
  })

  test('a form that the server rejects marks the field that the reply names', async () => {
    const form = mount(Page)
    const refusal = { code: 409, msg: '种类已停用', data: null, field: 'kind' }
    await form.vm.sendForm('save', undefined, () => Promise.reject(new ApiError(refusal.msg, refusal)))
    expect(form.get('fieldset').attributes('aria-invalid')).toBe('true')
  })

  test('a form repeats its clientId until it has arrived, and ignores a tap right after that', async () => {
    const { vm } = mount(Page)
    const send = vi.fn<(id: string) => Promise<boolean>>()
    const tap = () => vm.sendForm('order', undefined, send)

    send.mockRejectedValueOnce(new Error('no reply')).mockResolvedValue(true)
    // The first tap fails and keeps its id, the second arrives with that id, and the third comes 0
    // ms later, within the 500 ms of a double tap.
    expect([await tap(), await tap(), await tap()]).toEqual([undefined, true, undefined])
    vi.advanceTimersByTime(1000)
    expect(await tap()).toBe(true)

    // The dropped tap never reached `send`, so four taps leave three ids.
    const [lost, again, next] = send.mock.calls.flat()
    expect(again).toBe(lost)
    expect(next).not.toBe(lost)
  })

  test('a form that is about to leave its page sends nothing more', async () => {
    const { vm } = mount(Page)
    vm.closeFormIn(1500)
    // At 1000 of 1500 ms the closing lock still holds, and it stops every key, not just its own.
    vi.advanceTimersByTime(1000)
    const send = vi.fn()
    await vm.sendForm('save', undefined, send)
    expect(send).not.toHaveBeenCalled()
    expect(vm.submitBusy).toBe(true)
  })
})

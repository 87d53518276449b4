/*
 * Checks the dialog together with `confirmDialogMixin`, which holds its state. `openConfirm` takes
 * a text or an object with options, plus a callback; the props carry this to the dialog, and its
 * `confirm` and `cancel` events lead back to the mixin. A minimal page wires up both, so the tests
 * can open the dialog by code and answer it by taps.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { offerBackToLayers } from '@/platform/systemBack'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import ConfirmDialog from './ConfirmDialog.vue'

const Page = defineComponent({
  components: { ConfirmDialog },
  mixins: [confirmDialogMixin],
  template: `<ConfirmDialog
    :visible="confirmVisible"
    :title="confirmTitle"
    :content="confirmContent"
    :confirm-text="confirmText"
    :confirm-color="confirmColor"
    :show-cancel="confirmShowCancel"
    @confirm="onConfirmClick"
    @cancel="closeConfirm"
  />`,
})

function openPage() {
  // Vue Test Utils replaces `Transition` with a stub by default; `false` keeps the real one.
  const page = mount(Page, { global: { stubs: { Transition: false } } })
  const buttons = () => page.findAll('button').map((button) => button.text())
  return { page, buttons }
}

test('asks, and calls back once when the user agrees', async () => {
  const { page, buttons } = openPage()
  expect(buttons()).toEqual([])

  // The dialog must be closed before the callback runs. Closing it afterwards would also close a
  // dialog that the callback opens.
  const callback = vi.fn(() => expect(page.vm.confirmVisible).toBe(false))
  page.vm.openConfirm('确定删除该订单吗？', callback)
  await page.vm.$nextTick()
  expect(page.text()).toContain('提示确定删除该订单吗？')
  expect(buttons()).toEqual(['取消', '确定'])

  await page.find('form').trigger('submit')
  // Stands for the second half of a double tap: the dialog is closed by now, so the callback must
  // not run again.
  page.vm.onConfirmClick()
  expect(callback).toHaveBeenCalledOnce()
})

test.each([
  {
    way: 'the cancel button',
    // `find` takes the first button, which is the cancel button, as the order in the test above
    // shows.
    leave: (page: ReturnType<typeof openPage>['page']) => page.find('button').trigger('click'),
  },
  { way: 'a tap beside the box', leave: (page) => page.find('.modal').trigger('click') },
  { way: 'system back', leave: () => void offerBackToLayers() },
])('$way closes without calling back', async ({ leave }) => {
  const { page } = openPage()
  const callback = vi.fn()
  page.vm.openConfirm({ title: '退出', content: '内容尚未保存' }, callback)
  await page.vm.$nextTick()
  // A tap inside the box must leave the dialog open, unlike the one beside it.
  await page.find('h2').trigger('click')
  expect(page.vm.confirmVisible).toBe(true)

  await leave(page)
  expect(page.vm.confirmVisible).toBe(false)
  expect(callback).not.toHaveBeenCalled()
})

test('a notice has one button', async () => {
  const { page, buttons } = openPage()
  page.vm.openConfirm({ content: '请开启网络', confirmText: '知道了', showCancel: false })
  await page.vm.$nextTick()
  expect(buttons()).toEqual(['知道了'])
})

test('a page can set the colour of the confirm button', async () => {
  const { page } = openPage()
  page.vm.openConfirm({ content: '确定删除吗？', confirmColor: '#ff108f' })
  await page.vm.$nextTick()
  expect(page.get('[type=submit]').attributes('style')).toContain('#ff108f')
})

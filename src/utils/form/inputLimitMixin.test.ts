/*
 * Mounts a small form whose fields are cut on `input`, and checks that the element, the model and
 * the follow-up method agree on the text. Toasts are mocked to count them. The time of the last
 * toast is shared by all forms, so the clock has to move on between tests.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { inputLimitMixin } from './inputLimitMixin'

vi.mock('@/platform/dialogs')

const Form = defineComponent({
  mixins: [inputLimitMixin],
  data: () => ({ name: '', visitor: { phone: '' }, seen: [] as string[] }),
  methods: {
    // Records the model at the moment of the call, which shows whether the cut text was written
    // before the handler ran.
    noteName(): void {
      this.seen.push(this.name)
    },
  },
  template: `<form>
    <input id="name" v-model="name" @input="limitTextInput($event, 'name', 5, '', 'noteName')" />
    <input id="phone" v-model="visitor.phone" @input="limitChildTextInput($event, visitor, 'phone', 3)" />
  </form>`,
})

let now = Date.now()
beforeEach(() => {
  vi.mocked(dialogs.toast).mockClear()
  // Ten seconds exceed the two-second pause between toasts, so a toast in one test can't suppress
  // the first one in the next.
  vi.setSystemTime((now += 10000))
})

test.each([
  { rule: 'a text of the maximum length stays', typed: '一二三四五', kept: '一二三四五', tips: 0 },
  { rule: 'one character more is cut, with a toast', typed: '一二三四五六', kept: '一二三四五', tips: 1 },
  { rule: 'an emoji counts as one character', typed: '一二三四😀六', kept: '一二三四😀', tips: 1 },
])('$rule', async ({ typed, kept, tips }) => {
  const form = mount(Form)
  await form.find('#name').setValue(typed)
  expect(form.vm.name).toBe(kept)
  expect(form.find<HTMLInputElement>('#name').element.value).toBe(kept)
  expect(form.vm.seen).toEqual([kept])
  expect(dialogs.toast).toHaveBeenCalledTimes(tips)
})

test('fields of a record are limited too, with one toast in two seconds', async () => {
  const form = mount(Form)
  await form.find('#phone').setValue('1380')
  // This text is cut as well, but its toast is dropped because the pause has not passed.
  await form.find('#phone').setValue('1381')
  expect(form.vm.visitor.phone).toBe('138')
  expect(dialogs.toast).toHaveBeenCalledExactlyOnceWith('最多输入3个字')
})

test('letters of an unfinished IME composition are not counted', async () => {
  const form = mount(Form)
  const field = form.find<HTMLInputElement>('#name')
  await field.trigger('compositionstart')
  field.element.value = '一二三zhong'
  // The text has 8 characters, above the limit of 5, but cutting it now would disturb the
  // composition.
  await field.trigger('input', { isComposing: true })
  expect(field.element.value).toBe('一二三zhong')

  field.element.value = '一二三中'
  // Vue's `v-model` answers this with an `input` event of its own, which updates the model and
  // runs the limit on the final text.
  await field.trigger('compositionend')
  expect(form.vm.name).toBe('一二三中')
})

// The family and the flag consist of several code points each, yet go in one step. Empty text and
// null both give "".
test.each([
  ['你好', '你'],
  ['好👨‍👩‍👧‍👦', '好'],
  ['🇨🇳', ''],
  ['', ''],
  [null, ''],
])('backspace on "%s" leaves "%s"', (text, rest) => {
  expect(mount(Form).vm.backspaceText(text)).toBe(rest)
})

/*
 * Tests the form fields through what a user does: typing, tapping options and confirming. Events
 * are dispatched by hand where their order matters, and the emitted model values are compared with
 * what the input shows. Options and buttons are looked up in the whole document, so these fields
 * are mounted into its body.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import * as dialogs from '@/platform/dialogs'
import { cleanCount } from '@/utils/form/numbers'
import ChoiceField from './ChoiceField.vue'
import DateField from './DateField.vue'
import TextField from './TextField.vue'
import CascaderField from './CascaderField.vue'

vi.mock('@/platform/dialogs')

const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map((found) => found.textContent!.trim())

/** Taps the last button or option with this text. */
async function tap(text: string): Promise<void> {
  // Takes the last match, because a text can occur more than once, such as on the field's own
  // button and on an option.
  const controls = [...document.querySelectorAll<HTMLElement>('button, [role="option"]')]
  controls.findLast((control) => control.textContent!.trim() === text)!.click()
  await flushPromises()
}

test('the length limit applies to composed text, not to the letters typed into an input method', async () => {
  const field = mount(TextField, { props: { modelValue: '一二三', hint: '姓名', max: 5 } })
  const input = field.get('input')
  await input.trigger('compositionstart')
  input.element.value = '一二三zhong'
  // `isComposing` marks the letters as unfinished input. The text has 8 characters, above the
  // limit of 5, and must stay as it is or the input method would be disturbed.
  input.element.dispatchEvent(Object.assign(new Event('input'), { isComposing: true }))
  expect(input.element.value).toBe('一二三zhong')

  // The finished text has six characters, so the sixth is cut off and the user is told once.
  input.element.value = '一二三中国人'
  await input.trigger('compositionend')
  expect(input.element.value).toBe('一二三中国')
  expect(field.emitted('update:modelValue')!.at(-1)).toEqual(['一二三中国'])
  expect(dialogs.toast).toHaveBeenCalledExactlyOnceWith('最多输入5个字')
})

test('the caret keeps its position when a field removes characters', async () => {
  const clean = (text: string) => text.replace(/\D/g, '')
  const field = mount(TextField, { props: { modelValue: '', hint: '人数', clean }, attachTo: document.body })
  const { element } = field.get('input')
  element.dispatchEvent(new Event('beforeinput', { bubbles: true }))
  element.value = '1x23'
  // The caret stands behind "1x". As the x is removed, it has to move from 2 to 1 and not jump to
  // the end.
  element.setSelectionRange(2, 2)
  element.dispatchEvent(new Event('input'))
  expect([element.value, element.selectionStart]).toEqual(['123', 1])
  expect(field.emitted('update:modelValue')!.at(-1)).toEqual(['123'])
})

// A "<" stands for the backspace key. A comma before three digits groups thousands, so "12,800"
// becomes 12800, but before two digits it is a decimal comma. A point stays decimal: "12.800" is
// cut to 12.80. While typing, the input may show an unfinished form such as "12." whose value is
// already 12.
test.each([
  { keys: '12,800', shown: '12800', value: '12800' },
  { keys: '1，000，000', shown: '1000000', value: '1000000' },
  { keys: '12,80', shown: '12,80', value: '12.80' },
  { keys: '12,8<<.800', shown: '12.80', value: '12.80' },
  { keys: '12,800<<', shown: '128', value: '128' },
  { keys: '12.', shown: '12.', value: '12' },
  { keys: ',', shown: '0,', value: '0' },
])('a number typed as $keys has the value $value', async ({ keys, shown, value }) => {
  // Passes each emitted value back as a prop, as `v-model` does. The value 12 coming back must not
  // erase the point of a "12." that is still being typed.
  const write = (modelValue: string) => field.setProps({ modelValue })
  const props = { modelValue: '', hint: '价格', clean: cleanCount, 'onUpdate:modelValue': write }
  const field = mount(TextField, { props, attachTo: document.body })
  const { element } = field.get('input')
  for (const key of keys) {
    element.dispatchEvent(new Event('beforeinput', { bubbles: true }))
    element.value = key === '<' ? element.value.slice(0, -1) : element.value + key
    element.dispatchEvent(new Event('input'))
    await flushPromises()
  }
  expect([element.value, field.props('modelValue')]).toEqual([shown, value])

  // Once typing is finished, the input shows the value itself: "12,80" turns into "12.80".
  element.dispatchEvent(new Event('change'))
  await flushPromises()
  expect(element.value).toBe(value)
})

// Text of spaces alone counts as empty: nothing is emitted and the hint appears as a toast.
test.each([
  { typed: '五年两届', chosen: [['五年两届']] },
  { typed: ' ', chosen: undefined },
])('a custom choice "$typed" is saved as $chosen', async ({ typed, chosen }) => {
  const props = {
    modelValue: '每年',
    label: '周期',
    options: ['每年'],
    customLabel: '自定义',
    customHint: '请输入周期',
  }
  const field = mount(ChoiceField, { props, attachTo: document.body })
  await field.get('button').trigger('click')
  await flushPromises()
  await tap('自定义')
  const input = document.querySelector('input')!
  input.value = typed
  input.dispatchEvent(new Event('input'))
  await tap('确定')
  expect(field.emitted('update:modelValue')).toEqual(chosen)
  expect(vi.mocked(dialogs.toast).mock.calls).toEqual(chosen ? [] : [['请输入周期']])
})

test('a cascader opens at the last choice, and asks for all required levels', async () => {
  const tree = [
    { id: 1, name: '亚洲', children: [{ id: 11, name: '中国' }] },
    { id: 2, name: '欧洲', children: [{ id: 21, name: '德国' }] },
  ]
  const load = vi.fn(async () => ({ code: 0, msg: '', data: tree }))
  // The saved ids are strings while the tree has numbers. The entry must still be found, so that
  // the sheet opens at the second level.
  const modelValue = [
    { id: '1', name: '亚洲' },
    { id: '11', name: '中国' },
  ]
  const props = { modelValue, titles: ['选择区域', '选择国家'], minLevels: 2, load }
  const field = mount(CascaderField, { props, attachTo: document.body })
  await field.get('button').trigger('click')
  await flushPromises()
  expect(texts('[aria-selected="true"]')).toEqual(['中国'])

  await tap('返回')
  await tap('欧洲')
  // Only the first of two required levels is chosen here, so the toast asks for the second by its
  // title.
  await tap('确定')
  expect(dialogs.toast).toHaveBeenCalledExactlyOnceWith('请选择国家')
  await tap('德国')
  await tap('确定')
  expect(field.emitted('update:modelValue')).toEqual([
    [
      [
        { id: 2, name: '欧洲' },
        { id: 21, name: '德国' },
      ],
    ],
  ])
  // Going back and choosing another branch uses the tree that is already loaded.
  expect(load).toHaveBeenCalledOnce()
})

test('an entry can be confirmed while its children still load', async () => {
  const reply = (data: object[]) => ({ code: 0, msg: '', data: data as [] })
  const props = {
    modelValue: [],
    titles: ['选择国家', '选择城市'],
    load: async () => reply([{ id: 1, name: '中国', children: [] }]),
    // Never settles, so the children are still loading when the user confirms. No `minLevels` is
    // given, and the country alone is a valid choice.
    fetchChildren: () => new Promise<never>(() => {}),
  }
  const field = mount(CascaderField, { props, attachTo: document.body })
  await field.get('button').trigger('click')
  await flushPromises()
  await tap('中国')
  await tap('确定')
  expect(field.emitted('update:modelValue')).toEqual([[[{ id: 1, name: '中国' }]]])
})

// Without times, the period runs from today to tomorrow. With times, it starts tomorrow at the
// next full hour and lasts one hour: 10:00 gives 11:00, and 23:20 wraps to 00:00 of the next day.
// In the last case the old end equals the new start, so the end moves on to 12:00.
test.each([
  { now: '2026-12-31T10:00', timed: false, start: '2026-12-31', end: '2027-01-01' },
  { now: '2027-01-31T23:20', timed: true, start: '2027-02-01 00:00', end: '2027-02-01 01:00' },
  { now: '2026-03-28T01:20', timed: true, start: '2026-03-29 02:00', end: '2026-03-29 03:00' }, // summer time skips 02:00
  {
    now: '2026-12-31T10:00',
    timed: true,
    oldEnd: '2027-01-01 11:00',
    start: '2027-01-01 11:00',
    end: '2027-01-01 12:00',
  },
])('by default a period lasts from $start to $end', async ({ now, timed, oldEnd = '', start, end }) => {
  // Must come before `new Date(now)`, which reads a time without an offset in the local zone. The
  // summer time case also depends on this zone.
  vi.stubEnv('TZ', 'Europe/Berlin')
  // Only `Date` is faked; real timers keep running, so `flushPromises` can finish.
  vi.useFakeTimers({ now: new Date(now), toFake: ['Date'] })
  const field = mount(DateField, {
    props: { modelValue: '', end: oldEnd, label: '日期', timed },
    attachTo: document.body,
  })
  await field.get('button').trigger('click')
  await flushPromises()
  await tap('下一步')
  await tap('确定')
  expect(field.emitted()).toMatchObject({
    'update:modelValue': [[start]],
    'update:end': [[end]],
  })
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/*
 * Checks which option the sheet marks and what it reports with `confirm`. The marked option is a
 * draft: taps change it, the confirm button emits it, and each opening starts again from the
 * `value` prop.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import PickerSheet from './PickerSheet.vue'

/**
 * Without a label, an option shows its value, here "1". Without a value, it reports `undefined`.
 */
const objects = [{ value: 1 }, { label: '两天', value: 2 }, { label: '不限' }]

function open(props: object) {
  const sheet = mount(PickerSheet, { props: { visible: true, title: '时间', ...props } })
  const option = (label: string) => sheet.findAll('[role="option"]').find((found) => found.text() === label)!
  const button = (text: string) => sheet.findAll('button').find((found) => found.text() === text)!
  const marked = () => sheet.findAll('[aria-selected="true"]').map((found) => found.text())
  return { sheet, option, button, marked, confirmed: () => sheet.emitted('confirm') }
}

// Values are compared with their type: the number 2 doesn't mark the text '2'.
test.each([
  { options: ['1', '2'], value: 2, marked: [] },
  { options: objects, value: 2, marked: ['两天'] },
  { options: [1, 2], value: 1, marked: ['1'] },
])('the value $value among $options selects $marked', ({ marked, ...props }) => {
  expect(open(props).marked()).toEqual(marked)
})

test('a choice is reported on confirm, and the next opening starts from the saved value', async () => {
  // 7 is none of the options. Confirming without a choice must still give it back unchanged.
  const { sheet, option, button, marked, confirmed } = open({ options: objects, value: 7 })
  await button('确认').trigger('click')
  await option('1').trigger('click')
  expect(confirmed()).toEqual([[7]])
  await button('确认').trigger('click')
  await option('不限').trigger('click')
  await button('确认').trigger('click')
  expect(confirmed()).toEqual([[7], [1], [undefined]])

  // The sheet stays mounted while hidden, so the draft, now '不限', has to be dropped on opening.
  await sheet.setProps({ visible: false })
  await sheet.setProps({ visible: true, value: 2 })
  expect(marked()).toEqual(['两天'])
})

test('without buttons a tap on a choice is enough', async () => {
  const { option, confirmed } = open({ options: objects, actions: false })
  await option('两天').trigger('click')
  expect(confirmed()).toEqual([[2]])
})

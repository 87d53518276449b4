/*
 * Drives the automatic mode of the panel through its `form` prop and checks the "fill" events and
 * the warnings. Fake timers let each test decide when the panel's delayed work runs, and a
 * deferred reply decides when the server answers.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { type FakeReply, fakeServer, deferredReply, ok } from '@/testing/fakeServer'
import AutoFillPanel from './AutoFillPanel.vue'
import { emptyExhibition } from './exhibitionForm'

const INTRODUCTION = '<p>展会名称：华东家具展</p><p>展会时间：2026年9月10日-13日</p>'

test('a text that is deleted during its auto-fill fills nothing until it is pasted again', async () => {
  vi.useFakeTimers()
  // Holds back the replies, so that the text can be deleted while the auto-fill still waits.
  const trees = deferredReply<FakeReply>()
  fakeServer(() => trees.reply)
  const panel = mount(AutoFillPanel, { props: { form: emptyExhibition(), automatic: true } })
  const write = (content: string) => panel.setProps({ form: { ...emptyExhibition(), content } })
  await write(INTRODUCTION)
  await vi.runAllTimersAsync()

  await write('')
  trees.give(ok([]))
  await flushPromises()
  expect(panel.emitted('fill')).toBeUndefined()

  // The same text must count as new after the deletion, so the panel may not skip it as already
  // handled.
  await write(INTRODUCTION)
  await vi.runAllTimersAsync()
  expect(panel.emitted('fill')).toMatchObject([[{ title: '华东家具展' }]])
})

test('a later text that fills nothing new adds its warnings, while they apply', async () => {
  vi.useFakeTimers()
  fakeServer(() => ok([]))
  const panel = mount(AutoFillPanel, { props: { form: emptyExhibition(), automatic: true } })
  const write = async (form: object) => {
    await panel.setProps({ form: { ...emptyExhibition(), ...form } })
    await vi.runAllTimersAsync()
  }
  const content = '<p>展会名称：华东家具展</p><p>展会时间：9月10日-13日</p>'
  await write({ content })
  // Stands for a parent that has applied the first fill: with these values set, the second text
  // has nothing left to fill.
  const filled = { title: '华东家具展', startDate: '2026-09-10' }
  await write({ ...filled, content: `${content}<p>展会面积：200万平方米</p>` })
  expect(panel.findAll('.warning').map((warning) => warning.text())).toEqual([
    '展览面积识别值 2000000 超出上限，已跳过',
    '展会时间没写年份，已按最近一届补全，请核对',
  ])
  // Without the sentence about the area, its warning goes and one remains.
  await write({ ...filled, content })
  expect(panel.findAll('.warning')).toHaveLength(1)
})

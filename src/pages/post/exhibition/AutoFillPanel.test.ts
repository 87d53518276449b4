import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { type FakeReply, fakeServer, deferredReply, ok } from '@/testing/fakeServer'
import AutoFillPanel from './AutoFillPanel.vue'
import { emptyExhibition } from './exhibitionForm'

const INTRODUCTION = '<p>展会名称：华东家具展</p><p>展会时间：2026年9月10日-13日</p>'

test('a text that is deleted during its auto-fill fills nothing until it is pasted again', async () => {
  vi.useFakeTimers()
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

  await write(INTRODUCTION)
  await vi.runAllTimersAsync()
  expect(panel.emitted('fill')).toMatchObject([[{ title: '华东家具展' }]])
})

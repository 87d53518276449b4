/*
 * Checks that reportMixin shows only the answer to the latest choice, using a small host component
 * whose three requests are answered by hand and out of order.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { held } from '@/testing/fakeServer'
import { reportMixin } from './reportMixin'

test('a late answer, or a late failure, never replaces that of a newer choice', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const answers = [held<string | Error>(), held<string | Error>(), held<string | Error>()]
  let asked = 0
  const Report = defineComponent({
    mixins: [reportMixin],
    data: () => ({ shown: '' }),
    methods: {
      clearChart(): void {
        this.shown = ''
      },
      async askForReport(): Promise<() => void> {
        // The first request takes the first answer and so on, so the order of the choices decides
        // which period an answer belongs to.
        const answer = await answers[asked++].reply
        if (answer instanceof Error) throw answer
        return () => (this.shown = answer)
      },
    },
    template: '<p>{{ shown }}{{ reportFailed }}</p>',
  })
  const page = mount(Report)
  for (const days of [7, 15, 30]) page.vm.onDayConfirm(days)

  answers[2].give('30 days')
  await flushPromises()
  answers[0].give('7 days')
  answers[1].give(new Error('timeout'))
  await flushPromises()
  // The template prints reportFailed right after the text, hence the "false" at the end.
  expect(page.text()).toBe('30 daysfalse')
})

/*
 * Checks that statisticsMixin ignores whatever comes back for a superseded period, be it a report
 * or an error, with a host component whose replies are released by hand.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { deferredReply } from '@/testing/fakeServer'
import { statisticsMixin } from './statisticsMixin'

test('drops late replies and failures of earlier choices', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const reports = [
    deferredReply<string | Error>(),
    deferredReply<string | Error>(),
    deferredReply<string | Error>(),
  ]
  let requests = 0
  const Report = defineComponent({
    mixins: [statisticsMixin],
    data: () => ({ shown: '' }),
    methods: {
      clearChart(): void {
        this.shown = ''
      },
      async fetchReport(): Promise<() => void> {
        const report = await reports[requests++].reply
        // An Error is handed over as an ordinary value, so it has to be thrown here to make the
        // request fail.
        if (report instanceof Error) throw report
        return () => (this.shown = report)
      },
    },
    template: '<p>{{ shown }}{{ reportFailed }}</p>',
  })
  const page = mount(Report)
  // Each choice raises the mixin's request counter, so all three requests are pending and only the
  // one for 30 days counts as the latest.
  for (const days of [7, 15, 30]) page.vm.onDayConfirm(days)

  reports[2].give('30 days')
  await flushPromises()
  reports[0].give('7 days')
  reports[1].give(new Error('timeout'))
  await flushPromises()
  expect(page.text()).toBe('30 daysfalse')
})

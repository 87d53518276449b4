/*
 * Covers a page with another one and lets two delayed steps come due meanwhile. The plain step is
 * lost, while the leave step is stored and runs in `onShow` once the page is uncovered.
 */
import { expect, test, vi } from 'vitest'
import type { ComponentOptions } from 'vue'
import * as navigation from '@/platform/navigation'
import { urlsOfOpenPages, startEmptyApp } from '@/testing/app'
import { delayedStepMixin } from './delayedStepMixin'

const PATHS = ['pages/index/index', 'pages/index/jubao', 'pages/user/user']

test('a covered page drops its delayed steps, but leaves when the user comes back to it', async () => {
  await startEmptyApp(PATHS, delayedStepMixin as ComponentOptions)
  await navigation.push('/pages/index/jubao')
  const page = navigation.pages().at(-1)!.vm as unknown as InstanceType<typeof delayedStepMixin>
  await navigation.push('/pages/user/user')
  const step = vi.fn()
  page.stepLater(step, 0)
  page.leaveLater(() => navigation.back(), 0)
  await new Promise((resolve) => setTimeout(resolve, 10))
  expect(urlsOfOpenPages()).toHaveLength(3)

  // This closes only the top page. The stored leave then goes back once more, which takes three
  // pages down to one.
  await navigation.back()
  await vi.waitFor(() => expect(urlsOfOpenPages()).toEqual(['/pages/index/index']))
  expect(step).not.toHaveBeenCalled()
})

/*
 * Sends touch events to a page that uses `guideSwipeMixin` and checks which guide pages are open
 * afterwards. Each test starts with the first page below the second, so that there is a page to
 * return to. Further tests call `guideGoNext` directly to cover a failed load and a double tap.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as navigation from '@/platform/navigation'
import { settled } from '@/platform/navigation/navigate'
import { urlsOfOpenPages, startEmptyApp } from '@/testing/app'
import { shownToast } from '@/testing/shown'
import { guideSwipeMixin } from './guideSwipeMixin'

const FIRST = '/pages/guide/guide1'
const SECOND = '/pages/guide/guide2'
const THIRD = '/pages/guide/guide3'

/**
 * A stand-alone component with the neighbours of the second page. The app's own list of open
 * pages, not this mount, shows the result.
 */
const Second = defineComponent({
  mixins: [guideSwipeMixin],
  computed: { guideNextUrl: () => THIRD, guidePrevUrl: () => FIRST },
  template: '<div @touchstart="onGuideTouchStart" @touchend="onGuideTouchEnd" />',
})

// Routes are given without the leading slash that URLs have.
await startEmptyApp([FIRST, SECOND, THIRD].map((path) => path.slice(1)))

beforeEach(async () => {
  await navigation.relaunch(FIRST)
  await navigation.push(SECOND)
})

async function swipe(page: ReturnType<typeof mount>, right: number, down: number, ms: number) {
  // Only `Date` is faked, to set the length of the swipe. Timers stay real, so the navigation that
  // follows can finish.
  vi.useFakeTimers({ toFake: ['Date'] })
  await page.trigger('touchstart', { touches: [{ clientX: 200, clientY: 400 }] })
  vi.setSystemTime(Date.now() + ms)
  await page.trigger('touchend', { changedTouches: [{ clientX: 200 + right, clientY: 400 + down }] })
  vi.useRealTimers()
  // The touch handler starts a navigation that the trigger doesn't wait for.
  await settled()
}

test.each([
  { right: -100, down: 20, ms: 300, opens: THIRD },
  { right: 100, down: -20, ms: 300, opens: FIRST },
  { right: -59, down: 0, ms: 300, opens: SECOND },
  { right: -100, down: 0, ms: 900, opens: SECOND },
  { right: -70, down: 65, ms: 300, opens: SECOND },
  { right: -60, down: 60, ms: 300, opens: SECOND },
])(
  'a swipe of $right px to the right and $down px down in $ms ms leads to $opens',
  async ({ right, down, ms, opens }) => {
    await swipe(mount(Second), right, down, ms)
    expect(urlsOfOpenPages().at(-1)).toBe(opens)
  },
)

test('a swipe back on the only open page replaces it with the previous one', async () => {
  // Drops the first page from the history, so there is nothing to go back to.
  await navigation.relaunch(SECOND)
  await swipe(mount(Second), 100, 0, 300)
  expect(urlsOfOpenPages()).toEqual([FIRST])
})

test('a page that fails to load shows a toast, and can be retried at once', async () => {
  const { vm } = mount(Second)
  // Only the first load fails; the second call reaches the real loader.
  vi.spyOn(navigation.findRoute(THIRD)!, 'load').mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await vm.guideGoNext()
  expect(await shownToast()).toBe('打开失败，请稍后重试')
  await vm.guideGoNext()
  expect(urlsOfOpenPages().at(-1)).toBe(THIRD)
})

test('two quick taps turn only one page', async () => {
  const { vm } = mount(Second)
  // The second call starts while the first is still under way, and must not add another page.
  await Promise.all([vm.guideGoNext(), vm.guideGoNext()])
  expect(urlsOfOpenPages()).toEqual([FIRST, SECOND, THIRD])
})

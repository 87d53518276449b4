/*
 * Runs the page stack with two routes to check that an activity page loads its data again when the
 * user comes back to it. The test changes the server's activity while another page is on top, and
 * then waits for the text of the first page to follow.
 */
import { expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import * as navigation from '@/platform/navigation'
import { fakeServer, ok } from '@/testing/fakeServer'
import { activityLoadMixin } from './activityLoadMixin'

const Activity = defineComponent({
  mixins: [activityLoadMixin],
  render() {
    return h('p', this.detail?.isJoined ? '已报名' : '去报名')
  },
})
const Other = { render: () => h('p') }

test('an activity is reloaded on return, since the sign-up may have been cancelled on another phone', async () => {
  const activity = { id: 7, title: '手冲茶会', statusId: 1, isJoined: true }
  fakeServer(({ path }) => ok(path.includes('activity') ? activity : null))
  const route = (path: string, view: object, isEntry = false) => ({
    ...{ path, isEntry, title: '' },
    load: async () => ({ default: view }),
  })
  navigation
    .startApp({ render: () => h(navigation.PageStack) }, [
      route('pages/index/index', Other, true),
      route('pages/durad/activeinfo', Activity),
    ])
    .mount(document.body.appendChild(document.createElement('div')))
  await navigation.relaunch('/pages/durad/activeinfo?id=7')
  // Read anew on each call; the activity page keeps index 0 while the other page lies above it.
  const shown = () => navigation.pages()[0].el.textContent
  await vi.waitFor(() => expect(shown()).toBe('已报名'))

  await navigation.push('/pages/index/index')
  // The server's handler answers with this same object, so the next request gets the new value.
  activity.isJoined = false
  await navigation.back()
  await vi.waitFor(() => expect(shown()).toBe('去报名'))
})

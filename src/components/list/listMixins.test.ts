/*
 * Mounts one small page with the mixins for likes and favourites, disliked posts and collapsing
 * tabs, and checks them through its rendered hearts and counts. Requests go to a fake server,
 * whose log `seen` shows what was sent. The stored likes, disliked ids and session are shared by
 * all pages, so each test starts by unmounting the earlier pages and resetting that state, and
 * then logs a user in.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as device from '@/platform/device'
import { type FakeReply, fakeServer, deferredReply, ok, refused } from '@/testing/fakeServer'
import { type ListItem, listInteractionMixin } from '@/components/marks/listInteractionMixin'
import { listInteractionState } from '@/utils/marks/listInteractionState'
import { clearNolikeIds, markNolike } from '@/utils/marks/nolike'
import { nolikeListMixin } from '@/components/feed/nolikeListMixin'
import { privacy } from '@/utils/privacy'
import { removeSession, setToken, setUserInfo } from '@/utils/login/session'
import { tabsCollapseMixin } from '@/components/topBar/tabsCollapseMixin'

const Page = defineComponent({
  mixins: [listInteractionMixin, nolikeListMixin, tabsCollapseMixin],
  data: () => ({ postList: [] as ListItem[] }),
  template: `<ul><li v-for="post in postList">{{ post.isLiked ? '♥' : '♡' }}{{ post.likeCount }}</li></ul>`,
})

const wrappers: { unmount(): void }[] = []

function open(...posts: ListItem[]) {
  // The posts are spread into a new array, but the page holds the same post objects as the caller.
  const page = mount(Page, { data: () => ({ postList: posts }) })
  wrappers.push(page)
  return page
}

beforeEach(() => {
  wrappers.splice(0).forEach((page) => page.unmount())
  vi.setSystemTime(Date.now() + 60000)
  listInteractionState.clear()
  clearNolikeIds()
  privacy.markAgreed()
  setToken('token')
  setUserInfo({ userId: 1 })
})

test('a guest sees the likes stored on this device, without a request', async () => {
  const seen = fakeServer(() => ok())
  removeSession({ expired: true })
  listInteractionState.setLordIdState(5, 'like', true)
  const page = open({ id: 5, likeCount: 3 })
  await page.vm.syncListInteractionState(page.vm.postList)
  // Only the heart follows the stored like; the count stays as the server delivered it.
  expect(page.text()).toBe('♥3')
  expect(seen).toEqual([])
})

test("the server's likes replace the stored ones, also for a list passed without its reactive proxy", async () => {
  listInteractionState.setLordIdState(5, 'like', true)
  const seen = fakeServer(() => ok({ 5: { liked: false }, 6: { liked: true } }))
  const posts = [
    { id: 5, likeCount: 3 },
    { id: 6, likeCount: 1 },
  ]
  const page = open(...posts)
  // `posts` holds the raw objects. Writing to them directly would not make Vue render again, so
  // the new states must reach the page through its reactive list.
  await page.vm.syncListInteractionState(posts)
  expect(seen[0].query).toEqual({ ids: '5,6' })
  expect(page.text()).toBe('♡3♥1')
  // The server's answer also corrects the store: 5 is gone and 6 has been added, as strings.
  expect([...listInteractionState.getLordIdSet('like')]).toEqual(['6'])
})

test('only the last posts of a long list are requested, which keeps the URL short', async () => {
  // Answers for the last requested id alone, so the check of post 600 fails if the end of the list
  // is cut off.
  const seen = fakeServer(({ query }) => ok({ [query.ids.split(',').at(-1)!]: { liked: true } }))
  const page = open(...Array.from({ length: 600 }, (_, index) => ({ id: index + 1 })))
  await page.vm.syncListInteractionState(page.vm.postList)
  // All 600 ids would take 1692 digits and 599 commas, 2291 characters in total, so sending every
  // id would fail here.
  expect(seen[0].query.ids.length).toBeLessThan(2000)
  expect(page.vm.postList.at(-1)).toMatchObject({ id: 600, isLiked: true })
})

test('a like shows on every page, and taps during its request are ignored', async () => {
  const answer = deferredReply<FakeReply>()
  const seen = fakeServer(() => answer.reply)
  const [feed, topic] = [open({ id: 7, likeCount: 0 }), open({ id: 7, likeCount: 0 })]
  // Without a session the syncs send no request, so `seen` later contains nothing but the like.
  removeSession()
  for (const { vm } of [feed, topic]) void vm.syncListInteractionState(vm.postList)
  setToken('token')
  setUserInfo({ userId: 1 })

  const tap = feed.vm.onListLike(feed.vm.postList[0])
  // This tap on the other page is awaited before the answer is given. It must therefore be
  // dropped; if it waited for the running request, the test would hang.
  await topic.vm.onListLike(topic.vm.postList[0])
  answer.give(ok())
  await tap
  expect(seen.map(({ body }) => String(body))).toEqual(['lordid=7&state=1'])
  // Both pages show one like, although only the first one sent it.
  expect([feed.text(), topic.text()]).toEqual(['♥1', '♥1'])

  await feed.vm.onListLike(feed.vm.postList[0])
  expect(String(seen[1].body)).toBe('lordid=7&state=0')
  expect([feed.text(), topic.text()]).toEqual(['♡0', '♡0'])
})

test('an outdated state from the server does not undo a tap', async () => {
  // Accepts the like, but then reports the post as not liked, like a reply that was prepared
  // before the tap.
  fakeServer(({ path }) => ok(path.endsWith('state') ? { 8: { liked: false } } : null))
  const page = open({ id: 8, likeCount: 0 })
  await page.vm.onListLike(page.vm.postList[0])
  await page.vm.syncListInteractionState(page.vm.postList)
  expect(page.text()).toBe('♥1')
})

test('when the server refuses to remove a missing like, the heart goes and the count stays', async () => {
  fakeServer(() => refused(409, '未点赞'))
  const page = open({ id: 9, isLiked: true, likeCount: 4 })
  await page.vm.onListLike(page.vm.postList[0])
  // An accepted removal would have lowered the count to 3. Here the server had no like to remove,
  // so 4 is already right.
  expect(page.text()).toBe('♡4')
})

test('a request to add a favourite contains the type of the content', async () => {
  const seen = fakeServer(() => ok())
  const page = open({ id: 10, typeid: '2' })
  await page.vm.onListCollect(page.vm.postList[0])
  expect(String(seen[0].body)).toBe('lordid=10&state=1&typeid=2')
  // The post came without a `collectCount`, which counts as zero.
  expect(page.vm.postList[0]).toMatchObject({ isCollected: true, collectCount: 1 })
})

test('a server without the endpoint for states is asked only once', async () => {
  const seen = fakeServer(() => ({ status: 404 }))
  vi.resetModules() // a module of its own, since it remembers that until the app restarts
  const { listInteractionMixin } = await import('@/components/marks/listInteractionMixin')
  const { vm } = mount(listInteractionMixin)
  for (let i = 0; i < 2; i++) await vm.syncListInteractionState([{ id: 11 }])
  expect(seen).toHaveLength(1)
})

test('a disliked post disappears from open lists and from those loaded later', async () => {
  const page = open({ id: 1, likeCount: 1 }, { id: 2, likeCount: 2 })
  markNolike(1)
  // The post leaves the array of the open page itself, without a reload.
  expect(page.vm.postList).toEqual([{ id: 2, likeCount: 2 }])

  // These posts carry `lordid` instead of `id`, and the filter has to recognise either. It has
  // taken effect by the next tick.
  page.vm.postList = [{ lordid: 1 }, { lordid: 3, likeCount: 3 }]
  await page.vm.$nextTick()
  expect(page.text()).toBe('♡3')
})

test('the tabs collapse while the list scrolls by their own height', () => {
  const { vm } = open()
  const scrollTo = (share: number) =>
    vm.onTabsCollapseScroll({ detail: { scrollTop: device.rpxToPx(52) * share } })
  // The shares are parts of the tabs' height. Progress follows the scroll position and stops at 1
  // even for three times the height, while `tabsCollapsed` is still false at 0.1 and true at 0.6.
  const steps = [0.1, 0.11, 0.6, 3].map((share) => {
    scrollTo(share)
    return [vm.tabsProgress.toFixed(1), vm.tabsCollapsed]
  })
  expect(steps).toEqual([
    ['0.1', false],
    ['0.1', false],
    ['0.6', true],
    ['1.0', true],
  ])
})

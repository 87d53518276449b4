/*
 * Mounts the comment list against a fake server and checks paging, reloads, deletions, likes and
 * the menu through rendered texts, emitted totals and recorded requests. `mountList` takes a
 * function that answers the requests. Many tests change a local variable which that function
 * reads, so that the next request meets a new server state. `settled` waits for the end of
 * loading, and `deferredReply` holds back a reply where the order of arrival matters.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as events from '@/platform/events'
import {
  type FakeReply,
  fakeServer,
  deferredReply,
  ok,
  refused,
  type SeenRequest,
} from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { COMMENT_DELETED, COMMENT_MENU_OPEN, COMMENT_MISSING } from './events'
import { privacy } from '@/utils/privacy'
import { setToken, setUserInfo } from '@/utils/login/session'
import DetailCommentList from './DetailCommentList.vue'

/** Renders every row, because elements have no height in tests. */
const WholeList = defineComponent({
  inheritAttrs: false,
  props: { rows: { type: Array, required: true } },
  render() {
    return this.rows.map((row, index) => this.$slots.default!({ row, index }))
  },
})

/**
 * Ids are consecutive, so `comments(10, 3)` gives 10, 11 and 12. `more` is spread last and can
 * override any field. The writer, 7, is also the logged-in user and the default author of the
 * post.
 */
const comments = (from: number, count: number, more = {}) =>
  Array.from({ length: count }, (_, index) => ({
    reviewid: from + index,
    addcode: 7,
    addname: `用户${from + index}`,
    content: `第${from + index}条`,
    ...more,
  }))

/**
 * Without `childcount`, the server states no number of replies, and the list has to count them
 * itself.
 */
const page = (pinglunlist: object[], pingluncount: number, childcount?: number) =>
  ok({ pinglunlist, pingluncount, childcount })

/**
 * The server is set up before mounting, because the list sends its first request without being
 * told to. `lordId` is a text here, while some events carry it as a number.
 */
function mountList(answer: (request: SeenRequest) => FakeReply | Promise<FakeReply>, props = {}) {
  const seen = fakeServer(answer)
  const list = mount(DetailCommentList, {
    props: { lordId: '5', authorId: 7, ...props },
    global: { directives: { longPress: {} }, stubs: { VirtualList: WholeList } },
  })
  const texts = () => list.findAll('.text').map((text) => text.text())
  const totals = () => (list.emitted('totalChange') ?? []).flat()
  const settled = () => vi.waitFor(() => expect(list.vm.loadingComments).toBe(false))
  return { list, seen, texts, totals, settled }
}

beforeEach(() => {
  // Several tests refuse requests on purpose, so console errors are kept quiet.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  localStorage.clear()
  privacy.markAgreed()
  setToken('token')
  setUserInfo({ userId: 7 })
})

test('pages load until one is incomplete; comments that have moved to the next page are not repeated', async () => {
  // Comment 10 is on both pages, as if a new comment had pushed it down between the requests. The
  // second page has 3 entries instead of 10, which marks it as the last.
  const { list, texts, totals, settled } = mountList(({ query }) =>
    query.p === '1' ? page(comments(1, 10), 12, 3) : page(comments(10, 3), 12, 3),
  )
  await settled()
  expect(list.text()).toContain('上滑加载更多')
  await list.vm.loadMore()
  expect(texts()).toEqual(comments(1, 12).map(({ content }) => content))
  expect(list.text()).not.toContain('上滑加载更多')
  // 12 comments and 3 replies make 15, emitted once per loaded page.
  expect(totals()).toEqual([15, 15])
})

test('without a reply count from the server, the replies of all loaded pages are counted', async () => {
  const childlist = [{ reviewid: 100, content: '答' }]
  // Only the ten comments of the first page have a reply, one each. The total is thus 11 + 10 = 21
  // after the first page, and the second adds no reply to it.
  const { list, totals, settled } = mountList(({ query }) =>
    page(query.p === '1' ? comments(1, 10, { childlist }) : comments(11, 1), 11),
  )
  await settled()
  await list.vm.loadMore()
  expect(totals()).toEqual([21, 21])
})

test('a reload keeps all loaded pages; if one of them fails, only the first page is loaded', async () => {
  let written = 12
  let failing = ''
  // The legacy endpoint is refused too, or it could replace a failed page with the whole list.
  // `failing` is empty at first and matches no page.
  const { list, texts, settled } = mountList(({ query, path }) =>
    path !== '/info/addreview_list' && query.p !== failing
      ? page(
          comments(1, written)
            .reverse()
            .slice(10 * (Number(query.p) - 1), 10 * Number(query.p)),
          written,
          0,
        )
      : refused(500, '忙'),
  )
  await settled()
  await list.vm.loadMore()
  written = 13
  // Not awaited yet, so that the next line can check that the old 12 comments stay visible during
  // the reload.
  const reload = list.vm.load()
  expect(texts()).toHaveLength(12)
  await reload
  expect(texts()).toHaveLength(13)

  written = 14
  failing = '2'
  await list.vm.load()
  // The ten newest of 14 comments remain, 14 down to 5.
  expect([texts()[0], texts().length]).toEqual(['第14条', 10])
})

/** Replies with a page of the `written` comments, newest first. */
const newestFirst = (written: number[], { query }: SeenRequest): FakeReply =>
  page(
    written
      .toReversed()
      .slice(10 * (Number(query.p) - 1), 10 * Number(query.p))
      .flatMap((id) => comments(id, 1)),
    written.length,
    0,
  )

const numbers = (count: number): number[] => Array.from({ length: count }, (_, index) => index + 1)
const textOf = (id: number): string => `第${id}条`

test.each(['next page', 'new comment'])(
  'the next page and a new comment are requested together and both appear, the %s first',
  async (first) => {
    // The first two pages hold comments 24 to 5, which leaves 4 to 1 for the third. Once comment
    // 25 exists, the third page starts with 5 instead, which is already loaded.
    let written = numbers(24)
    let network = Promise.resolve()
    const { list, texts, settled } = mountList(async (request) => {
      // The reply is computed before the wait, so it shows the comments as they were when the
      // request was sent, however late it arrives.
      const reply = newestFirst(written, request)
      await network
      return reply
    })
    await settled()
    await list.vm.loadMore()
    const gap = deferredReply<void>()
    // Set only after two pages have loaded, so just the requests that follow are held back.
    network = gap.reply

    if (first === 'next page') void list.vm.loadMore()
    written = numbers(25)
    // Neither call is awaited, so the reload and the next page are both open until `gap.give()`
    // releases them.
    void list.vm.load()
    if (first === 'new comment') void list.vm.loadMore()
    gap.give()
    await vi.waitFor(() => expect(texts()).toEqual(numbers(25).toReversed().map(textOf)))
  },
)

test('the next page skips no comment after one was deleted', async () => {
  let written = numbers(12)
  const { list, texts, settled } = mountList((request) => newestFirst(written, request))
  await settled()
  // The first page held 12 to 3. After the deletion the server's first page is 11 to 2 and its
  // second holds only 1, so a plain request for page 2 would miss comment 2. The server state
  // changes before the event, since the list may respond with a request.
  written = written.filter((id) => id !== 12)
  events.emit(COMMENT_DELETED, { lordId: 5, reviewId: 12, parentId: 0 })
  await settled()
  await list.vm.loadMore()
  expect(texts()).toEqual(numbers(11).toReversed().map(textOf))
})

test('race condition: late comments of the previous post are dropped', async () => {
  const late = deferredReply<FakeReply>()
  // The reply for post 5 stays open until the comments of post 6 are shown.
  const { list, texts, settled } = mountList(({ query }) =>
    query.lordid === '5' ? late.reply : page(comments(50, 1), 1, 0),
  )
  await list.setProps({ lordId: '6' })
  await settled()
  late.give(page(comments(1, 1), 1, 0))
  // A timer runs after the pending promise callbacks, so the late reply has had its chance to
  // change the list before the check.
  await new Promise((resolve) => setTimeout(resolve))
  expect(texts()).toEqual(['第50条'])
})

test('if the paged endpoint fails, the legacy one loads the whole list once', async () => {
  // Every path but the legacy one is refused. The two requests seen at the end are the refused
  // page and the legacy list, so `loadMore` has sent none.
  const { list, seen, texts, totals, settled } = mountList(({ path }) =>
    path === '/info/addreview_list' ? page(comments(1, 12), 12) : refused(500, '忙'),
  )
  await settled()
  await list.vm.loadMore()
  expect(texts()).toHaveLength(12)
  expect(totals()).toEqual([12])
  expect(seen).toHaveLength(2)
})

test('a list that fails to load offers a retry and shows no empty state', async () => {
  let isDown = true
  // Both endpoints fail while `isDown` is set, so the fallback can't hide the failure.
  const { list, settled } = mountList(() => (isDown ? refused(500, '忙') : page([], 0, 0)))
  await settled()
  expect(list.text()).not.toContain('暂无评论')

  isDown = false
  await list.find('.retry-row').trigger('click')
  await vi.waitFor(() => expect(list.text()).toContain('暂无评论，快来抢沙发~'))
})

test('a retry after a failed reload shows new comments at the top', async () => {
  let written = 1
  let isDown = false
  const { list, texts } = mountList(() =>
    isDown ? refused(500, '忙') : page(comments(1, written).reverse(), written, 0),
  )
  await vi.waitFor(() => expect(texts()).toEqual(['第1条']))
  written = 2
  isDown = true
  // The failed reload must leave comment 1 in place. The retry then has to start again from the
  // first page, because appending to the old list would put comment 2 in the wrong place.
  await list.vm.load()
  expect(texts()).toEqual(['第1条'])

  isDown = false
  await list.find('.retry-row').trigger('click')
  await vi.waitFor(() => expect(texts()).toEqual(['第2条', '第1条']))
})

test('replies are collapsed; deleting a comment also subtracts its replies from the total', async () => {
  // Both comments get replies with the same ids, 100 and 101, so the total is 2 + 4 = 6.
  const childlist = comments(100, 2)
  const { list, texts, totals, settled } = mountList(() => page(comments(1, 2, { childlist }), 2, 4))
  await settled()
  expect(texts()).toHaveLength(2)
  await list.find('[aria-expanded="false"]').trigger('click')
  expect(texts()).toHaveLength(4)

  events.emit(COMMENT_DELETED, { lordId: 6, reviewId: 1 })
  // Only the first comment that has reply 100 loses it, which gives 5. Comment 2 then still has
  // both its replies, so deleting it subtracts 3 and leaves 2. The event for post 6 changes
  // nothing and emits no total.
  events.emit(COMMENT_DELETED, { lordId: 5, reviewId: 100 })
  events.emit(COMMENT_DELETED, { lordId: 5, reviewId: 2 })
  expect(totals()).toEqual([6, 5, 2])
})

test('a reload expands the replies under which the user has written, and keeps others as they were', async () => {
  const answer = (reviewid: number, addcode: number) => ({ reviewid, addcode, content: `答${reviewid}` })
  // One entry per comment, with its replies. All are written by user 8, not by the logged-in user
  // 7.
  let answers = [[answer(11, 8)], [answer(21, 8)], [answer(31, 8)]]
  const { list, texts, settled } = mountList(() =>
    page(
      comments(1, 3).map((comment, index) => ({ ...comment, childlist: answers[index] })),
      3,
    ),
  )
  await settled()
  await list.findAll('.fold')[2].trigger('click')
  expect(texts()).toEqual(['第1条', '第2条', '第3条', '答31'])

  // Comment 1 gains a reply by the user and expands. Comment 2 gains one by somebody else and
  // stays collapsed. Comment 3 was expanded by hand and stays so.
  answers = [[answer(11, 8), answer(12, 7)], [answer(21, 8), answer(22, 8)], [answer(31, 8)]]
  const scrolledTo = vi.fn()
  // Records the first text inside each element that is scrolled to.
  Element.prototype.scrollIntoView = function (this: Element) {
    scrolledTo(this.querySelector('.text')!.textContent)
  }
  await list.vm.load()
  expect(texts()).toEqual(['第1条', '答11', '答12', '第2条', '第3条', '答31'])
  // A set, because only the target counts here, not how often it was scrolled to.
  expect(new Set(scrolledTo.mock.calls.flat())).toEqual(new Set(['答12']))
})

test('the older replies of a long thread can be loaded, and stay after a reload', async () => {
  let newest = 13
  const answers = (from: number, to: number) => comments(from, to - from + 1)
  // A page brings just the two newest replies. With `newest` at 13 these are 12 and 13, and
  // `childcount` is 4, so 2 older ones are left to load. The replies endpoint returns those from
  // 10 up to the one before `before`.
  const { list, texts, settled } = mountList(({ path, query }) =>
    path.endsWith('/replies')
      ? ok({ list: answers(10, Number(query.before) - 1) })
      : page(comments(1, 1, { childlist: answers(newest - 1, newest), childcount: newest - 9 }), 1, 4),
  )
  await settled()
  expect(list.get('.fold').text()).toBe('展开4条回复')
  await list.get('.fold').trigger('click')
  expect(list.get('.fold').text()).toBe('查看更早的2条回复')
  await list.get('.fold').trigger('click')
  const all = ['第1条', '第10条', '第11条', '第12条', '第13条']
  await vi.waitFor(() => expect(texts()).toEqual(all))

  // The reload now brings only 13 and 14. Reply 13 is already known, so 10 to 12 are kept in front
  // of it, and no older replies are left to offer.
  newest = 14
  // Reply 14 is written by the logged-in user, so the reload may scroll to it.
  Element.prototype.scrollIntoView = () => {}
  await list.vm.load()
  expect(texts()).toEqual([...all, '第14条'])
  expect(list.findAll('.fold')).toHaveLength(1)
})

test('blocking a user removes their comments, also from the total', async () => {
  let written = 12
  const { texts, totals, settled } = mountList(({ query }) =>
    page(query.p === '1' ? comments(1, Math.min(written, 10)) : [], written, 0),
  )
  await settled()
  written = 3
  // All comments here are by user 7, so the drop to 3 must come from a new request, not from
  // filtering the loaded rows by writer.
  events.emit('bz:user-blocked', { userId: 8 })
  await vi.waitFor(() => expect(texts()).toHaveLength(3))
  expect(totals()).toEqual([12, 3])
})

test('a long press on a comment or reply opens the menu, except for an empty one', async () => {
  const opened: unknown[] = []
  const stop = events.on(COMMENT_MENU_OPEN, (payload) => opened.push(payload))
  const childlist = [{ reviewid: 2, addcode: 8, addname: '林', content: ' 答 ' }]
  // The third comment consists of spaces only and must not open a menu.
  const { list, settled } = mountList(() =>
    page([...comments(1, 1, { childlist }), { reviewid: 3, content: '  ' }], 2, 1),
  )
  await settled()
  await list.find('[aria-expanded]').trigger('click')
  // The `longPress` directive is an empty stub, so the press is emitted directly by each entry.
  for (const entry of list.findAllComponents({ name: 'CommentEntry' })) entry.vm.$emit('press')
  stop()

  // The content is trimmed. The reply gets its `parentId` from the comment above it, as its record
  // has none. `canDelete` follows the writer: user 7 can't delete the reply of user 8, despite
  // being the author of the post.
  expect(opened).toEqual([
    { lordId: '5', reviewId: 1, parentId: 0, content: '第1条', nickname: '用户1', canDelete: true },
    { lordId: '5', reviewId: 2, parentId: 1, content: '答', nickname: '林', canDelete: false },
  ])
})

test('a like shows after the server has accepted it; taps until then are ignored', async () => {
  // One held reply per like request, used in order. A request for the ignored second tap would
  // take the reply meant for the later one.
  const likes = [deferredReply<FakeReply>(), deferredReply<FakeReply>()]
  let tries = 0
  const { list, seen, settled } = mountList(({ path }) =>
    path.endsWith('/like') ? likes[tries++].reply : page(comments(1, 1, { laud: 2 }), 1, 0),
  )
  await settled()
  const heart = list.find('.like')
  await heart.trigger('click')
  await heart.trigger('click')
  expect(heart.text()).toBe('2')
  likes[0].give(ok())
  await vi.waitFor(() => expect(heart.text()).toBe('3'))
  expect(heart.attributes('aria-pressed')).toBe('true')

  await heart.trigger('click')
  // The refused request was to take the like back, so the count stays at 3 and the server's
  // message is shown.
  likes[1].give(refused(500, '忙'))
  await vi.waitFor(async () => expect(await shownToast()).toBe('忙'))
  expect(heart.text()).toBe('3')
  expect(seen.filter(({ path }) => path.endsWith('/like')).map(({ body }) => String(body))).toEqual([
    'reviewid=1&action=1',
    'reviewid=1&action=0',
  ])
})

test.each(['like', 'list'])(
  'a like during a reload is kept, with the reply for the %s first',
  async (first) => {
    const [liked, renewed] = [deferredReply<FakeReply>(), deferredReply<FakeReply>()]
    // The server's list doesn't contain the like, even if it arrives after the like was accepted.
    const withoutLike = page(comments(1, 1, { laud: 2 }), 1, 0)
    let answer: FakeReply | Promise<FakeReply> = withoutLike
    const { list, settled } = mountList(({ path }) => (path.endsWith('/like') ? liked.reply : answer))
    await settled()
    answer = renewed.reply
    const reload = list.vm.load()
    await list.find('.like').trigger('click')

    const steps = [() => liked.give(ok()), () => renewed.give(withoutLike)]
    for (const step of first === 'like' ? steps : steps.toReversed()) {
      step()
      // Lets the list handle one reply completely before the next arrives.
      await flushPromises()
    }
    await reload
    await flushPromises()
    // Looked up again, as the reload may have replaced the row. Either order must give 2 + 1 = 3.
    const heart = list.find('.like')
    expect([heart.text(), heart.attributes('aria-pressed')]).toEqual(['3', 'true'])
  },
)

test('a like or a reply to a deleted comment removes it from the list', async () => {
  let left = 3
  const { list, texts, settled } = mountList(({ path }) =>
    path.endsWith('/like') ? refused(404, '评论不存在或已删除') : page(comments(1, left), left, 0),
  )
  await settled()
  left = 2
  // The tap is on comment 1, yet comment 3 disappears: the 404 makes the list load again, and the
  // server now returns only two.
  await list.find('.like').trigger('click')
  await vi.waitFor(() => expect(texts()).toEqual(['第1条', '第2条']))
  left = 1
  events.emit(COMMENT_MISSING, '6') // of another post
  events.emit(COMMENT_MISSING, '5')
  await vi.waitFor(() => expect(texts()).toEqual(['第1条']))
})

test('likes are disabled in the preview of a post', async () => {
  const { list, seen, settled } = mountList(() => page(comments(1, 1), 1, 0), { isPreview: true })
  await settled()
  await list.find('.like').trigger('click')
  expect(await shownToast()).toBe('预览模式下不支持此操作')
  // The one request is for the list itself, so no like was sent.
  expect(seen).toHaveLength(1)
})

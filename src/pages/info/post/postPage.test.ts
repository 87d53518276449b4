/*
 * Runs the loading and action mixins together in a bare page against a fake server, and checks
 * states, marks, rights and messages. `openPost` does a first successful load; a test then often
 * installs another server, so that the next request meets a different reply. The viewer is user 7
 * throughout, so a post's `addcode` decides whether the viewer is its author.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { PlatformError } from '@/platform/errors'
import * as events from '@/platform/events'
import * as media from '@/platform/media'
import * as network from '@/platform/network'
import {
  fakeServer,
  type FakeReply,
  deferredReply,
  ok,
  refused,
  type SeenRequest,
} from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { listInteractionState } from '@/utils/marks/listInteractionState'
import { privacy } from '@/utils/privacy'
import { setToken, setUserInfo } from '@/utils/login/session'
import { postActionsMixin } from './postActionsMixin'
import { postLoadMixin } from './postLoadMixin'

vi.mock('@/platform/media')
// With `spy` the functions keep their real behaviour until a test overrides one, as the download
// test does. The media functions above are replaced altogether.
vi.mock('@/platform/network', { spy: true })

/**
 * The author is 9, so the viewer is a stranger here. The 10 likes and 3 comments are the base for
 * the counts expected below.
 */
const POST = { lordid: 5, title: '茶', typeid: 31, addcode: 9, laud: 10, talk: 3, imgs: '/a.jpg' }
const DETAIL = '/open/home/detail'

const Page = defineComponent({
  mixins: [postLoadMixin, postActionsMixin],
  methods: {
    // `pageConfig` throws unless overridden. It names no `typeid`, so the type comes from the
    // record.
    pageConfig: () => ({
      tag: 'info',
      route: '/pages/info/info',
      collectsSilently: true,
      shareType: 'txt',
      shareTitle: '资讯详情',
    }),
  },
  render: () => null,
})

/** Replies to the detail request with `record`, and to all others with success. */
const server = (record: object) => fakeServer(({ path }) => (path === DETAIL ? ok(record) : ok()))
const marksOf = (seen: SeenRequest[]) => seen.filter(({ path }) => path.includes('/like'))

async function openPost(record: object, isPreview = false) {
  const seen = server(record)
  const { vm } = mount(Page)
  // Mounting alone doesn't run `onLoad` with a query, so the id and the preview flag are set by
  // hand, before the load that reads them.
  vm.lordId = '5'
  vm.isPreview = isPreview
  await vm.loadDetail(false)
  return { vm, seen }
}

beforeEach(() => {
  localStorage.clear()
  privacy.markAgreed()
  setToken('t')
  setUserInfo({ userId: 7 })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

// The first two rows keep the state empty because a post is already on screen. In the last two the
// request itself succeeds, and the record decides: one is hidden from the viewer, the other is no
// post at all.
test.each<{ reply: FakeReply | 'no reply'; state: string }>([
  { reply: 'no reply', state: '' },
  { reply: { status: 502 }, state: '' },
  { reply: refused(404, '内容不存在或已删除'), state: 'deleted' },
  { reply: refused(460, '内容已下架'), state: 'offline' },
  { reply: ok({ lordid: 5, typeid: 31, datapower: 2 }), state: 'permission' },
  { reply: ok({}), state: 'deleted' },
])('a reload that gets $reply leads to the state "$state"', async ({ reply, state }) => {
  const { vm } = await openPost(POST)
  fakeServer(() => reply)
  await vm.loadDetail(false)
  expect(vm.detailState).toBe(state)
})

test('a double tap likes once, and the reply to a reload that began earlier does not undo it', async () => {
  const { vm } = await openPost(POST)
  // Holds back the detail reply, so that the taps fall between the request and its answer.
  const late = deferredReply<FakeReply>()
  const seen = fakeServer(({ path }) => (path === DETAIL ? late.reply : ok()))
  const reload = vm.loadDetail(false)
  // Both calls start before either has finished, which is what a double tap does.
  await Promise.all([vm.toggleLike(), vm.toggleLike()])
  expect(marksOf(seen)).toHaveLength(1)

  late.give(ok({ ...POST, laud: 12, keepnum: 4 }))
  await reload
  // The like is newer than the request, so the reply's 12 is ignored and 10 + 1 = 11 stays. The
  // favourite was not touched, so its 4 is accepted.
  expect(vm.$data).toMatchObject({ isLiked: true, likeCount: 11, collectCount: 4 })
})

test('shows a like from the card that arrives after the page has opened', async () => {
  const { vm } = await openPost(POST)
  // Another post's like must not show here. The next broadcast gives the id as a number, yet it
  // has to reach the page as '5', because the handler compares strictly.
  listInteractionState.broadcastInteraction({ lordId: 6, kind: 'like', active: true, count: 3 })
  expect(vm.isLiked).toBe(false)
  listInteractionState.broadcastInteraction({ lordId: 5, kind: 'like', active: true, count: 11 })
  expect(vm.$data).toMatchObject({ isLiked: true, likeCount: 11 })
})

// Pictures depend on `hasRecord` and not on an id in the record; otherwise this page would fall
// back to a placeholder it doesn't have.
test('accepts a post that has a title but no id, and shows its pictures', async () => {
  const { vm } = await openPost({ title: '茶', imgs: '/a.jpg;/b.jpg' })
  expect(vm.bannerImages).toHaveLength(2)
  expect(vm.detailState).toBe('')
})

test('a like that the server refuses changes nothing', async () => {
  const { vm } = await openPost(POST)
  fakeServer(() => refused(500, '稍后再试'))
  await vm.toggleLike()
  // The count stays at 10 because the fields change only when an interaction is announced.
  expect(vm.$data).toMatchObject({ isLiked: false, likeCount: 10 })
  expect(await shownToast()).toBe('稍后再试')
})

test('a reload keeps the comment count of the list', async () => {
  const { vm } = await openPost(POST)
  expect(vm.commentTotal).toBe(3)
  // Stands for a count set by the comment list. The reload brings 3 again, and a count above zero
  // must win.
  vm.commentTotal = 7
  await vm.loadDetail(false)
  expect(vm.commentTotal).toBe(7)
})

test('following the author at once allows comments that are for followers only', async () => {
  // The value 1 admits followers. No reload follows the tap, so the change has to come from
  // `isFollowed` through `relation`.
  const { vm } = await openPost({ ...POST, whocanping: 1 })
  expect(vm.commentPlaceholder).toBe('无评论权限')
  await vm.toggleFollow()
  expect(vm.commentPlaceholder).toBe('说点什么吧!')
})

test('only the author gets a preview', async () => {
  const hidden = { ...POST, datapower: 2 }
  // The author is 9 and the viewer 7, so the preview flag is dropped and the post is judged like
  // any hidden one.
  expect((await openPost(hidden, true)).vm.detailState).toBe('permission')

  // With `addcode` 7 the viewer is the author: the hidden post shows, but a like gives only the
  // message and sends no request.
  const { vm, seen } = await openPost({ ...hidden, addcode: 7 }, true)
  await vm.toggleLike()
  expect(vm.detailState).toBe('')
  expect(await shownToast()).toBe('预览页面不可操作')
  expect(marksOf(seen)).toEqual([])
})

// The first row fails at the download, the others differ in how saving ends. A cancelled save is
// the user's own choice and shows no message.
test.each([
  { status: 404, saved: 'album', toast: '下载图片失败' },
  { status: 200, saved: 'album', toast: '操作成功，已保存至相册' },
  { status: 200, saved: 'downloads', toast: '已保存到「下载」目录' },
  { status: 200, saved: 'no room', toast: '保存失败' },
  { status: 200, saved: 'cancel', toast: '' },
])(
  'a download with status $status and the result "$saved" shows "$toast"',
  async ({ status, saved, toast }) => {
    const { vm } = await openPost(POST)
    vi.mocked(network.download).mockResolvedValue({ status, path: '_doc/a.jpg', headers: {} })
    vi.mocked(media.saveToAlbum).mockImplementation(async () => {
      // The results 'no room' and 'cancel' reach the page as errors, not as return values.
      if (saved !== 'album' && saved !== 'downloads') throw new PlatformError('saveToAlbum', saved)
      return saved
    })
    vi.useFakeTimers()
    vi.runAllTimers()
    await vm.onSaveToAlbum()
    expect(await shownToast()).toBe(toast)
    vi.runAllTimers()
    vi.useRealTimers()
  },
)

test('removes a deleted post from the lists, but not one that fails to load', async () => {
  const gone: string[] = []
  const stop = events.on('lord:gone', ({ lordId }) => gone.push(lordId))
  const { vm } = await openPost(POST)
  for (const refusal of [refused(500, '稍后再试'), refused(404, '内容不存在或已删除')]) {
    // The check at the start of the second pass proves that the 500 removed nothing; only the 404
    // after it may.
    expect(gone).toEqual([])
    fakeServer(() => refusal)
    await vm.loadDetail(false)
  }
  expect([vm.detailState, gone]).toEqual(['deleted', ['5']])
  // The subscription belongs to no component, so it would outlive this test.
  stop()
})

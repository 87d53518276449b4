/*
 * Runs the video actions against a real player mixin in a component without a template, with a
 * fake server behind it. `open` loads two videos into the cache and puts the first on screen;
 * setting `lordId` then stands for a swipe to the other one. The tests check what each action
 * sends, shows and changes, above all when the reply or a timer comes after the user has moved on.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { defineComponent, nextTick } from 'vue'
import type { PostDetail } from '@/api/records'
import * as media from '@/platform/media'
import * as navigation from '@/platform/navigation'
import * as network from '@/platform/network'
import { fakeServer, type FakeReply, deferredReply, ok } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import { INTERACTION_RIGHT } from '#shared/audience'
import { playerMixin } from './playerMixin'
import { ANDROID } from './variant'
import {
  collectVideo,
  dislikeVideo,
  followAuthor,
  likeVideo,
  maySave,
  mayShare,
  openShareSheet,
  saveVideo,
  videoShareInfo,
} from './videoActions'

// With `spy`, the modules keep their real behaviour and only record calls, until a test replaces a
// function.
vi.mock('@/platform/media', { spy: true })
vi.mock('@/platform/navigation', { spy: true })
vi.mock('@/platform/network', { spy: true })

beforeEach(() => {
  localStorage.clear()
  privacy.markAgreed()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/** The player at the first of two videos. `answer` replies to the user's actions. */
async function open(answer: () => FakeReply | Promise<FakeReply> = () => ok()) {
  // Both videos get the same details apart from the file address, so they also share their author.
  // `answer` is used only for the interaction requests.
  const seen = fakeServer(({ path, query }) => {
    if (path === '/open/home/detail')
      return ok({ videos: `https://videos/${query.lordid}.mp4`, laud: 4, addcode: 9, authortitle: '导演' })
    return path.startsWith('/open/interaction/') ? answer() : ok()
  })
  const page = defineComponent({ mixins: [playerMixin(ANDROID)], render: () => null })
  const { vm } = mount(page, { global: { mocks: { $page: { route: 'pages/info/video_android' } } } })
  // The actions show their toasts and panels only while the page isn't hidden.
  vm.isHidden = false
  await Promise.all([vm.getVideoDetail('1'), vm.getVideoDetail('2')])
  vm.lordId = '1'
  return { vm, requestCount: () => seen.filter(({ path }) => /like|collect|follow/.test(path)).length }
}

test('after a swipe a reply changes the video that was tapped, and a follow all videos of the author', async () => {
  setToken('t')
  setUserInfo({ userId: 7 })
  const answer = deferredReply<FakeReply>()
  const { vm } = await open(() => answer.reply)
  // Each action picks its video before it waits for the server, so all three belong to video 1
  // although the replies arrive after the swipe.
  const taps = [likeVideo, collectVideo, followAuthor].map((act) => act(vm))
  vm.lordId = '2'
  answer.give(ok())
  await Promise.all(taps)
  await flushPromises()

  // The like raises the count from 4 to 5 on video 1 only, while the follow also shows on video 2.
  const marks = { isLiked: true, likeCount: 5, isCollected: true, isFollowed: true }
  expect(vm.videoDetailCache['1']).toMatchObject(marks)
  expect(vm.detail).toMatchObject({ isLiked: false, likeCount: 4, isCollected: false, isFollowed: true })
})

// No session is started here, so the second row also shows that the preview check comes before the
// login check.
test.each([
  { who: 'a guest', isPreview: false, toast: '您还没有登录' },
  { who: 'an author in a preview', isPreview: true, toast: '预览模式，暂不可操作' },
])('$who sees "$toast", and nothing is sent', async ({ isPreview, toast }) => {
  const { vm, requestCount } = await open()
  vm.isPreview = isPreview
  for (const act of [likeVideo, collectVideo, followAuthor]) await act(vm)
  expect([requestCount(), await shownToast()]).toEqual([0, toast])
})

test('a video that only its author may share keeps the other actions of the sheet', async () => {
  const { vm } = await open()
  openShareSheet(vm)
  expect(vm.openPanel).toBe('share')
  const { detail } = vm
  // Changes the loaded video in place, so the page sees the new setting without another request.
  detail!.post.whocanzhuan = INTERACTION_RIGHT.author
  expect(mayShare(detail!)).toBe(false)
  // Without this reset, the panel would still be open from the first call and the last check would
  // prove nothing.
  vm.openPanel = ''
  openShareSheet(vm)
  expect([vm.openPanel, await shownToast()]).toEqual(['share', '该内容不允许转发'])
})

test('sharing passes on the video and its author', async () => {
  const { vm } = await open()
  const video = vm.detail!
  expect(videoShareInfo({ ...video, title: '' })).toMatchObject({
    title: '柏舟集内容',
    summary: '',
    href: expect.stringMatching(/video\/info\?id=1$/),
    cardLink: '/pages/info/video?id=1',
    authorDesc: '导演',
  })
})

// A missing value counts as empty and allows saving. The number 0 must not be treated as missing:
// it becomes "0" and forbids it.
test.each([
  [undefined, true],
  ['', true],
  [1, true],
  [0, false],
  ['0', false],
  [2, false],
])('"allowdownload" %j lets viewers save the video: %s', async (allowdownload, may) => {
  const { vm } = await open()
  const post = { ...vm.detail!.post, allowdownload } as PostDetail
  expect(maySave({ ...vm.detail!, post })).toBe(may)
})

// `closed` holds the number of calls to `back` right after the dislike, after 1500 ms, and once
// the page is visible again.
test.each([
  { rule: 'closes a moment later', isCovered: false, swipes: false, closed: [0, 1, 1] },
  { rule: 'stays open below another page', isCovered: true, swipes: false, closed: [0, 0, 1] },
  { rule: 'stays open if the user has swiped on', isCovered: false, swipes: true, closed: [0, 0, 0] },
])('after a dislike the player $rule', async ({ isCovered, swipes, closed }) => {
  // The fake clock must be in place before the dislike starts its timer. The real one returns even
  // if the test fails.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // The reset drops the calls of earlier rows, which would otherwise be counted here.
  const goBack = vi.mocked(navigation.back).mockReset().mockResolvedValue()
  const timesClosed = async () => {
    // Gives Vue a tick to react to the changed page state before the calls are counted.
    await nextTick()
    return goBack.mock.calls.length
  }

  const { vm } = await open()
  await dislikeVideo(vm)
  const seen = [await timesClosed()]
  vm.isHidden = isCovered
  // The timer then finds another `lordId` and only removes the disliked video from the feed, so
  // the player stays open for good.
  if (swipes) vm.lordId = '2'
  vi.advanceTimersByTime(1500)
  seen.push(await timesClosed())
  vm.isHidden = false
  seen.push(await timesClosed())
  expect(seen).toEqual(closed)
})

// If `src` equals `remoteSrc`, there is no local file: one download runs and its path is saved.
// Otherwise `src` itself goes to the album.
test.each([
  { rule: 'the preloaded file', src: '_doc/tmp/1.mp4', loads: 0, saved: '_doc/tmp/1.mp4' },
  { rule: 'the remote file', src: 'https://videos/1.mp4', loads: 1, saved: '_doc/tmp/loaded.mp4' },
])('saving a video uses $rule', async ({ src, loads, saved }) => {
  const file = { status: 200, headers: {}, path: '_doc/tmp/loaded.mp4' }
  const download = vi.mocked(network.download).mockReset()
  download.mockReturnValue(Object.assign(Promise.resolve(file), { abort: () => {} }))
  vi.mocked(media.saveToAlbum).mockResolvedValue('album')
  const { vm } = await open()
  Object.assign(vm.activeSlot, { src, remoteSrc: 'https://videos/1.mp4' })
  await saveVideo(vm)
  expect(download).toHaveBeenCalledTimes(loads)
  expect(media.saveToAlbum).toHaveBeenCalledWith(saved, 'video')
  expect(await shownToast()).toBe('已保存至相册')
})

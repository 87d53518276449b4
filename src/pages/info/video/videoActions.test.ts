import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { fakeServer, type FakeReply, held, ok } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import { playerMixin } from './playerMixin'
import { ANDROID } from './variant'
import { collectVideo, followAuthor, likeVideo } from './videoActions'

beforeEach(() => {
  localStorage.clear()
  privacy.markAgreed()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/** The player on the first of two videos; what the viewer does is answered as `answer` says. */
async function open(answer: () => FakeReply | Promise<FakeReply> = () => ok()) {
  const seen = fakeServer(({ path, query }) => {
    if (path === '/open/home/detail')
      return ok({ videos: `https://films/${query.lordid}.mp4`, laud: 4, addcode: 9 })
    return path.startsWith('/open/interaction/') ? answer() : ok()
  })
  const page = defineComponent({ mixins: [playerMixin(ANDROID)], render: () => null })
  const { vm } = mount(page, { global: { mocks: { $page: { route: 'pages/info/video_android' } } } })
  vm.isHidden = false
  await Promise.all([vm.getVideoDetail('1'), vm.getVideoDetail('2')])
  vm.lordId = '1'
  return { vm, acts: () => seen.filter(({ path }) => /like|collect|follow/.test(path)).length }
}

test('an answer that comes after a swipe belongs to the video that was tapped', async () => {
  setToken('t')
  setUserInfo({ userId: 7 })
  const answer = held<FakeReply>()
  const { vm } = await open(() => answer.reply)
  const taps = [likeVideo, collectVideo, followAuthor].map((act) => act(vm))
  vm.lordId = '2'
  answer.give(ok())
  await Promise.all(taps)
  await flushPromises()

  const marks = { isLiked: true, likeCount: 5, isCollected: true, isFollowed: true }
  expect(vm.videoDetailCache['1']).toMatchObject(marks)
  expect(vm.detail).toMatchObject({ isLiked: false, likeCount: 4, isCollected: false, isFollowed: false })
})

test.each([
  { who: 'a guest', isPreview: false, toast: '您还没有登录' },
  { who: 'an author before publishing', isPreview: true, toast: '预览模式，暂不可操作' },
])('$who is told "$toast" and sends nothing', async ({ isPreview, toast }) => {
  const { vm, acts } = await open()
  vm.isPreview = isPreview
  for (const act of [likeVideo, collectVideo, followAuthor]) await act(vm)
  expect([acts(), await shownToast()]).toEqual([0, toast])
})

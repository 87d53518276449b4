/*
 * Tests the panel for writing a comment, from typing to the request that reaches a fake server.
 * `openPanel` mounts it with a `visible` prop that follows the panel's own updates, and returns
 * helpers to tap, write and read the comments sent. Mentions, stickers and pictures are added
 * through the buttons, so the checks cover what the user sees as well as the fields posted. Fans
 * and stickers load after a tap, which is why tests wait for their buttons first.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import * as files from '@/platform/files'
import * as media from '@/platform/media'
import { type FakeReply, fakeServer, ok, refused, type SeenRequest } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import * as location from '@/utils/location'
import { privacy } from '@/utils/privacy'
import { setToken, setUserInfo } from '@/utils/login/session'
import CommentInputPanel from './CommentInputPanel.vue'

const ADD = '/open/interaction/review/add'
/**
 * The full address of the sticker, whereas a comment carries only its key, `sticker.png`.
 */
const STICKER = 'http://localhost:3000/files/sticker.png'

// A fixed city, so no test depends on a real position.
vi.spyOn(location, 'getCurrentCityName').mockResolvedValue('上海')
const chooseImages = vi.spyOn(media, 'chooseImages')

async function chosenPicture(): Promise<media.Picked> {
  // Saves a real file, so that the upload has something to read.
  return { path: await files.save(new Blob(['x']), 'a.jpg'), size: 1, width: 1, height: 1 }
}

/**
 * `answer` replies to everything except the lists of fans and stickers, thus to uploads and to the
 * comment itself.
 */
async function openPanel(
  props = {},
  answer: (request: SeenRequest) => FakeReply = () => ok({}),
  fans = [{ userId: 2, nickname: '林' }],
) {
  const seen = fakeServer((request) => {
    if (request.path === '/open/user/fans') return ok({ list: fans })
    if (request.path === '/open/mine/sticker/list') return ok([{ id: 1, url: 'sticker.png' }])
    return answer(request)
  })
  // `onUpdate:visible` writes the value back as `v-model` would; without it the panel could not
  // close itself.
  const panel = mount(CommentInputPanel, {
    props: {
      visible: true,
      lordId: '5',
      'onUpdate:visible': (visible: boolean) => panel.setProps({ visible }),
      ...props,
    },
    global: {
      components: { 'status-bar': { render: () => null } },
      directives: { longPress: {} },
      stubs: { transition: true },
    },
  })
  await panel.vm.$nextTick()
  // Compares the whole label and returns the first match, or undefined as long as the button isn't
  // there.
  const button = (name: string) =>
    panel.findAll('button').find((found) => (found.attributes('aria-label') ?? found.text()) === name)!
  const tap = (name: string) => button(name).trigger('click')
  const write = (text: string) => panel.find('textarea').setValue(text)
  // Decodes the form bodies of the posted comments, so all values are strings, including ids.
  const sent = () =>
    seen.filter(({ path }) => path === ADD).map(({ body }) => Object.fromEntries(new URLSearchParams(body)))
  return { panel, seen, button, tap, write, sent }
}

// Each test starts as a logged-in user who has agreed to the privacy terms, with nothing stored
// before.
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  localStorage.clear()
  privacy.markAgreed()
  setToken('token')
  setUserInfo({ userId: 1 })
})

test('a comment is sent with its mentions, sticker and city; then the panel is cleared and closed', async () => {
  const { panel, button, tap, write, sent } = await openPanel()
  await write(' 看展 ')
  await tap('提到的人')
  await vi.waitFor(() => expect(button('林')).toBeDefined())
  await tap('林')
  await tap('表情')
  await tap('😀')
  await tap('收藏')
  await vi.waitFor(() => expect(button('自定义')).toBeDefined())
  await tap('自定义')
  await tap('发送')
  await vi.waitFor(() => expect(panel.emitted('submit')).toHaveLength(1))

  // `toEqual` also rules out extra fields: a comment that is no reply has no `parentid`. The
  // spaces around the typed text are gone, and the mention and the emoji follow in the order of
  // the taps.
  expect(sent()).toEqual([
    {
      clientId: expect.any(String),
      lordid: '5',
      content: '看展 @林 😀',
      atuserids: '2',
      location: '上海',
      images: 'sticker.png',
    },
  ])
  expect(await shownToast()).toBe('评论成功')
  expect(panel.find('.cmt-panel').exists()).toBe(false)
  // The component stays mounted while hidden, so an empty field on reopening shows that the text
  // was really cleared.
  await panel.setProps({ visible: true })
  expect(panel.find('textarea').element.value).toBe('')
})

test('at most ten people can be mentioned; a deselected one makes room for another', async () => {
  const fans = Array.from({ length: 11 }, (_, i) => ({ userId: i + 1, nickname: `粉丝${i + 1}` }))
  const { panel, button, tap } = await openPanel({}, undefined, fans)
  await tap('提到的人')
  await vi.waitFor(() => expect(button('粉丝11')).toBeDefined())
  // The eleventh tap is refused, so the text still ends with the tenth name.
  for (const { nickname } of fans) await tap(nickname)
  expect(await shownToast()).toBe('最多@10人')
  expect(panel.find('textarea').element.value).toMatch(/@粉丝10 $/)
  await tap('粉丝1')
  await tap('粉丝11')
  expect(panel.find('textarea').element.value).toMatch(/^@粉丝2 .*@粉丝10 @粉丝11 $/)
})

test('somebody whose mention was deleted from the text is not sent, and makes room for another', async () => {
  const fans = Array.from({ length: 11 }, (_, i) => ({ userId: i + 1, nickname: `粉丝${i + 1}` }))
  const { panel, button, tap, write, sent } = await openPanel({}, undefined, fans)
  await tap('提到的人')
  await vi.waitFor(() => expect(button('粉丝11')).toBeDefined())
  for (const { nickname } of fans.slice(0, 10)) await tap(nickname)
  // Overwrites the text, so nine of the ten mentions are gone although those people were selected.
  await write('@粉丝10 你好')
  await tap('粉丝11')
  await tap('发送')
  await vi.waitFor(() => expect(panel.emitted('submit')).toHaveLength(1))
  expect(sent()).toMatchObject([{ content: '@粉丝10 你好@粉丝11', atuserids: '10,11' }])
})

// `parentid` carries the `reviewId` in both cases; `replytoid` is added only if the target is
// itself a reply.
test.each([
  { target: { reviewId: 3, nickname: '陈屿' }, ids: { parentid: '3' } },
  { target: { reviewId: 3, nickname: '陈屿', subReplyReviewId: 4 }, ids: { parentid: '3', replytoid: '4' } },
])('a reply to $target is sent with the ids of its target', async ({ target, ids }) => {
  const { panel, tap, write, sent } = await openPanel({ replyTarget: target })
  expect(panel.find('textarea').attributes('placeholder')).toBe('回复 陈屿')
  await panel.setProps({ replyTarget: null }) // the page may reset it
  await write('好')
  await tap('发送')
  await vi.waitFor(() =>
    expect(sent()).toEqual([
      { clientId: expect.any(String), lordid: '5', content: '好', location: '上海', ...ids },
    ]),
  )
})

test.each([
  {
    fault: 'the upload of a picture fails',
    // Every upload is refused. The sticker is picture 1 and needs no upload, so the chosen photo
    // is reported as picture 2, and the comment is not posted at all.
    answer: ({ path }: SeenRequest) => (path === ADD ? ok({}) : refused(400, '不支持该文件格式')),
    toast: '第2张图片上传失败',
    posts: 0,
  },
  {
    fault: 'the server rejects the comment',
    // Here the upload succeeds and the comment itself is refused, hence one post.
    answer: ({ path }: SeenRequest) => (path === ADD ? refused(460, '无权评论') : ok({ url: 'a.jpg' })),
    toast: '无权评论',
    posts: 1,
  },
])('when $fault, the toast is "$toast" and the input stays', async ({ answer, toast, posts }) => {
  chooseImages.mockResolvedValue([await chosenPicture()])
  const { panel, button, tap, write, sent } = await openPanel({}, answer)
  await write('看展')
  await tap('表情')
  await tap('收藏')
  await vi.waitFor(() => expect(button('自定义')).toBeDefined())
  await tap('自定义')
  await tap('图片')
  // The sticker and the photo both count as pictures.
  await vi.waitFor(() => expect(panel.findAll('.picture')).toHaveLength(2))
  await tap('发送')

  await vi.waitFor(async () => expect(await shownToast()).toBe(toast))
  expect(sent()).toHaveLength(posts)
  // The button is enabled again, so the user can retry with the input that was kept.
  await vi.waitFor(() => expect(button('发送').attributes('disabled')).toBeUndefined())
  expect(panel.find('textarea').element.value).toBe('看展')
  expect(panel.findAll('.picture')).toHaveLength(2)
})

test('a picture that the server no longer has is uploaded again by a retry', async () => {
  chooseImages.mockResolvedValue([await chosenPicture()])
  // Each upload takes the next name: the first attempt gets `gone.png`, the retry `new.png`.
  const uploads = ['gone.png', 'new.png']
  const { panel, tap, sent } = await openPanel({}, ({ path, body }) => {
    if (path !== ADD) return ok({ url: uploads.shift() })
    // Refuses only a comment that names the lost file, so the retry succeeds only if the picture
    // was uploaded anew and its old key was not reused.
    return String(body).includes('gone') ? refused(404, '第1张图片已失效，请重试或重新添加') : ok({})
  })
  await tap('图片')
  await vi.waitFor(() => expect(panel.findAll('.picture')).toHaveLength(1))
  await tap('发送')
  await vi.waitFor(async () => expect(await shownToast()).toContain('第1张图片已失效'))
  await tap('发送')
  await vi.waitFor(() => expect(sent().map(({ images }) => images)).toEqual(['gone.png', 'new.png']))
})

// The 200 characters alone are within the limit; the emoji added by a tap is what exceeds it. Text
// of spaces only counts as empty.
test.each([
  { fault: 'only spaces', text: '  ', toast: '请输入评论内容或添加图片' },
  { fault: 'emoji beyond the limit', text: '字'.repeat(200), toast: '评论最多输入200个字', emoji: true },
  { fault: 'a preview', text: '好', toast: '预览模式下不支持此操作', props: { isPreview: true } },
])('$fault: "$toast"', async ({ text, toast, emoji, props }) => {
  const { tap, write, sent } = await openPanel(props)
  await write(text)
  await tap('表情')
  if (emoji) await tap('😀')
  await tap('发送')
  expect(await shownToast()).toBe(toast)
  expect(sent()).toEqual([])
})

test('a tenth picture is rejected', async () => {
  // The same picture nine times fills the panel, as duplicates count towards the limit.
  chooseImages.mockResolvedValue(Array(9).fill(await chosenPicture()))
  const { panel, tap } = await openPanel()
  await tap('图片')
  await vi.waitFor(() => expect(panel.findAll('.picture')).toHaveLength(9))
  // Forgets the first call but keeps the answer, so the last check concerns the second tap alone.
  chooseImages.mockClear()
  await tap('图片')
  expect(await shownToast()).toBe('最多9张图片')
  expect(chooseImages).not.toHaveBeenCalled()
})

test('a new sticker comes first and is sent as its file key', async () => {
  chooseImages.mockResolvedValue([await chosenPicture()])
  // Adding a sticker takes two replies: the upload gives the file, and the sticker endpoint
  // returns the new id.
  const { panel, button, tap, sent } = await openPanel({}, ({ path }) =>
    path === '/open/mine/sticker/add' ? ok(9) : ok({ url: 'new.png' }),
  )
  await tap('表情')
  await tap('收藏')
  await vi.waitFor(() => expect(button('自定义')).toBeDefined())
  await tap('添加表情')
  await vi.waitFor(async () => expect(await shownToast()).toBe('已收藏'))
  // The query is cut off before comparing. The first image may have any address; after it, the new
  // sticker must stand before the older one.
  expect(panel.findAll('.sticker img').map((img) => img.attributes('src')?.split('?')[0])).toEqual([
    expect.any(String),
    expect.stringMatching(/\/new\.png$/),
    STICKER,
  ])
  // Picks the first button with this label, which is now the new sticker.
  await tap('自定义')
  await tap('发送')
  // A sticker is enough for a comment, so the empty text is accepted.
  await vi.waitFor(() => expect(sent()).toMatchObject([{ content: '', images: 'new.png' }]))
})

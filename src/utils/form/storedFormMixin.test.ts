/*
 * Exercises storedFormMixin through a minimal form without output, against a fake server and the
 * browser's local storage. A test typically types into one instance, stores or sends it, then
 * opens another and checks what that one offers. Earlier instances stay mounted, so two forms can
 * also be open at once, as when one waits for the other's sending. The record on the server is a
 * shared object that tests change between two openings, and it is reset before each test together
 * with storage and the signed-in user.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, nextTick } from 'vue'
import { fileApi } from '@/api/file'
import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { fakeServer, ok } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { removeSession, setToken, setUserInfo } from '@/utils/login/session'
import { uploadPicture } from '@/utils/media/uploadPictures'
import { ApiError } from '@/utils/request'
import { storedFormMixin } from './storedFormMixin'

/**
 * Returned by loadRecord as it is at that moment, so changing it between two openings plays a save
 * made elsewhere.
 */
const onServer: { title: string; version?: string; isLocked?: boolean } = { title: '旧帖' }

const Form = defineComponent({
  mixins: [storedFormMixin('post_lord4')],
  data: () => ({ title: '', images: [] as { path: string; src?: string }[], shownImage: 0 }),
  methods: {
    localDraftFields: () => ['title', 'images', 'shownImage'],

    // Stored with the other fields, but a change here doesn't make the form another text: a test
    // below sets shownImage to 1 and still expects a retry to keep its id.
    localViewFields: () => ['shownImage'],

    async loadRecord() {
      this.title = onServer.title
      return onServer
    },
  },
  render: () => null,
})

/**
 * `skip` names the fields whose drafts are not restored, and `fullPath` stands in for the page's
 * address with its query.
 */
async function open(id?: string, skip?: string[], fullPath?: string) {
  const form = mount(Form, { global: { mocks: { $page: { fullPath } } } }).vm
  await form.openForm(id, skip)
  return form
}

/** Somebody writes, and leaves. */
async function leave(title: string): Promise<void> {
  const form = await open()
  form.title = title
  form.saveLocalDraft()
}

/**
 * The keys end with the draft's id and its owner, so tests can tell from a key alone whose draft
 * it is and under which id it is kept.
 */
const drafts = (): string[] => storage.keys().filter((key) => key.startsWith('post_local_draft_'))

beforeEach(() => {
  localStorage.clear()
  // With false as the answer to everything, a clientId that is asked about counts as not arrived.
  // Tests for the opposite install a server that answers true.
  fakeServer(() => ok(false))
  // Changed in place, because loadRecord reads this same object.
  Object.assign(onServer, { title: '旧帖', version: undefined, isLocked: false })
  setUserInfo({ userId: 12 })
})

test('what was typed comes back to the same user, until it is taken out again', async () => {
  await leave('展会见闻')
  const next = await open()
  expect(next.title).toBe('展会见闻')
  next.title = ''
  next.saveLocalDraft()
  expect(drafts()).toEqual([])

  await leave('展会见闻')
  setUserInfo({ userId: 13 })
  expect((await open()).title).toBe('')
})

test('what the server has is no draft; what is changed afterwards waits there, not in the next new form', async () => {
  const form = await open()
  form.title = '展会见闻'
  form.saveLocalDraft()
  // From here on the typed text counts as saved under id 7, so the next saveLocalDraft has nothing
  // to keep. Only a later change makes a draft again, and it belongs to entry 7.
  form.formSaved(7)
  form.saveLocalDraft()
  expect(drafts()).toEqual([])

  form.title = '展会见闻二'
  form.saveLocalDraft()
  expect(await open()).toMatchObject({ title: '', draftId: 0 })
  expect(await open('7')).toMatchObject({ title: '展会见闻二', draftId: 7 })
})

test('a stored record has a draft of its own', async () => {
  await leave('新的')
  const form = await open('7')
  expect(form.title).toBe('旧帖')
  form.title = '改过'
  form.saveLocalDraft()
  expect((await open('7')).title).toBe('改过')
  expect((await open()).title).toBe('新的')
})

test('fields that the page fills itself are skipped', async () => {
  await leave('草稿')
  expect((await open(undefined, ['title'])).title).toBe('')
})

test('the same address opened again, as after a login, gives them back as they were left', async () => {
  const form = await open(undefined, ['title'], '/form?title=甲')
  form.title = '甲乙'
  form.saveLocalDraft()
  // The address equals the one where the draft was begun, so even the skipped title is restored.
  // With another query, the skip applies again.
  expect((await open(undefined, ['title'], '/form?title=甲')).title).toBe('甲乙')
  expect((await open(undefined, ['title'], '/form?title=丙')).title).toBe('')
})

test('photos that have gone from the device are left out, and the user knows; uploaded ones stay', async () => {
  const kept = await files.keep(new Blob(['x']), 'a.jpg')
  const uploaded = { path: 'blob:gone', src: 'a.jpg' }
  const form = await open()
  // The first path exists on the device. The second looks local but has no file, so it is dropped.
  // The third has no file either, but its `src` shows that it was uploaded.
  form.images = [{ path: kept }, { path: 'blob:gone' }, uploaded]
  form.saveLocalDraft()
  expect((await open()).images).toEqual([{ path: kept }, uploaded])
  expect(await shownToast()).toContain('请重新添加')
})

test.each([
  { rule: 'the session has ended by itself', end: () => removeSession({ byItself: true }), isKept: true },
  { rule: 'its writer has logged out', end: () => removeSession(), isKept: false },
  { rule: 'somebody else has signed in', end: () => setUserInfo({ userId: 13 }), isKept: false },
])('a text that is still open is kept when $rule: $isKept', async ({ end, isKept }) => {
  const form = await open()
  form.title = '展会见闻'
  // The session changes between typing and storing, so saveLocalDraft has to decide by the state
  // that it finds then.
  end()
  form.saveLocalDraft()
  expect(drafts()).toEqual(isKept ? [expect.stringMatching(/_12$/)] : [])
})

test('without a user record, the login itself names the owner', async () => {
  removeSession()
  setToken('abcdefghijklmnopqrstuvwxyz')
  await leave('展会见闻')
  // The owner is "t" followed by the first 24 characters of the token, here a to x.
  expect(drafts()).toEqual([expect.stringMatching(/_tabcdefghijklmnopqrstuvwx$/)])
})

test('a form is known to the server by one name until it is saved or emptied, also after a restart', async () => {
  const form = await open()
  form.title = '展会见闻'
  // The failure must reach the caller, and the draft must still be stored with its clientId for
  // the next form to pick up.
  await expect(form.sendDraft(true, () => Promise.reject(new Error('offline')))).rejects.toThrow()
  const next = await open()
  expect(next).toMatchObject({ title: '展会见闻', clientId: form.clientId })

  next.title = ''
  next.saveLocalDraft()
  expect(next.clientId).not.toBe(form.clientId)
})

test('what is on its way is no draft, until it has failed', async () => {
  const first = await open()
  first.title = '展会见闻'
  // Replaced by the real rejection once sendDraft runs the sender, so the test decides when the
  // request fails.
  let fail = () => {}
  const sending = first.sendDraft(
    true,
    () => new Promise((_, reject) => (fail = () => reject(new Error('offline')))),
  )

  // Both open while the request is pending and start empty. Only one is typed into, to show that a
  // text returning after the failure fills an untouched form but never overwrites a written one.
  const [untouched, written] = [await open(), await open()]
  written.title = '另一篇'
  written.saveLocalDraft()
  expect(untouched).toMatchObject({ title: '', isEarlierSending: true })

  fail()
  await expect(sending).rejects.toThrow()
  // The waiting form takes the text back some time after the rejection, hence the polling.
  await vi.waitFor(() => expect(untouched).toMatchObject({ title: '展会见闻', isEarlierSending: false }))
  expect(untouched.clientId).toBe(first.clientId)
  expect(written.title).toBe('另一篇')
})

test('whoever closes a form reads that it is still on its way, unless it has arrived', async () => {
  const form = await open('7')
  // onUnload is a page hook that Vue itself doesn't call, so the test takes it from the options
  // and calls it on the instance.
  const { onUnload } = form.$options as { onUnload?: () => void }
  const close = (): void => onUnload!.call(form)
  await form.sendDraft(true, async () => {
    await nextTick()
    form.formSaved(7)
    close() // such as to the page that shows it
  })
  expect(await shownToast()).not.toBe('正在后台提交')

  // The same closing without formSaved: the request is still pending and nothing has confirmed it,
  // so the toast is due.
  await form.sendDraft(true, async () => {
    await nextTick()
    close()
  })
  expect(await shownToast()).toBe('正在后台提交')
})

test('what has arrived without its reply is not offered to be written over', async () => {
  const form = await open()
  form.title = '展会见闻'
  await expect(form.sendDraft(true, () => Promise.reject(new Error('offline')))).rejects.toThrow()
  form.saveLocalDraft()
  const seen = fakeServer(() => ok(true))
  expect(await open()).toMatchObject({ title: '', loading: false })
  // Exactly one request is expected, asking for the id of the unanswered sending. The answer true
  // removes the draft.
  expect(seen).toMatchObject([{ query: { clientId: form.clientId } }])
  expect(drafts()).toEqual([])
})

// The id may be repeated for the same text, or if the earlier save wasn't to be published. Once a
// text to be published has arrived, a different one needs a new id, or it would pass for a
// repetition.
test.each([
  { what: 'what was to be published', isPublished: true, title: '甲', isKnownAgain: true },
  { what: 'another text than what was to be published', isPublished: true, title: '乙', isKnownAgain: false },
  { what: 'another text than what was only kept', isPublished: false, title: '乙', isKnownAgain: true },
])(
  'without a reply, $what goes by the same name: $isKnownAgain',
  async ({ isPublished, title, isKnownAgain }) => {
    const names: string[] = []
    const send = (name: string) => {
      names.push(name)
      return Promise.reject(new Error('offline'))
    }
    const first = await open()
    first.title = '甲'
    await expect(first.sendDraft(isPublished, send)).rejects.toThrow()

    const next = await open() // the server doesn't say that it is out
    next.title = title
    next.shownImage = 1
    // Only now does the server confirm the first sending, so the form learns of it while sending
    // and not while opening.
    fakeServer(() => ok(true))
    await expect(next.sendDraft(true, send)).rejects.toThrow()
    expect(names[0] === names[1]).toBe(isKnownAgain)
    if (!isKnownAgain) expect(await shownToast()).toBe('上次提交的内容已发出')
    // The one remaining draft is filed under the id used last, so no copy stays behind under a
    // retired id.
    expect(drafts()).toEqual([expect.stringContaining(names[1]!)])
  },
)

test('what was written over a text that has arrived is offered as another', async () => {
  const form = await open()
  form.title = '甲'
  await expect(form.sendDraft(true, () => Promise.reject(new Error('offline')))).rejects.toThrow()
  form.title = '乙'
  form.saveLocalDraft()
  fakeServer(() => ok(true))
  const next = await open()
  expect(next.title).toBe('乙')
  // The old id belongs to the text that has arrived. Keeping it would make the server take the new
  // text for that one.
  expect(next.clientId).not.toBe(form.clientId)
  expect(drafts()).toEqual([expect.stringContaining(next.clientId)])
})

test('once it has arrived, nothing of it is offered', async () => {
  const first = await open()
  first.title = '展会见闻'
  const sending = first.sendDraft(true, async () => first.formSaved(7))
  const next = await open()
  await sending
  await vi.waitFor(() => expect(next.isEarlierSending).toBe(false))
  expect(next.title).toBe('')
  expect(drafts()).toEqual([])
})

test.each([
  { answer: 'misses something that it had', code: 404, times: 2 },
  { answer: 'refuses the form otherwise', code: 409, times: 1 },
])('when the server $answer, a picture goes up $times times', async ({ code, times }) => {
  const reply = { code: 0, msg: '', data: { url: 'a.jpg', signedUrl: '' } }
  // The reset drops the calls counted for the previous row, as the spy stays on the same method.
  const upload = vi.spyOn(fileApi, 'uploadImage').mockReset().mockResolvedValue(reply)
  const form = await open()
  const send = async (): Promise<void> => {
    // The picture's name differs per row, so an upload remembered from one row can't spare the
    // other its own.
    await uploadPicture(`photo ${code}`)
    throw new ApiError('', { code, msg: '', data: null })
  }
  // With 404 the remembered upload is given up, so the second try uploads again. With 409 it is
  // reused, which leaves a single upload.
  for (let tries = 0; tries < 2; tries++) await expect(form.sendDraft(true, send)).rejects.toThrow()
  expect(upload).toHaveBeenCalledTimes(times)
})

test.each([
  ['the version that it was written over', { version: 'a' }, '改过'],
  ['nothing newer', { version: 'b' }, '旧帖'],
  ['nothing that can only be looked at', { version: 'a', isLocked: true }, '旧帖'],
])('a change that was left is offered for %s', async (_name, now, title) => {
  // Set before the form opens, so that the change is based on version "a". It is offered again
  // only while the server still has "a" and the entry isn't locked.
  onServer.version = 'a'
  const form = await open('7')
  form.title = '改过'
  form.saveLocalDraft()
  Object.assign(onServer, now)
  expect((await open('7')).title).toBe(title)
})

test('a change whose reply was lost has arrived', async () => {
  onServer.version = 'a'
  const form = await open('7')
  form.title = '改过'
  await expect(form.sendDraft(true, () => Promise.reject(new Error('offline')))).rejects.toThrow()
  // The server's version is now the id of the unanswered save, which proves that it arrived. The
  // draft is therefore dropped instead of being offered as a change.
  Object.assign(onServer, { title: '改过', version: form.clientId })
  const next = await open('7')
  expect(next.title).toBe('改过')
  expect(drafts()).toEqual([])
})

test('a full store costs the draft, not the form', async () => {
  const form = await open()
  form.title = '展会见闻'
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Fails a single write, the way a browser reports a full store. The spy sits on the prototype,
  // where localStorage gets its setItem from.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('', 'QuotaExceededError')
  })
  expect(() => form.saveLocalDraft()).not.toThrow()
})

/*
 * Runs the draft mixin in a form that renders nothing, against a faked server and the app's own
 * storage, session and file modules. Most tests follow one path: a form is filled and then saved
 * or sent without success, and another form is opened to see what it restores. The forms share
 * state through storage, `onServer`, the session and the modules' own memory, so each test starts
 * from `beforeEach`. `onServer` plays the stored entry, and changing it between two opens stands
 * for a change made elsewhere. Drafts are saved by explicit calls, because the autosave waits a
 * second.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, nextTick } from 'vue'
import { fileApi } from '@/api/file'
import type { SaveVersionFields } from '@/api/publishing'
import * as dialogs from '@/platform/dialogs'
import * as files from '@/platform/files'
import * as documents from '@/platform/serviceWorker/documents'
import * as storage from '@/platform/storage'
import { fakeServer, ok } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { removeSession, setToken, setUserInfo } from '@/utils/login/session'
import { uploadPicture } from '@/utils/media/uploadPictures'
import { ApiError } from '@/utils/request'
import { localDraftMixin, type EntryState } from './localDraftMixin'

// Keeps the real functions but lets a test replace them one by one, as the test of the photo
// removal does.
vi.mock('@/platform/serviceWorker/documents', { spy: true })

/**
 * Part of the storage key of a draft in an old format. It comes back in `over` when such a draft
 * had been sent.
 */
const DRAFT_ID = '0123456789abcdef0123456789abcdef'

/**
 * `loadRecord` returns this very object whatever the id, so entries 7 and 8 have the same title
 * and version unless a test changes them between two opens.
 */
const onServer: EntryState & { title: string } = { title: '旧帖' }

const Form = defineComponent({
  mixins: [localDraftMixin('post_lord4')],
  // `path` is the picture on the device, and `src` is its key once it has been uploaded.
  data: () => ({ title: '', images: [] as { path: string; src?: string }[], shownImage: 0 }),
  methods: {
    localDraftFields: () => ['title', 'images', 'shownImage'],

    // Left out of the content hash: viewing another picture gives the form no new version id,
    // although the field is still part of the draft.
    localViewFields: () => ['shownImage'],

    async loadRecord() {
      this.title = onServer.title
      return onServer
    },
  },
  render: () => null,
})

/**
 * Resolves when `openForm` does, which is after the regular restore. The restores of orphaned and
 * failed drafts may still be running then, so their tests poll with `vi.waitFor`. Without
 * `fullPath` a draft has no address, so the fields in `skip` are always skipped.
 */
async function open(id?: string, skip?: string[], fullPath?: string) {
  const form = mount(Form, { global: { mocks: { $page: { fullPath } } } }).vm
  await form.openForm(id, skip)
  return form
}

async function leaveDraft(title: string): Promise<void> {
  const form = await open()
  form.title = title
  form.saveLocalDraft()
}

/**
 * A plain error has neither a code nor a reply, so `sendDraft` sees no version conflict, asks
 * nothing and rethrows it. For the form, this is a save that may or may not have arrived.
 */
const offline = (): Promise<never> => Promise.reject(new Error('offline'))

/** Fails every request, and records the version fields. */
function failingSender() {
  const seen: SaveVersionFields[] = []
  const send = (save: SaveVersionFields): Promise<never> => {
    seen.push(save)
    return offline()
  }
  return { seen, send }
}

/**
 * Matches the drafts of every user and kind of form, so an empty list means that nothing at all
 * was left behind.
 */
const drafts = (): string[] => storage.keys().filter((key) => key.startsWith('post_local_draft_'))

beforeEach(() => {
  localStorage.clear()
  // An empty answer means that the server knows none of the saves it is asked about: sent drafts
  // count as not arrived. A reply that can't be read is a different case, in which they may have
  // arrived.
  fakeServer(() => ok({}))
  // `version` is listed although undefined, because `Object.assign` leaves missing properties
  // alone and the version of the previous test would remain.
  Object.assign(onServer, { title: '旧帖', version: undefined, isOut: false, isLocked: false })
  setUserInfo({ userId: 12 })
})

test('a draft is restored for its user only, and emptying the form deletes it', async () => {
  await leaveDraft('展会见闻')
  const next = await open()
  expect(next.title).toBe('展会见闻')
  // The restored form still compares itself with `emptyForm`, taken before the draft was filled
  // in. Equal content in a new entry makes `saveLocalDraft` delete the draft.
  next.title = ''
  next.saveLocalDraft()
  expect(drafts()).toEqual([])

  await leaveDraft('展会见闻')
  setUserInfo({ userId: 13 })
  expect((await open()).title).toBe('')
})

test('a saved form leaves no draft; later changes are restored with the entry and in an empty form', async () => {
  const form = await open()
  form.title = '展会见闻'
  form.saveLocalDraft()
  // Without a publication `isNew` stays true while the entry gets id 7. The next draft is
  // therefore found both by an empty form and by the form of entry 7.
  form.formSaved(7)
  form.saveLocalDraft()
  expect(drafts()).toEqual([])

  form.title = '展会见闻二'
  form.saveLocalDraft()
  for (const id of [undefined, '7']) expect(await open(id)).toMatchObject({ title: '展会见闻二', draftId: 7 })
})

test('changes to a stored record are a draft of their own', async () => {
  await leaveDraft('新的')
  // Loading a record clears `isNew`, so the draft of this form is not offered to empty forms, and
  // both drafts can exist side by side.
  const form = await open('7')
  expect(form.title).toBe('旧帖')
  form.title = '改过'
  form.saveLocalDraft()
  expect((await open('7')).title).toBe('改过')
  expect((await open()).title).toBe('新的')
})

test('fields that the page fills itself are skipped, and the restored draft becomes a new entry', async () => {
  const form = await open()
  Object.assign(form, { title: '展会见闻', images: [{ path: 'a.jpg', src: 'a.jpg' }] })
  // Saves without publishing, so the form stays new but has `draftId` 7. The next open must lose
  // that id.
  await form.sendDraft(false, async () => form.formSaved(7))
  form.title = '展会见闻二'
  form.saveLocalDraft()
  // Skipping a field calls `detachFromEntry`: mixing the page's own values into entry 7 would
  // overwrite it. The old draft is removed and the content stored under another id, hence one
  // draft and not two.
  expect(await open(undefined, ['images'])).toMatchObject({ title: '展会见闻二', images: [], draftId: 0 })
  expect(drafts()).toHaveLength(1)
})

test('emptying a restored draft starts a new entry', async () => {
  const form = await open()
  form.title = '展会见闻'
  await form.sendDraft(false, async () => form.formSaved(7))
  form.title = '展会见闻二'
  form.saveLocalDraft()
  const next = await open()
  expect(next.draftId).toBe(7)
  next.title = ''
  // Deleting the draft also resets the ids. Otherwise the next text would be saved over entry 7.
  next.saveLocalDraft()
  expect(next.draftId).toBe(0)

  const { seen, send } = failingSender()
  next.title = '一'
  next.saveLocalDraft()
  next.title = ''
  // Here the form is emptied while `isSending` is set: the draft is deleted, but the ids stay,
  // because a reset would drop the new version id before it is read for the request.
  await expect(next.sendDraft(true, send)).rejects.toThrow('offline') // some forms may be sent empty
  expect(seen).toMatchObject([{ over: '' }])
})

test('skipped fields are restored when the same address opens again, as after a login', async () => {
  const form = await open(undefined, ['title'], '/form?title=甲')
  form.title = '甲乙'
  form.saveLocalDraft()
  // The stored address equals that of the page, so `skip` is ignored and the typed 甲乙 wins. In the
  // next line the address differs, and the title is left to the page.
  expect((await open(undefined, ['title'], '/form?title=甲')).title).toBe('甲乙')
  expect((await open(undefined, ['title'], '/form?title=丙')).title).toBe('')
})

test('photos deleted from the device are left out, with a toast; uploaded ones stay', async () => {
  const kept = await files.save(new Blob(['x']), 'a.jpg')
  // Neither `blob:gone` path has a file. The picture with a `src` can still be shown and sent, so
  // it is kept.
  const uploaded = { path: 'blob:gone', src: 'a.jpg' }
  const form = await open()
  form.images = [{ path: kept }, { path: 'blob:gone' }, uploaded]
  form.saveLocalDraft()
  expect((await open()).images).toEqual([{ path: kept }, uploaded])
  expect(await shownToast()).toContain('请重新添加')
})

test('a saved form removes its photos from the device when it closes, except those of other drafts', async () => {
  // Pretends that a service worker controls the page. Its document functions are replaced below,
  // so that writing and removing succeed.
  vi.stubGlobal('navigator', { ...navigator, serviceWorker: { controller: {} } })
  vi.mocked(documents.write).mockResolvedValue()
  vi.mocked(documents.remove).mockResolvedValue()
  const [sent, shared, other] = await Promise.all(['a', 'b', 'c'].map((name) => files.save(new Blob([name]))))
  const form = await open()
  form.images = [{ path: sent }, { path: shared }]
  await form.sendDraft(true, async () => form.formSaved(7))
  // An unsent chat message counts as a draft too: its text contains the path, which protects the
  // file.
  storage.set('chat_unsent_12', { path: shared })
  // The open form may still show its photos, so they are removed on unmount and not by
  // `formSaved`.
  expect(files.exists(sent)).toBe(true)

  form.$.appContext.app.unmount()
  // `other` belongs to no draft, but it isn't in this form either, and a form removes nothing
  // except its own files.
  expect([sent, shared, other].map(files.exists)).toEqual([false, true, true])
})

// An expired session is no logout: the same user is expected to sign in again and find the text.
// After a real logout or a change of user, `saveLocalDraft` returns at once, so nothing is written
// for somebody who has left.
test.each([
  { rule: 'the session has expired', end: () => removeSession({ expired: true }), isKept: true },
  { rule: 'its user has logged out', end: () => removeSession(), isKept: false },
  { rule: 'another user has signed in', end: () => setUserInfo({ userId: 13 }), isKept: false },
])('an open form is still saved when $rule: $isKept', async ({ end, isKept }) => {
  const form = await open()
  form.title = '展会见闻'
  end()
  form.saveLocalDraft()
  expect(drafts()).toEqual(isKept ? [expect.stringMatching(/_12$/)] : [])
})

test('without a user record, a draft is stored under the login token', async () => {
  removeSession()
  setToken('abcdefghijklmnopqrstuvwxyz')
  await leaveDraft('展会见闻')
  // The owner part is a `t` and the first 24 characters of the token: a to x, without y and z.
  expect(drafts()).toEqual([expect.stringMatching(/_tabcdefghijklmnopqrstuvwx$/)])
})

test('an unchanged form repeats its version id, also after a restart; a changed one may replace the earlier saves', async () => {
  const { seen, send } = failingSender()
  const form = await open()
  form.title = '甲'
  await expect(form.sendDraft(false, send)).rejects.toThrow()
  const next = await open()
  // A view field changes the draft but not the hash, so this send must repeat the first id.
  next.shownImage = 1
  await expect(next.sendDraft(false, send)).rejects.toThrow()
  // The hash is compared with the last save alone. Going back to 甲 after 乙 therefore gives a third
  // id, although the first save had the same content.
  for (const title of ['乙', '甲']) {
    next.title = title
    await expect(next.sendDraft(false, send)).rejects.toThrow()
  }
  const [first, again, other, last] = seen.map(({ clientId }) => clientId)
  expect(again).toBe(first)
  expect(new Set([first, other, last]).size).toBe(3)
  // `over` lists the earlier saves that this one may replace. The repeated save replaces none, 乙
  // replaces the first, and the second 甲 replaces both.
  expect(seen.map(({ over }) => over)).toEqual(['', '', first, `${first},${other}`])
})

test("publishing an unchanged form again repeats its version id if the server can't tell whether it arrived", async () => {
  const { seen, send } = failingSender()
  const form = await open()
  form.title = '甲'
  await expect(form.sendDraft(true, send)).rejects.toThrow()
  // The form can't learn whether the publication arrived, so `mayHaveArrived` is set. Unchanged
  // content must then go out under the same id, which lets the server recognise the repetition.
  fakeServer(() => 'no reply')
  await expect((await open()).sendDraft(true, send)).rejects.toThrow()
  expect(seen[1]).toEqual(seen[0])
})

test("a field added by an update of the app doesn't change the version id", async () => {
  const { seen, send } = failingSender()
  const form = mount(Form).vm
  // Stands for the app before the update: it saves the title alone. `readLocalDraft` later adds
  // the other two fields and recomputes the stored hash. Without that, the draft would look
  // changed after an unconfirmed publication and would become a second entry.
  const earlier = mount({ extends: Form, methods: { localDraftFields: () => ['title'] } })
    .vm as never as typeof form
  await earlier.openForm(undefined)
  earlier.title = '甲'
  await expect(earlier.sendDraft(true, send)).rejects.toThrow()
  fakeServer(() => 'no reply')
  await form.openForm(undefined)
  await expect(form.sendDraft(true, send)).rejects.toThrow()
  expect(seen[1]).toEqual(seen[0])
})

test("pictures that get their keys during the upload don't change the version id", async () => {
  const { seen, send } = failingSender()
  const form = await open()
  form.images = [{ path: 'a.jpg' }]
  const upload = async (save: SaveVersionFields): Promise<void> => {
    // This changes the hashed content in the middle of a send. `saveLocalDraft` updates the stored
    // hash as long as `isSending` is set, so the second try, which starts with the key, still
    // counts as unchanged.
    form.images = [{ path: 'a.jpg', src: 'key' }]
    await send(save)
  }
  for (let tries = 0; tries < 2; tries++) await expect(form.sendDraft(false, upload)).rejects.toThrow()
  expect(seen[1]).toEqual(seen[0])
})

test.each([
  { reason: 'was public before', isOut: true, isPublished: false },
  { reason: 'was published by this form', isOut: false, isPublished: true },
])(
  'the next save tells that the user knows the entry as public: it $reason',
  async ({ isOut, isPublished }) => {
    onServer.isOut = isOut
    const form = await open('7')
    form.title = '改过'
    // `formSaved` starts a fresh version history but carries `knows` over, from the loaded state
    // or from this publication.
    await form.sendDraft(isPublished, async () => form.formSaved(7))
    const { seen, send } = failingSender()
    form.title = '又改过'
    await expect(form.sendDraft(false, send)).rejects.toThrow()
    expect(seen).toMatchObject([{ knows: 1 }])
  },
)

test('a draft is not restored while its form is being sent, unless that fails', async () => {
  const first = await open()
  first.title = '展会见闻'
  // Set before the next statement runs: `sendDraft` calls the sender synchronously, and the
  // promise's executor runs at once.
  let fail = () => {}
  const sending = first.sendDraft(
    true,
    () => new Promise((_, reject) => (fail = () => reject(new Error('offline')))),
  )

  const [untouched, written] = [await open(), await open()]
  // Input makes this form ineligible: a failed draft must not replace what the user is typing.
  written.title = '另一篇'
  written.saveLocalDraft()
  expect(untouched).toMatchObject({ title: '', isEarlierSending: true })

  fail()
  await expect(sending).rejects.toThrow()
  // `openForm` doesn't wait for the earlier form, so the draft appears some time after the
  // failure.
  await vi.waitFor(() => expect(untouched).toMatchObject({ title: '展会见闻', isEarlierSending: false }))
  expect(written.title).toBe('另一篇')
})

test('closing a form tells that it is still being sent, unless it has arrived', async () => {
  const form = await open('7')
  const { onUnload } = form.$options as { onUnload?: () => void }
  // Vue doesn't call this page hook by itself, so the test does.
  const close = (): void => onUnload!.call(form)
  await form.sendDraft(true, async () => {
    // `sendDraft` marks the form as being sent after the sender has returned its promise. Without
    // this pause, `formSaved` would clear the mark before it is set, and closing would still show
    // the toast.
    await nextTick()
    form.formSaved(7)
    close() // as when the published entry opens in its place
  })
  expect(await shownToast()).not.toBe('正在后台提交')

  await form.sendDraft(true, async () => {
    await nextTick()
    close()
  })
  expect(await shownToast()).toBe('正在后台提交')
})

// The stored hash belongs to the sent text 甲. An arrived save deletes the draft if the text is
// still 甲, but 乙 is input that the server has never seen.
test.each([
  { state: 'has arrived', isThere: true, text: '甲', restored: '' },
  { state: 'has arrived and was changed since', isThere: true, text: '乙', restored: '乙' },
  { state: 'never arrived', isThere: undefined, text: '甲', restored: '甲' },
])(
  'after a lost reply, a new form shows "$restored" if the save $state',
  async ({ isThere, text, restored }) => {
    const { seen, send } = failingSender()
    const form = await open()
    form.title = '甲'
    await expect(form.sendDraft(true, send)).rejects.toThrow()
    form.title = text
    form.saveLocalDraft()

    const asked = fakeServer(() => ok({ [seen[0]!.clientId]: isThere }))
    expect(await open()).toMatchObject({ title: restored, loading: false })
    // The new form asks the server about the version id that was stored before the request went
    // out.
    expect(asked[0]).toMatchObject({ query: { names: seen[0]!.clientId } })
    expect(drafts()).toHaveLength(restored ? 1 : 0)
    if (isThere) expect(await shownToast()).toBe('上次提交的内容已发出')
  },
)

// Silence is treated like an arrival: an extra entry is better than changing a published one
// unasked. After a clear no, the save stays the same entry and names the lost one in `over`.
test.each([
  { answer: 'that it arrived', isThere: true, isNewEntry: true },
  { answer: 'that it never arrived', isThere: undefined, isNewEntry: false },
  { answer: 'nothing', isThere: null, isNewEntry: true },
])(
  'a text changed after an unconfirmed publication is a new entry when the server says $answer: $isNewEntry',
  async (row) => {
    const { seen, send } = failingSender()
    const form = await open()
    form.title = '甲'
    await expect(form.sendDraft(true, send)).rejects.toThrow()
    form.title = '乙'
    form.saveLocalDraft()
    fakeServer(() => (row.isThere === null ? 'no reply' : ok({ [seen[0]!.clientId]: row.isThere })))
    const next = await open()
    await expect(next.sendDraft(true, send)).rejects.toThrow()
    expect(seen[1]!.over).toBe(row.isNewEntry ? '' : seen[0]!.clientId)
  },
)

test('the draft of a deleted entry is restored, even if a newer draft had arrived before its own entry was deleted', async () => {
  // Fakes the date alone, to give the two drafts different ages. Promises and timers run as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: 1 })
  onServer.version = 'a'
  const form = await open('7')
  form.title = '甲'
  form.saveLocalDraft()
  vi.setSystemTime(2)
  onServer.version = 'b'
  const { seen, send } = failingSender()
  const arrived = await open('8')
  arrived.title = '乙'
  await expect(arrived.sendDraft(true, send)).rejects.toThrow()
  vi.useRealTimers()

  // False means that the save is known but its entry is gone. The key is still present, so the
  // newer draft counts as arrived and is deleted, and the loop must go on to 甲, whose version `a`
  // is false as well.
  fakeServer(() => ok({ a: false, b: false, [seen[0]!.clientId]: false }))
  const next = await open()
  await vi.waitFor(() => expect(next.title).toBe('甲'))
})

test("a form that arrives while another one is open isn't restored there", async () => {
  const first = await open()
  first.title = '展会见闻'
  const sending = first.sendDraft(true, async () => first.formSaved(7))
  const next = await open()
  await sending
  await vi.waitFor(() => expect(next.isEarlierSending).toBe(false))
  expect(next.title).toBe('')
  // `formSaved` has deleted the draft, so the waiting form finds no failed one to restore.
  expect(drafts()).toEqual([])
})

test.each([
  { answer: 'misses a file', code: 404, times: 2 },
  { answer: 'refuses the form for another reason', code: 409, times: 1 },
])('when the server $answer, two tries upload a picture $times times', async ({ code, times }) => {
  const reply = { code: 0, msg: '', data: { url: 'a.jpg', signedUrl: '' } }
  const upload = vi.spyOn(fileApi, 'uploadImage').mockReset().mockResolvedValue(reply)
  const form = await open()
  const send = async (): Promise<void> => {
    // The path differs for each case, so an upload remembered from one can't spare the other its
    // own.
    await uploadPicture(`photo ${code}`)
    throw new ApiError('', { code, msg: '', data: null })
  }
  // Code 404 makes the form forget earlier uploads, since the files may be gone from the server:
  // both tries upload. Code 409 keeps them, and the second try reuses the first upload.
  for (let tries = 0; tries < 2; tries++) await expect(form.sendDraft(true, send)).rejects.toThrow()
  expect(upload).toHaveBeenCalledTimes(times)
})

// Overwriting rebases the draft on `b` and keeps `a`, hence `b,a`. Keeping both starts a new entry
// without any history. Going back leaves the draft on `a`, so the server can detect the conflict
// at the next save.
test.each([
  { answer: '用这里的', confirmed: true, draftId: 7, over: 'b,a', knows: 1 },
  { answer: '保留两份', confirmed: false, draftId: 0, over: '', knows: 0 },
  {
    answer: 'back, so the next save asks again',
    confirmed: false,
    isDismissed: true,
    draftId: 7,
    over: 'a',
    knows: 0,
  },
])(
  'a draft based on an older version is kept when the conflict dialog is answered by "$answer"',
  async (row) => {
    const { confirmed, isDismissed, draftId, over, knows } = row
    onServer.version = 'a'
    const form = await open('7')
    form.title = '改过'
    form.saveLocalDraft()
    Object.assign(onServer, { version: 'b', isOut: true })
    // Mounted without `open`, because the dialog below needs the form while `openForm` is still
    // waiting for the answer.
    const next = mount(Form).vm
    vi.spyOn(dialogs, 'modal').mockImplementationOnce(async () => {
      expect(next).toMatchObject({ title: '旧帖', loading: false })
      // The form shows the unchanged entry at this moment, which normally deletes a draft.
      // `mayDeleteDraft` is still false, so the draft in question survives.
      next.saveLocalDraft() // as the autosave does after a second
      return { confirmed, text: '', isDismissed }
    })
    await next.openForm('7')
    expect(next).toMatchObject({ title: '改过', draftId })

    const { seen, send } = failingSender()
    await expect(next.sendDraft(true, send)).rejects.toThrow()
    expect(seen).toMatchObject([{ over, knows }])
  },
)

test('a page closed before its record has loaded asks nothing and keeps the draft', async () => {
  onServer.version = 'a'
  const form = await open('7')
  form.title = '改过'
  form.saveLocalDraft()
  onServer.version = 'b'
  const kept = storage.get(drafts()[0]!)
  const asked = vi.spyOn(dialogs, 'modal').mockClear()
  const next = mount(Form).vm
  const opening = next.openForm('7')
  // Set while `openForm` waits, before the record is loaded. `loadStored` checks it afterwards and
  // skips the restore.
  next.isPageClosed = true
  await opening
  expect(asked).not.toHaveBeenCalled()
  expect(drafts().map((key) => storage.get(key))).toEqual([kept])
})

test('no question appears if the entry already has the same content as the draft', async () => {
  onServer.version = 'a'
  const form = await open('7')
  form.title = '改过'
  form.saveLocalDraft()
  Object.assign(onServer, { title: '改过', version: 'b' })
  // Clears the calls that earlier tests may have left on the same spy, since the assertion is
  // about none at all.
  const asked = vi.spyOn(dialogs, 'modal').mockClear()
  expect(await open('7')).toMatchObject({ title: '改过', draftId: 7 })
  expect(asked).not.toHaveBeenCalled()
})

test('dismissing the conflict dialog sends nothing', async () => {
  const form = await open('7')
  form.title = '改过'
  // `field` marks the reply as a version conflict. Code 409 alone, as in the next test, is an
  // ordinary refusal and asks nothing.
  const reply = { code: 409, msg: '', field: 'version', data: { version: 'b', isOut: true } }
  const send = vi.fn(() => Promise.reject(new ApiError('', reply)))
  vi.spyOn(dialogs, 'modal').mockResolvedValueOnce({ confirmed: false, text: '', isDismissed: true })
  await expect(form.sendDraft(true, send)).rejects.toThrow()
  expect(send).toHaveBeenCalledTimes(1)
  expect(form).toMatchObject({ title: '改过', draftId: 7 })
})

test('a new form whose entry turns out to be locked leaves its draft with that entry', async () => {
  const form = await open()
  form.title = '甲'
  // The reply carries the id of the entry that an earlier save created. The form adopts it as its
  // `draftId`, so the second try stores the draft under entry 7, where it must stay after the
  // refusal.
  const changed = { code: 409, msg: '', field: 'version', data: { version: 'b', isOut: true, id: 7 } }
  const locked = { code: 409, msg: '', data: null }
  const send = vi.fn().mockRejectedValueOnce(new ApiError('', changed))
  send.mockRejectedValueOnce(new ApiError('', locked))
  vi.spyOn(dialogs, 'modal').mockResolvedValueOnce({ confirmed: true, text: '' })
  await expect(form.sendDraft(false, send)).rejects.toThrow()
  expect((await open()).title).toBe('')
  expect((await open('7')).title).toBe('甲')
})

test.each([false, true])(
  'a change that arrived without a reply leaves no draft; the entry is locked: %s',
  async (isLocked) => {
    onServer.version = 'a'
    const form = await open('7')
    const { seen, send } = failingSender()
    form.title = '改过'
    await expect(form.sendDraft(true, send)).rejects.toThrow()
    // The entry carries the id of the lost save, which proves that it arrived. This is checked
    // before the lock, so the draft is deleted in both cases.
    Object.assign(onServer, { title: '改过', version: seen[0]!.clientId, isLocked })
    expect((await open('7')).title).toBe('改过')
    expect(drafts()).toEqual([])
  },
)

test('a change that the user undid after a lost reply stays undone', async () => {
  const form = await open('7')
  const { seen, send } = failingSender()
  form.title = '改过'
  await expect(form.sendDraft(true, send)).rejects.toThrow()
  form.title = '旧帖'
  // The content equals the loaded form again, but a save without a reply is pending. The draft is
  // stored all the same, as the entry may contain the change by now.
  form.saveLocalDraft()
  Object.assign(onServer, { title: '改过', version: seen[0]!.clientId })
  expect((await open('7')).title).toBe('旧帖')
})

test('a locked entry is shown as stored, and its draft is restored once it is unlocked', async () => {
  const form = await open('7')
  form.title = '改过'
  form.saveLocalDraft()
  onServer.isLocked = true
  expect((await open('7')).title).toBe('旧帖')
  await form.loadStored() // as after the server has refused a change
  // The form equals the stored entry, which would delete the draft if `mayDeleteDraft` weren't
  // false for a locked one.
  form.saveLocalDraft()
  onServer.isLocked = false
  expect((await open('7')).title).toBe('改过')
})

test('once its user has seen a locked entry, the draft of a new form belongs to that entry', async () => {
  const form = await open()
  const { seen, send } = failingSender()
  form.title = '甲'
  await expect(form.sendDraft(true, send)).rejects.toThrow()
  form.title = '乙'
  form.saveLocalDraft()
  Object.assign(onServer, { title: '甲', version: seen[0]!.clientId, isOut: true, isLocked: true })
  // The draft has no entry id yet and is matched by the version of its lost save. It is stored
  // again with entry 7 and `knows` set, so empty forms don't get it any more.
  const locked = await open('7')
  expect(locked.title).toBe('甲')
  expect((await open()).title).toBe('')

  const asked = vi.spyOn(dialogs, 'modal').mockClear()
  // The version is new but the title is the same, so `loadStored` passes the previous version as
  // an equal one. The draft is based on that, and no question is needed.
  Object.assign(onServer, { version: 'taken offline', isOut: false, isLocked: false })
  await locked.loadStored()
  expect(locked.title).toBe('乙')
  expect(asked).not.toHaveBeenCalled()
})

// The older formats are converted on reading. One that had been sent used the draft's own id as
// its version, and `heard` and `sent` become a single list, here `a,b,c`.
test.each([
  { state: 'sent as a draft', metadata: { isSent: true, sentForm: '' }, over: DRAFT_ID },
  { state: 'never sent', metadata: { isSent: false }, over: '' },
  {
    state: 'loaded and sent again',
    metadata: { isNew: true, saves: { heard: 'a', sent: ['b', 'c'], knows: true } },
    over: 'a,b,c',
  },
])('a draft from an earlier version of the app is restored: $state', async ({ metadata, over }) => {
  storage.set(`post_local_draft_post_lord4_${DRAFT_ID}_12`, { title: '甲', keptAt: 1, ...metadata })
  const form = await open()
  const { seen, send } = failingSender()
  expect(form.title).toBe('甲')
  await expect(form.sendDraft(true, send)).rejects.toThrow()
  expect(seen[0]!.over).toBe(over)
})

test('with a full storage, the draft is kept until the app ends', async () => {
  const form = await open()
  form.title = '展会见闻'
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError')
  })
  form.saveLocalDraft()
  // Nothing has reached `localStorage`, so the restored text can come from memory alone.
  setItem.mockRestore()
  expect((await open()).title).toBe('展会见闻')
})

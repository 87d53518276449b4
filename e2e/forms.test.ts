/*
 * Checks that form drafts survive lost replies, closed apps and edits on several devices, against
 * a simulated server. `startFormHarness` gives each test its own set of actions: `open`, `type`,
 * `save` and `closeApp` play the user, while `titles` shows what the server holds. `open()` starts
 * a new form and `open(id)` an existing draft; two forms open at once stand for two devices. The
 * last test works differently: it damages a stored draft field by field and compares what the form
 * then sends.
 */
import { describe, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as media from '@/platform/media'
import * as storage from '@/platform/storage'
import { ok, refused } from '@/testing/fakeServer'
import { keysUnder, FORM_PREFIXES } from '@/utils/login/userData'
import { forms, type Uploaded } from './support/formKinds'
import { answerDialog, type Form, isDialogOpen, startFormHarness } from './support/formHarness'
import { type DraftForm, draftForms } from './support/draftForms'

describe.each([
  { form: 'a post', kind: forms.post },
  { form: 'an activity', kind: forms.activity },
])('$form', ({ kind }) => {
  test('keeps the latest text if a save got no reply and the app was closed', async () => {
    const { open, type, read, closeApp, save } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft')
    const changed = await open(form.draftId)
    type(changed, '乙')
    // The server has stored 乙, but the form doesn't know it. Only the reply is lost, not the
    // request.
    await save(changed, 'saveDraft', 'loses the reply')
    type(changed, '丙')
    closeApp(changed)
    // 丙 was never sent, so it can come only from the device. It must win over the 乙 on the server
    // without a question, because both are the user's own.
    expect(read(await open(form.draftId))).toBe('丙')
    expect(isDialogOpen()).toBe(false)
  })

  test('keeps its changes from the list of drafts, even if its first save got no reply', async () => {
    const { open, type, read, save, titles, idOf } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft', 'loses the reply')
    // The form got no reply, so the draft is looked up by its title on the server, as if chosen
    // from the list.
    const improved = await open(idOf('甲'))
    type(improved, '更好的甲')
    await save(improved, 'saveDraft')
    const next = await open()
    // The first form's leftover 甲 must not return here, now that its draft has been improved and
    // saved elsewhere.
    expect(read(next)).toBe('')
    type(next, '乙')
    await save(next, 'saveDraft')
    expect(titles()).toEqual(['更好的甲', '乙'])
  })

  test.each([
    { choice: '用这里的', after: ['平板'] },
    { choice: '保留两份', after: ['手机', '平板'] },
  ])('that was changed on two devices follows the choice "$choice"', async ({ choice, after }) => {
    const { open, type, save, titles } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft')
    // Both open the draft before either saves, so the tablet's changes are still based on 甲 when
    // the phone has already stored 手机.
    const [phone, tablet] = [await open(form.draftId), await open(form.draftId)]
    type(phone, '手机')
    await save(phone, 'saveDraft')
    type(tablet, '平板')
    // The save can't finish before its dialog is answered, so the two must run side by side.
    // Awaiting the save first would hang.
    await Promise.all([save(tablet, 'saveDraft'), answerDialog(choice)])
    expect(titles()).toEqual(after)
  })

  test('is published once if two devices publish the same draft', async () => {
    const { open, type, save, titles } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft')
    const [phone, tablet] = [await open(form.draftId), await open(form.draftId)]
    await save(phone, 'publish')
    await save(tablet, 'publish')
    // Both devices publish the same text, so the second one has nothing to ask and ends up with
    // the same entry.
    expect([tablet.draftId, isDialogOpen()]).toEqual([phone.draftId, false])
    expect(titles()).toEqual(['甲 (published)'])
  })

  test('stays one entry if its unsaved changes are published from a new form', async () => {
    const { open, type, read, closeApp, save, titles } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft')
    type(form, '乙')
    closeApp(form)
    const next = await open()
    // A new form picks up the unsaved changes of the closed one, and publishing must then turn the
    // existing draft into 乙 rather than add an entry.
    expect(read(next)).toBe('乙')
    await save(next, 'publish')
    expect(titles()).toEqual(['乙 (published)'])
  })

  test('is published once if it is corrected after the reply to publishing was lost', async () => {
    const { open, type, save, titles } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'publish', 'loses the reply')
    type(form, '乙')
    // The server already holds a published 甲. The form has to correct that entry, although it
    // never got a confirmation.
    await save(form, 'publish')
    expect(titles()).toEqual(['乙 (published)'])
  })

  test('becomes a second entry if the app cannot know whether the first one was published', async () => {
    const { open, type, closeApp, save, titles, network } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'publish', 'loses the reply')
    // Unlike in the test before, the form is gone and the server can't be asked, so 乙 may not
    // replace 甲: two entries are the expected result here.
    closeApp(form)
    network('loses the request')
    const next = await open()
    type(next, '乙')
    await save(next, 'publish')
    expect(titles()).toEqual(['甲 (published)', '乙 (published)'])
  })

  test('becomes a draft again if it is saved as one after the reply to publishing was lost', async () => {
    const { open, type, save, titles } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'publish', 'loses the reply')
    // Also undoes the publishing that the form never heard of: the title loses its "(published)".
    await save(form, 'saveDraft')
    expect(titles()).toEqual(['甲'])
  })

  test('that was deleted while it was edited can be saved as a new one', async () => {
    const { open, type, read, closeApp, save, titles, deleteEntry } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft')
    const changed = await open(form.draftId)
    type(changed, '乙')
    await deleteEntry(form.draftId)
    // Cancelling must neither recreate the deleted entry nor discard 乙, which the next form offers
    // again.
    await Promise.all([save(changed, 'saveDraft'), answerDialog('取消')])
    expect(titles()).toEqual([])
    closeApp(changed)

    const next = await open()
    // Polls, since the text may be filled in only after `open` has returned.
    await expect.poll(() => read(next)).toBe('乙')
    await Promise.all([save(next, 'saveDraft'), answerDialog('另存为新的')])
    expect(titles()).toEqual(['乙'])
  })
})

test('changes to an activity that another device has published are restored once it is offline', async () => {
  const { open, type, read, closeApp, save, publish, titles } = await startFormHarness(forms.activity)
  const form = await open()
  type(form, '甲')
  await save(form, 'saveDraft')
  type(form, '乙')
  closeApp(form)
  // The cast adds the two members that this test needs beyond `Form`: the stage and the way to
  // take the activity offline.
  const changed = (await open(form.draftId)) as Form & { stage: string; takeOffline(): Promise<void> }
  publish(form.draftId)
  // Even with 用这里的 the changes aren't sent while the activity is public. The form shows the
  // published 甲, and 乙 has to wait on the device.
  await Promise.all([save(changed, 'saveDraft'), answerDialog('用这里的')])
  expect([read(changed), changed.stage]).toEqual(['甲', 'public'])
  expect(read(await open())).toBe('') // a new form could not send these changes

  await changed.takeOffline()
  // Calls the handler of the form's confirm button directly. After that, 乙 must be back and can be
  // published.
  changed.onConfirmClick!()
  await expect.poll(() => [read(changed), changed.stage]).toEqual(['乙', 'offline'])
  await save(changed, 'publish')
  expect(titles()).toEqual(['乙 (published)'])
})

type Path = string[]

/** Paths of all fields of a form, including nested records and the first row of each list. */
function fieldsIn(value: unknown, path: Path = []): Path[] {
  // For example, `{ title: '', rows: [{ price: '' }] }` gives `title`, `rows` and `rows.0.price`.
  // An empty list adds only its own path, because its first row is undefined.
  if (Array.isArray(value)) return fieldsIn(value[0], [...path, '0'])
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([name, field]) => [
    [...path, name],
    ...fieldsIn(field, [...path, name]),
  ])
}

test.each(Object.entries(draftForms))(
  '%s: from a draft of an earlier version, missing fields are sent empty, and those that the form has lost are not',
  async (_, kind: DraftForm) => {
    const fill = (form: unknown, _title: string, uploaded: Uploaded) => kind.fill(form, uploaded)
    const harness = await startFormHarness({ page: kind.page, fill, readTitle: () => '' })
    const toast = vi.spyOn(dialogs, 'toast')
    vi.spyOn(media, 'videoFrame').mockResolvedValue('')
    let requests: unknown[] = []
    // Reads succeed, but each submission is recorded and refused. So nothing is ever stored on the
    // server, and the same draft can be submitted again and again.
    harness.network(async ({ method, path, body }) => {
      if (method === 'GET') return ok(path.includes('sku') ? [] : { id: 1 })
      // Blanks the client id: `"clientId":"ab12"` becomes `"clientId":""`. Otherwise, bodies could
      // differ by their id alone and never compare equal.
      requests.push(String(body).replace(/(clientId\W+)\w+/, '$1'))
      return refused(400, '拒绝')
    })

    const first = harness.mountForm()
    await kind.open(first)
    // Must be read before anything is typed, as it supplies the empty value of each field below.
    const empty = kind.empty(first)
    harness.type(first, '')
    // Vue runs watchers after the change, so they need this tick to see the input before the app
    // closes.
    await nextTick()
    harness.closeApp(first)
    const [key] = keysUnder(FORM_PREFIXES)
    const storedDraft = storage.get<any>(key)

    /** Applies `change` to the record with the field, and submits the draft. Returns the requests and toasts. */
    async function submitDraft(
      [...path]: Path,
      change: (record: any, name: string) => void,
    ): Promise<unknown[]> {
      // `change` edits the record in place, so each submission works on its own copy. The
      // `[...path]` parameter likewise protects the caller's path from the `pop` below.
      const draft = structuredClone(storedDraft)
      const name = path.pop()!
      change(
        path.reduce((record, part) => record[part], draft.typed ?? draft),
        name,
      )
      storage.set(key, draft)
      const form = harness.mountForm()
      await kind.open(form)
      // Drops what opening the form has sent, so that only the submission is compared.
      requests = []
      toast.mockClear()
      await kind.send(form)
      await vi.waitUntil(() => !form.submitBusy)
      harness.closeApp(form)
      return [...requests, ...toast.mock.calls.map(([text]) => text)]
    }

    const valueAt = (path: Path): unknown => path.reduce((record: any, part) => record[part], empty)
    // The baseline: an unchanged draft gives one request body and the toast with the refusal.
    const sentForm = await submitDraft(['nothing'], () => {})
    expect(sentForm).toEqual([expect.any(String), '拒绝'])
    // Cuts the last part off each path to get the records: `rows.0.price` gives `rows.0`, and
    // `title` gives the empty string for the form itself, which `filter(Boolean)` turns into an
    // empty path.
    const records = new Set(fieldsIn(empty).map((path) => path.slice(0, -1).join('.')))
    for (const path of records) {
      const lostField = [...path.split('.').filter(Boolean), 'lost']
      expect(await submitDraft(lostField, (record, name) => (record[name] = '旧')), path).toEqual(sentForm)
    }
    for (const path of fieldsIn(empty)) {
      // Submits each field twice, once with its empty value and once removed. Both must send the
      // same and show the same toasts.
      const withEmptyField = await submitDraft(path, (record, name) => (record[name] = valueAt(path)))
      expect(await submitDraft(path, (record, name) => delete record[name]), path.join('.')).toEqual(
        withEmptyField,
      )
    }
  },
)

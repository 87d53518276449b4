import { describe, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as media from '@/platform/media'
import * as storage from '@/platform/storage'
import { ok, refused } from '@/testing/fakeServer'
import { keysUnder, FORM_PREFIXES } from '@/utils/login/userData'
import { forms, type Uploaded } from './support/formKinds'
import { answer, type Form, isAsked, startFormHarness } from './support/formHarness'
import { type KeptKind, keptKinds } from './support/keptKinds'

/** Whatever gets lost between a phone and the server, and whoever writes besides: no word goes without a question. */
describe.each([
  { form: 'a post', kind: forms.post },
  { form: 'an activity', kind: forms.activity },
])('$form', ({ kind }) => {
  test('is as it was left when a change got no reply, one wrote on, and the app ended', async () => {
    const { open, type, read, end, save } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft')
    const changed = await open(form.draftId)
    type(changed, '乙')
    await save(changed, 'saveDraft', 'loses the reply')
    type(changed, '丙')
    end(changed)
    expect(read(await open(form.draftId))).toBe('丙')
    expect(isAsked()).toBe(false)
  })

  test('stays as it was improved from the drafts, though its first save got no reply', async () => {
    const { open, type, read, save, titles, idOf } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft', 'loses the reply')
    const improved = await open(idOf('甲'))
    type(improved, '更好的甲')
    await save(improved, 'saveDraft')
    const next = await open()
    expect(read(next)).toBe('')
    type(next, '乙')
    await save(next, 'saveDraft')
    expect(titles()).toEqual(['更好的甲', '乙'])
  })

  test.each([
    { choice: '用这里的', after: ['平板'] },
    { choice: '保留两份', after: ['手机', '平板'] },
  ])('open on two devices is "$choice" when the second one saves', async ({ choice, after }) => {
    const { open, type, save, titles } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft')
    const [phone, tablet] = [await open(form.draftId), await open(form.draftId)]
    type(phone, '手机')
    await save(phone, 'saveDraft')
    type(tablet, '平板')
    await Promise.all([save(tablet, 'saveDraft'), answer(choice)])
    expect(titles()).toEqual(after)
  })

  test('is there once when the same draft is published on two devices', async () => {
    const { open, type, save, titles } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft')
    const [phone, tablet] = [await open(form.draftId), await open(form.draftId)]
    await save(phone, 'publish')
    await save(tablet, 'publish')
    expect([tablet.draftId, isAsked()]).toEqual([phone.draftId, false])
    expect(titles()).toEqual(['甲 is out'])
  })

  test('is as it was left after a preview, also for whoever begins a new one', async () => {
    const { open, type, read, end, save, titles } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft')
    type(form, '乙')
    end(form)
    const next = await open()
    expect(read(next)).toBe('乙')
    await save(next, 'publish')
    expect(titles()).toEqual(['乙 is out'])
  })

  test('is there once when it is corrected after a publishing that got no reply', async () => {
    const { open, type, save, titles } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'publish', 'loses the reply')
    type(form, '乙')
    await save(form, 'publish')
    expect(titles()).toEqual(['乙 is out'])
  })

  test('is another when it is written over one that may be out, for all that anybody can say', async () => {
    const { open, type, end, save, titles, network } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'publish', 'loses the reply')
    end(form)
    network('loses the request')
    const next = await open()
    type(next, '乙')
    await save(next, 'publish')
    expect(titles()).toEqual(['甲 is out', '乙 is out'])
  })

  test('is a draft when it is kept after a publishing that got no reply', async () => {
    const { open, type, save, titles } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'publish', 'loses the reply')
    await save(form, 'saveDraft')
    expect(titles()).toEqual(['甲'])
  })

  test('that was deleted while it is edited is saved as a new one, if its user wants', async () => {
    const { open, type, read, end, save, titles, remove } = await startFormHarness(kind)
    const form = await open()
    type(form, '甲')
    await save(form, 'saveDraft')
    const changed = await open(form.draftId)
    type(changed, '乙')
    await remove(form.draftId)
    await Promise.all([save(changed, 'saveDraft'), answer('取消')])
    expect(titles()).toEqual([])
    end(changed)

    const next = await open()
    await expect.poll(() => read(next)).toBe('乙')
    await Promise.all([save(next, 'saveDraft'), answer('另存为新的')])
    expect(titles()).toEqual(['乙'])
  })
})

test('words for an activity that was published elsewhere meanwhile come back once it is offline', async () => {
  const { open, type, read, end, save, publish, titles } = await startFormHarness(forms.activity)
  const form = await open()
  type(form, '甲')
  await save(form, 'saveDraft')
  type(form, '乙')
  end(form)
  const changed = (await open(form.draftId)) as Form & { stage: string; takeOffline(): void }
  publish(form.draftId)
  await Promise.all([save(changed, 'saveDraft'), answer('用这里的')])
  expect([read(changed), changed.stage]).toEqual(['甲', 'public'])
  expect(read(await open())).toBe('') // there they could not be sent

  changed.takeOffline()
  changed.onConfirmClick!()
  await expect.poll(() => [read(changed), changed.stage]).toEqual(['乙', 'offline'])
  await save(changed, 'publish')
  expect(titles()).toEqual(['乙 is out'])
})

type Path = string[]

/** Where the fields of a form stand, also those of its nested records and of the rows in its lists. */
function fieldsIn(value: unknown, path: Path = []): Path[] {
  if (Array.isArray(value)) return fieldsIn(value[0], [...path, '0'])
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([name, field]) => [
    [...path, name],
    ...fieldsIn(field, [...path, name]),
  ])
}

test.each(Object.entries(keptKinds))(
  '%s: what an earlier version has kept without a field goes out as if that had not been filled in',
  async (_, kind: KeptKind) => {
    const fill = (form: unknown, _words: string, uploaded: Uploaded) => kind.fill(form, uploaded)
    const phone = await startFormHarness({ page: kind.page, fill, words: () => '' })
    const toast = vi.spyOn(dialogs, 'toast')
    vi.spyOn(media, 'videoFrame').mockResolvedValue('')
    let seen: unknown[] = []
    phone.network(async ({ method, path, body }) => {
      if (method === 'GET') return ok(path.includes('sku') ? [] : { id: 1 })
      seen.push(String(body).replace(/(clientId\W+)\w+/, '$1'))
      return refused(400, '拒绝')
    })

    const first = phone.begin()
    await kind.open(first)
    const empty = kind.empty(first)
    phone.type(first, '')
    await nextTick()
    phone.end(first)
    const [key] = keysUnder(FORM_PREFIXES)
    const whole = storage.get<any>(key)

    /** What is said or sent when the kept form is opened and sent, after `change` of the record that holds this field. */
    async function sent([...path]: Path, change: (record: any, name: string) => void): Promise<unknown[]> {
      const kept = structuredClone(whole)
      const name = path.pop()!
      change(
        path.reduce((record, part) => record[part], kept.typed ?? kept),
        name,
      )
      storage.set(key, kept)
      const form = phone.begin()
      await kind.open(form)
      seen = []
      toast.mockClear()
      await kind.send(form)
      await vi.waitUntil(() => !form.submitBusy)
      phone.end(form)
      return [...seen, ...toast.mock.calls.map(([text]) => text)]
    }

    const valueAt = (path: Path): unknown => path.reduce((record: any, part) => record[part], empty)
    expect(await sent(['nothing'], () => {})).toEqual([expect.any(String), '拒绝'])
    for (const path of fieldsIn(empty)) {
      const emptied = await sent(path, (record, name) => (record[name] = valueAt(path)))
      expect(await sent(path, (record, name) => delete record[name]), path.join('.')).toEqual(emptied)
    }
  },
)

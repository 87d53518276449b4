import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { shownToast } from '@/testing/shown'
import { removeSession, setToken, setUserInfo } from '@/utils/login/session'
import { storedFormMixin } from './storedFormMixin'

const Form = defineComponent({
  mixins: [storedFormMixin('post_lord4')],
  data: () => ({ title: '', images: [] as { path: string; src?: string }[] }),
  methods: {
    localDraftFields: () => ['title', 'images'],

    async loadRecord(): Promise<void> {
      this.title = '旧帖'
    },
  },
  render: () => null,
})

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

const KEY = 'post_local_draft_post_lord4_12'

beforeEach(() => {
  localStorage.clear()
  setUserInfo({ userId: 12 })
})

test('what was typed comes back to the same user, until it is taken out again', async () => {
  await leave('展会见闻')
  const next = await open()
  expect(next.title).toBe('展会见闻')
  next.title = ''
  next.saveLocalDraft()
  expect(storage.get(KEY)).toBeNull()

  await leave('展会见闻')
  setUserInfo({ userId: 13 })
  expect((await open()).title).toBe('')
})

test('what the server has is no draft; what is changed afterwards waits there, not in the next new form', async () => {
  const form = await open()
  form.title = '展会见闻'
  form.saveLocalDraft()
  form.formSaved(7)
  form.saveLocalDraft()
  expect(storage.get(KEY)).toBeNull()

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
  expect((await open(undefined, ['title'], '/form?title=甲')).title).toBe('甲乙')
  expect((await open(undefined, ['title'], '/form?title=丙')).title).toBe('')
})

test('photos that have gone from the device are left out, and the user knows; uploaded ones stay', async () => {
  const kept = await files.keep(new Blob(['x']), 'a.jpg')
  const uploaded = { path: 'blob:gone', src: 'a.jpg' }
  storage.set(KEY, { images: [{ path: kept }, { path: 'blob:gone' }, uploaded] })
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
  end()
  form.saveLocalDraft()
  expect(storage.keys().some((key) => key.startsWith('post_local_draft'))).toBe(isKept)
})

test('without a user record, the login itself names the owner', async () => {
  removeSession()
  setToken('abcdefghijklmnopqrstuvwxyz')
  await leave('展会见闻')
  expect(storage.keys()).toContain('post_local_draft_post_lord4_tabcdefghijklmnopqrstuvwx')
})

test('a full store costs the draft, not the form', async () => {
  const form = await open()
  form.title = '展会见闻'
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('', 'QuotaExceededError')
  })
  expect(() => form.saveLocalDraft()).not.toThrow()
})

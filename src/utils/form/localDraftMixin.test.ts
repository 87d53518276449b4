import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { localDraftMixin } from './localDraftMixin'
import { removeSession, setToken, setUserInfo } from '@/utils/login/session'

const Form = defineComponent({
  mixins: [localDraftMixin],
  data: () => ({ title: '', images: [] as { path: string; src?: string }[], cover: undefined }),
  methods: {
    localDraftKey: () => 'post_lord4',
    localDraftFields: () => ['title', 'images', 'cover'],
  },
  render: () => null,
})

const open = (data: object = {}) => mount(Form, { data: () => data }).vm
const KEY = 'post_local_draft_post_lord4_12'

beforeEach(() => {
  localStorage.clear()
  setUserInfo({ userId: 12 })
})

test('what was typed comes back in the next empty form of the same user', () => {
  open({ title: '展会见闻' }).saveLocalDraft()
  expect(storage.get(KEY)).toEqual({ title: '展会见闻', images: [] })

  const next = open()
  expect(next.restoreLocalDraft()).toBe(true)
  expect(next.title).toBe('展会见闻')

  next.title = ''
  expect(next.restoreLocalDraft()).toBe(false)
  expect(next.title).toBe('')

  setUserInfo({ userId: 13 })
  expect(open().restoreLocalDraft()).toBe(false)
})

test('an emptied form leaves no draft, one that never offered its draft leaves it alone', () => {
  open({ title: '展会见闻' }).saveLocalDraft()
  open().saveLocalDraft()
  expect(storage.get(KEY)).not.toBeNull()

  const form = open()
  form.restoreLocalDraft()
  form.title = ''
  form.saveLocalDraft()
  expect(storage.get(KEY)).toBeNull()
})

test('a form that was sent is not stored again until it starts anew', () => {
  const form = open({ title: '展会见闻' })
  form.saveLocalDraft()
  form.markLocalDraftSubmitted()
  form.saveLocalDraft()
  expect(storage.get(KEY)).toBeNull()

  form.resumeLocalDraftSaving()
  form.saveLocalDraft()
  expect(storage.get(KEY)).not.toBeNull()
})

test('a form that edits a stored record neither reads nor writes drafts', () => {
  storage.set(KEY, { title: '别的' })
  const form = open({ title: '旧帖', _localDraftDisabled: true })
  expect(form.restoreLocalDraft()).toBe(false)
  form.saveLocalDraft()
  expect(storage.get(KEY)).toEqual({ title: '别的' })
})

test('fields that were filled otherwise are skipped', () => {
  storage.set(KEY, JSON.stringify({ title: '草稿' }))
  const form = open({ title: '新标题' })
  expect(form.restoreLocalDraft({ skip: ['title'] })).toBe(false)
  expect(form.title).toBe('新标题')
})

test('photos that have gone from the device are left out, uploaded ones stay', async () => {
  const kept = await files.keep(new Blob(['x']), 'a.jpg')
  const uploaded = { path: 'blob:gone', src: 'a.jpg' }
  storage.set(KEY, { images: [{ path: kept }, { path: 'blob:gone' }, uploaded] })
  const form = open()
  form.restoreLocalDraft()
  expect(form.images).toEqual([{ path: kept }, uploaded])
})

test('the text still belongs to its writer when the session ends meanwhile', () => {
  const form = open({ title: '展会见闻' })
  removeSession()
  form.saveLocalDraft()
  expect(storage.get(KEY)).not.toBeNull()
})

test('without a user record, the login itself names the owner', () => {
  removeSession()
  setToken('abcdefghijklmnopqrstuvwxyz')
  open({ title: '展会见闻' }).saveLocalDraft()
  expect(storage.keys()).toContain('post_local_draft_post_lord4_tabcdefghijklmnopqrstuvwx')
})

test('a full store costs the draft, not the form', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('', 'QuotaExceededError')
  })
  expect(() => open({ title: '展会见闻' }).saveLocalDraft()).not.toThrow()
})

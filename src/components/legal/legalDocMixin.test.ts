/*
 * Runs the legal document mixin in a minimal page against a fake server and the real storage
 * wrapper. The tests cover the three sources of the text (server, cache, built-in) and the rules
 * for when a request may be sent. Time moves only through `setSystemTime`, so the limits are
 * checked to the millisecond.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as storage from '@/platform/storage'
import { fakeServer, type FakeReply, ok } from '@/testing/fakeServer'
import { privacy } from '@/utils/privacy'
import { DAY_MS, MINUTE_MS } from '#shared/durations'
import { LEGAL_DOCS } from './texts'
import { legalDocMixin } from './legalDocMixin'

const WEEK_MS = 7 * DAY_MS
const STORAGE_KEY = 'legal_doc_v1_service'

const builtIn = LEGAL_DOCS.service!
/**
 * The code stays 'service', and an empty array is enough for `blocks`, so the mixin accepts this
 * document.
 */
const newer = { ...builtIn, docTitle: '新的协议', blocks: [] }

const Page = defineComponent({
  mixins: [legalDocMixin],
  methods: { legalDocCode: () => 'service' },
  template: '<h1>{{ legalDoc.docTitle }}</h1>',
})

/**
 * `onLoad` and `onShow` are not hooks of Vue itself, so the load is started here and awaited until
 * its request has ended.
 */
async function openPage() {
  const page = mount(Page)
  await page.vm.loadLegalDoc()
  return page
}

beforeEach(() => {
  localStorage.clear()
  // Timers stay real, so that awaited requests can still finish.
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  privacy.setBrowseMode()
})

test('before the decision about privacy, the built-in text is shown and nothing is requested', async () => {
  privacy.clearAgreed()
  const seen = fakeServer(() => ok(newer))
  const page = await openPage()
  expect(page.text()).toBe(builtIn.docTitle)
  expect(seen).toEqual([])

  // The call before the decision did not count as a fetch, so this one may send its request
  // without waiting ten minutes.
  privacy.setBrowseMode()
  await page.vm.loadLegalDoc()
  expect(seen).toMatchObject([{ path: '/open/legal/doc', query: { code: 'service' } }])
})

test('a newer text from the server is shown and cached for a week', async () => {
  fakeServer(() => ok(newer))
  expect((await openPage()).text()).toBe(newer.docTitle)

  // Each new page starts without a remote document, so from here on the newer text can come only
  // from the cache. It is still valid at an age of exactly seven days, and too old one millisecond
  // later.
  fakeServer(() => 'no reply')
  vi.setSystemTime(Date.now() + WEEK_MS)
  expect((await openPage()).text()).toBe(newer.docTitle)
  vi.setSystemTime(Date.now() + 1)
  expect((await openPage()).text()).toBe(builtIn.docTitle)
})

test.each<{ what: string; reply: FakeReply }>([
  { what: 'nothing', reply: ok() },
  { what: 'another document', reply: ok({ ...newer, code: 'privacy' }) },
  { what: 'a document without blocks', reply: ok({ ...newer, blocks: null }) },
  { what: 'an error', reply: { status: 500 } },
])('an invalid reply is ignored: $what', async ({ reply }) => {
  fakeServer(() => reply)
  expect((await openPage()).text()).toBe(builtIn.docTitle)
  // A rejected reply must not reach the cache either, or later pages would read it.
  expect(storage.get(STORAGE_KEY)).toBeNull()
})

test.each([
  { cached: 'a record as JSON text', value: JSON.stringify({ data: newer }), shown: newer },
  { cached: 'a record without a time', value: { data: newer }, shown: newer },
  { cached: 'damaged text', value: '{"data":', shown: builtIn },
  { cached: 'a record of another form', value: { data: {} }, shown: builtIn },
])('with $cached in the cache, "$shown.docTitle" is shown', async ({ value, shown }) => {
  fakeServer(() => 'no reply')
  storage.set(STORAGE_KEY, value)
  expect((await openPage()).text()).toBe(shown.docTitle)
})

test('the document is requested at most every ten minutes, also after a failure', async () => {
  const seen = fakeServer(() => 'no reply')
  const page = await openPage()
  // The failed request counts too: one millisecond before the limit there is no second one.
  vi.setSystemTime(Date.now() + 10 * MINUTE_MS - 1)
  await page.vm.loadLegalDoc()
  expect(seen).toHaveLength(1)

  vi.setSystemTime(Date.now() + 1)
  await page.vm.loadLegalDoc()
  expect(seen).toHaveLength(2)
})

/*
 * Searches all of the browser's storage for a user's data, before and after she leaves the app in
 * one of several ways. `addUsers` fills the server, `useApp` visits pages until each text in
 * `TRACES` is stored, and an entry of `WAYS` then ends Anna's use of the phone. The order matters:
 * the traces must be shown to exist first, or their absence at the end would prove nothing. The
 * last test writes old storage entries itself and expects the app to remove them when it starts.
 */
import { expect, type Page } from '@playwright/test'
import { VISIBILITY } from '#shared/audience'
import { addChoices } from '../server/db/seed/choices'
import { addContent, addFile, addUser } from '../server/db/seed/insert'
import { deleteAccount } from '../server/services/accounts/deletion'
import { endSessions, startSession } from '../server/services/accounts/sessions'
import { openPrivateChat } from '../server/services/chats/chats'
import { KIND } from '../server/services/content/kinds'
import { hashPassword } from '../server/services/secrets'
import { logInOnPage } from './support/login'
import { cutNetwork, routeNext } from './support/network'
import { type OwnServer, test } from './support/ownServer'
import { photo } from './support/photos'
import { expectToast } from './support/toast'
import { waitForPrecache, waitForServiceWorker } from './support/platform'

// However a user's time on a phone ends, their personal data must be deleted from it.

test.use({ serviceWorkers: 'allow', permissions: ['geolocation'] })

const PASSWORD = 'harbour-7'
/**
 * The ids are long because they are searched for as plain text: a short one such as 1 would also
 * be found in unrelated numbers.
 */
const ANNA = { id: 4711001, phone: '13800004711', nickname: '安娜·岑' }
const BEN = { id: 4711002, phone: '13800004712', nickname: '本·陆' }
/**
 * `TRACES` looks for 48.12, the beginning of this latitude, so a copy rounded to two decimals is
 * found as well.
 */
const MUNICH = { latitude: 48.1212, longitude: 11.5112 }

/** Personal data that the app stores while Anna uses it, by its kind. */
const TRACES = {
  id: '4711001',
  phone: ANNA.phone,
  name: ANNA.nickname,
  position: '48.12',
  'private post': '只给自己看',
  'picture in a list': '_doc/bz_img_cache/',
  conversation: '码头见',
  'typed message': '我晚到',
  draft: '还没写完',
  'own sticker': 'favEmojis',
  'searched word': '榫卯',
}
/**
 * Restricts the lists of what may stay to names that exist in `TRACES`.
 */
type Trace = keyof typeof TRACES

/**
 * Recent searches and stickers belong to the device. The user's id is part of a storage key: for the time of their
 * last visit to the follow feed, whose badge counts the posts since then.
 */
const STAYS_AFTER_LOGOUT: Trace[] = ['id', 'own sticker', 'searched word']

const button = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true })

/** Writes to the app's storage before the app runs. */
async function store(page: Page, values: object): Promise<void> {
  await page.goto('/open/app/config') // the same origin, but without the app
  await page.evaluate((entries) => {
    // Each value is stored as JSON under a prefixed key. A value that is JSON text already, such
    // as `user_info`, is therefore encoded twice; the traces can still be found in it.
    for (const [key, value] of entries) localStorage.setItem(`app:${key}`, JSON.stringify(value))
  }, Object.entries(values))
}

/** Everything that the browser stores, as text, except for the app's own files. */
const storedText = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    // Turns an IndexedDB request, which reports by events, into a promise.
    const resultOf = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error!)
      })
    // `JSON.stringify` writes a `Map` as `{}`, which would hide what it holds. As an array of
    // entries it stays searchable.
    const mapsAsArrays = (_key: string, value: unknown) => (value instanceof Map ? [...value] : value)

    const found: unknown[] = [{ ...localStorage }, { ...sessionStorage }, history.state, document.cookie]
    for (const { name } of await indexedDB.databases()) {
      const database = await resultOf(indexedDB.open(name!))
      for (const store of database.objectStoreNames) {
        const rows = database.transaction(store).objectStore(store)
        // The second request is made as soon as the first has succeeded, while the transaction is
        // still active. Waiting for something else in between would let the transaction end, and
        // the request would fail.
        found.push(await resultOf(rows.getAllKeys()), await resultOf(rows.getAll()))
      }
      // An open connection could block the app from deleting the database later.
      database.close()
    }
    for (const name of await caches.keys()) {
      if (name.startsWith('app-')) continue
      const cache = await caches.open(name)
      for (const request of await cache.keys()) {
        const file = await cache.match(request)
        // The address and the headers are searched as well as the body: the trace of a cached
        // picture is part of its path, not of the image.
        found.push(request.url, [...file!.headers], await file!.text())
      }
    }
    // Adds the names at the top level of the origin's private file system; the contents are not
    // read.
    for await (const name of (await navigator.storage.getDirectory()).keys()) found.push(name)
    return JSON.stringify(found, mapsAsArrays)
  })

/**
 * Returns the names of the traces found, not their texts, so a failed comparison tells which kind
 * of data was left. They are sorted, so the expected lists have to be sorted too.
 */
async function tracesOn(page: Page): Promise<string[]> {
  const text = await storedText(page)
  return Object.entries(TRACES)
    .filter(([, trace]) => text.includes(trace))
    .map(([name]) => name)
    .sort()
}

async function addUsers({ context }: OwnServer): Promise<void> {
  addChoices(context)
  const password = await hashPassword(PASSWORD)
  for (const person of [ANNA, BEN]) addUser(context, { ...person, password })
  const picture = addFile(context, ANNA.id, 'anna.jpg', (await photo(600, 400)).buffer)
  const post = { kind: KIND.picturePost, user_id: ANNA.id, title: TRACES['private post'], imgs: picture }
  // Nobody but Anna may see this post, which makes its title personal data.
  addContent(context, { ...post, power: VISIBILITY.author })
  const chat_id = openPrivateChat(context, ANNA.id, BEN.id)
  const message = { chat_id, user_id: BEN.id, type: 0, content: TRACES.conversation, created_at: Date.now() }
  context.db.insert('messages', message)
}

/**
 * The latitude that the server has for a user. Callers poll it, because the app sends and deletes
 * the position in its own time.
 */
const positionOf = ({ id }: { id: number }, { context }: OwnServer) =>
  context.db.value('SELECT lat FROM users WHERE id = ?', id)

/** Logs Anna in and uses the app until it has stored all `TRACES`. */
async function useApp(page: Page, server: OwnServer): Promise<void> {
  const user = { userId: ANNA.id, phone: ANNA.phone, nickname: ANNA.nickname }
  // Starts the session on the server and hands its token to the app through the storage, which
  // spares a visit to the login page.
  const login = { token: startSession(server.context, ANNA.id), user_info: JSON.stringify(user) }
  await store(page, { ...login, privacy_mode_v: 'agreed', has_shown_guide: true })
  await page.goto('/')
  await waitForServiceWorker(page)

  await page.context().setGeolocation(MUNICH)
  await page.goto('/#/pages/post/card_yu')
  // Proves that the server has the position, so that finding null after Anna has left means it was
  // deleted.
  await expect.poll(() => positionOf(ANNA, server)).toBe(MUNICH.latitude)
  await page.goto('/#/pages/index/nearby')
  // The search may find nothing: what the phone remembers is the word itself.
  await page.goto('/#/pages/index/search_list?keyword=' + TRACES['searched word'])
  await expect(page.getByText('未找到相关结果')).toBeVisible()
  await page.goto('/#/pages/mine/mine')
  await expect(page.getByText(TRACES['private post']).filter({ visible: true })).toBeVisible()

  await page.goto('/#/pages/post/post_wenda1')
  // The question is left without being sent, so that a draft of it remains.
  await page.getByRole('textbox').first().fill(TRACES.draft)
  await page.goto('/#/pages/messages/messages')
  await page.getByText(TRACES.conversation).tap()
  await page.getByRole('button', { name: '表情' }).tap()
  await page.getByRole('tab', { name: '收藏' }).tap()
  // The wait starts before the tap, as an event fired earlier than the wait would be missed.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '添加表情' }).tap()
  await (await chooser).setFiles(await photo(100, 100))
  await expect(button(page, '自定义')).toBeVisible()
  // Typed but never sent; leaving the chat must keep the text for later.
  await page.getByPlaceholder('发送消息').fill(TRACES['typed message'])
  await page.goBack()
}

/**
 * `stays` is compared for equality: the test fails if more is left than listed, and also if a
 * listed trace is gone.
 */
const WAYS: { way: string; leave: (page: Page, server: OwnServer) => Promise<void>; stays: Trace[] }[] = [
  {
    way: 'a logout',
    async leave(page) {
      await page.goto('/#/pages/mine/more')
      await button(page, '退出登录').tap()
      await page.getByRole('alertdialog').getByRole('button', { name: '退出登录' }).tap()
      await expect(page).toHaveURL(/index\/index$/)
    },
    stays: STAYS_AFTER_LOGOUT,
  },
  {
    way: 'a login by another user',
    async leave(page, { context }) {
      // Anna's session ends on the server while her data is still on the phone. Once Ben has
      // logged in, it must be gone.
      endSessions(context, ANNA.id)
      await page.goto('/#/pages/login/login')
      await logInOnPage(page, BEN.phone, PASSWORD)
      await expect(page).toHaveURL(/index\/index$/)
    },
    stays: STAYS_AFTER_LOGOUT,
  },
  {
    way: 'withdrawing consent',
    /** Offline: the server gets the logout later. */
    async leave(page) {
      // Offline, the app can load its remaining files only from the service worker's cache, so
      // that has to be complete before the network is cut.
      await waitForPrecache(page)
      await page.goto('/#/pages/privacy/manage')
      const reconnect = await cutNetwork(page)
      await button(page, '撤回隐私政策授权').tap()
      await page.getByRole('alertdialog').getByRole('button', { name: '确认撤回' }).tap()
      await expect(page.getByRole('heading', { name: '欢迎使用柏舟' })).toBeVisible()
      await reconnect()
    },
    stays: [],
  },
  {
    way: 'closing the account',
    async leave(page) {
      await page.goto('/#/pages/mine/zhuxiao')
      await page.getByRole('checkbox').tap()
      await page.getByRole('contentinfo').getByRole('button', { name: '确认注销' }).tap()
      await page.getByRole('alertdialog').getByRole('button', { name: '确认注销' }).tap()
      await expect(page).toHaveURL(/index\/index$/)
    },
    stays: [],
  },
  {
    way: 'closing the account on another phone',
    async leave(page, { context }) {
      // The account is closed through a second session, so this phone has to find out by itself,
      // after the reload.
      await deleteAccount(context, ANNA.id, true, startSession(context, ANNA.id))
      await page.reload()
      await expectToast(page, '账号已注销')
    },
    stays: [],
  },
]

for (const { way, leave, stays } of WAYS)
  test(`${way} deletes the user's data on the phone and their position on the server`, async ({
    page,
    server,
  }) => {
    await addUsers(server)
    await useApp(page, server)
    await expect.poll(() => tracesOn(page)).toEqual(Object.keys(TRACES).sort())

    // A reply that arrives after the user has left must not be stored.
    let release!: () => void
    // The callback of a promise runs at once, so `release` is set before anything uses it; the `!`
    // in its declaration tells TypeScript so.
    const released = new Promise<void>((resolve) => (release = resolve))
    await routeNext(page, '**/open/chat/sessions*', async (route) => {
      const response = await route.fetch()
      await released
      await route.fulfill({ response }).catch(() => {}) // the page may be closed
    })
    // Anna must not leave before the request is out: the reply held back has to be one that was
    // asked for during her session. It is let through only after `leave` has finished.
    const requested = page.waitForRequest('**/open/chat/sessions*')
    await page.reload()
    await requested

    await leave(page, server)
    release()
    await expect.poll(() => tracesOn(page)).toEqual([...stays].sort())
    await expect.poll(() => positionOf(ANNA, server)).toBeNull()
  })

test('an update deletes data that earlier versions kept after the user withdrew consent', async ({
  page,
}) => {
  const picture = 'bz_img_cache/3772q3_3.jpg'
  const place = { latitude: 48.1212, longitude: 11.5112, ts: Date.now() }
  // Entries as left on a phone without consent: `privacy_mode_v` is missing, unlike in `useApp`.
  await store(page, {
    location_cache_v1: JSON.stringify({ coords: { gcj02: place } }),
    bz_img_cache_index_v1: JSON.stringify({ 'a.jpg': { f: '3772q3_3.jpg', t: 1, s: 1 } }),
    [`file:_doc/${picture}`]: 1,
    bz_offline_cache_messages: JSON.stringify({ v: 1, ts: Date.now(), payload: [TRACES.conversation] }),
    bzj_search_history: [TRACES['searched word']],
    favEmojis: [{ url: 'a.jpg' }],
  })
  await page.evaluate(async (path) => {
    await (await caches.open('documents')).put(`/_doc/${path}`, new Response('picture'))
  }, picture)
  // The five are the position, the picture, the conversation, the searched word and the sticker.
  expect(await tracesOn(page)).toHaveLength(5)
  await page.goto('/')
  await expect.poll(() => tracesOn(page)).toEqual([])
})

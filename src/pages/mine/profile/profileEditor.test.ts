/*
 * Tests the profile editors for texts, username and tags when replies are late, refused or
 * outdated. Most tests hold back the profile with `open`, edit meanwhile, and then look at the
 * bodies of the POST requests. The tests with `openBio` mount the editor twice to see which text
 * survives in between.
 */
import { flushPromises, mount, shallowMount } from '@vue/test-utils'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { urlsOfOpenPages, startEmptyApp } from '@/testing/app'
import { fakeServer, type FakeReply, deferredReply, ok, refused } from '@/testing/fakeServer'
import { isLoggedIn, removeSession, setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import TagsEditor from '../edit_biaoqian.vue'
import UsernameEditor from '../edit_id.vue'
import BioEditor from '../edit_jianjie.vue'

const STORED = { bio: '观展', company: '拾光', tags: ['咖啡', '骑行'] }

/** Options to mount an editor with its field. */
const EDITOR = {
  directives: { focus: {} },
  stubs: { ScrollPage: { template: '<div><slot name="bar-end" /><slot /></div>' } },
}

beforeAll(() => startEmptyApp(['pages/index/index', 'pages/mine/edit']))

beforeEach(() => {
  // Texts left unfinished by one test would otherwise show up in the next.
  localStorage.clear()
  privacy.markAgreed()
  setToken('t')
  setUserInfo({ id: 1 })
  // Some tests refuse requests on purpose; this keeps their errors out of the output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/** Mounts an editor whose profile loads when the test calls `give`. */
function open<Editor extends typeof BioEditor | typeof TagsEditor>(editor: Editor, answer = ok()) {
  // The profile request stays pending until the test calls `give`; other requests get `answer` at
  // once.
  const profile = deferredReply<FakeReply>()
  const seen = fakeServer(({ path }) => (path === '/open/mine/profile' ? profile.reply : answer))
  const { vm } = shallowMount(editor as typeof TagsEditor)
  // A function, so that it reads the requests made up to the moment of the call.
  const saved = () => seen.filter(({ method }) => method === 'POST').map(({ body }) => JSON.parse(body))
  return { vm, saved, loaded: vm.loadProfile(), give: profile.give }
}

test('a profile that loads late keeps the typed text, and only that is sent', async () => {
  const { vm, saved, loaded, give } = open(BioEditor)
  vm.touch({ bio: ' 逛展 ' })
  give(ok(STORED))
  await loaded
  // The typed text wins over the stored one, spaces included, while the untouched company is
  // filled in. The spaces go only when the text is sent.
  expect(vm.draft).toMatchObject({ bio: ' 逛展 ', company: '拾光' })
  await vm.saveProfile()
  expect(saved()).toEqual([{ bio: '逛展' }])
})

// In the first row, "观展 " equals the stored text once trimmed. In the second, the profile failed
// to load and nothing was typed.
test.each([
  { profile: ok(STORED), touched: { bio: '观展 ' } },
  { profile: refused(500, '稍后再试'), touched: {} },
])('sends nothing if nothing has changed: $profile', async ({ profile, touched }) => {
  const { vm, saved, loaded, give } = open(BioEditor)
  give(profile)
  await loaded
  vm.touch(touched)
  await vm.saveProfile()
  expect(saved()).toEqual([])
})

test('without a profile, the editor stays open and shows the error', async () => {
  // Starts from one known page, so the last check can tell that saving led nowhere else.
  await navigation.relaunch('/pages/index/index')
  const toast = vi.spyOn(dialogs, 'toast')
  const { vm, loaded, give } = open(BioEditor)
  give(refused(500, '稍后再试'))
  await loaded
  await vm.saveProfile()
  expect(toast).toHaveBeenCalledWith('资料加载失败，请稍后重试')
  expect(urlsOfOpenPages()).toEqual(['/pages/index/index'])
})

test('a username that was available is shown as taken after the server rejects it', async () => {
  let isTaken = false
  fakeServer(({ path, method }) => {
    // Answers the availability check by the current value of `isTaken`, so the same name can first
    // be free and later taken.
    if (path.endsWith('checkUsername')) return ok({ exists: isTaken })
    return method === 'POST' ? refused(409, '该柏舟号已被占用') : ok({ username: 'old_name' })
  })
  const page = mount(UsernameEditor, {
    global: EDITOR,
  })
  await page.vm.loadProfile()
  await page.get('input').setValue('new_name')
  await vi.waitFor(() => expect(page.get('[role="status"]').text()).toBe('可用'))
  // From here on the name belongs to someone else: the POST is refused anyway, and a new check
  // reports it as taken.
  isTaken = true
  await page.get('.save').trigger('click')
  await flushPromises()
  // The status has to change without further typing, so the rejection itself must update it.
  await vi.waitFor(() => expect(page.get('[role="status"]').text()).toBe('已被占用'))
})

test('a change can be sent again after a rejection, but not after a success', async () => {
  const rejected = open(BioEditor, refused(400, '内容含有敏感词'))
  rejected.vm.touch({ bio: '逛展' })
  for (let tap = 0; tap < 2; tap++) await rejected.vm.saveProfile()
  expect(rejected.saved()).toHaveLength(2)

  // The profile never arrives in this test, so saving a typed text must not wait for it.
  const { vm, saved } = open(BioEditor)
  vm.touch({ bio: '逛展' })
  for (let tap = 0; tap < 2; tap++) await vm.saveProfile()
  expect(saved()).toHaveLength(1)
})

/** Opens the editor and waits until it shows the stored text, or an unfinished one. */
async function openBio(bio: string) {
  // Each call sets up a new server, so a second opening can return a different stored text.
  fakeServer(() => ok({ ...STORED, bio }))
  const page = mount(BioEditor, { global: EDITOR })
  await page.vm.loadProfile()
  await flushPromises()
  const field = page.get('textarea')
  return { page, type: (text: string) => field.setValue(text), text: () => field.element.value }
}

// An unfinished text returns only while the stored text is the one it was based on. With "布展" on
// the server instead of "观展", the newer text is shown, and going back discards the unfinished one.
test.each([
  { end: 'the app is closed', leave: () => {}, bio: '观展', shown: '逛展，也' },
  {
    end: 'the session expires',
    leave: () => removeSession({ expired: true }),
    bio: '观展',
    shown: '逛展，也',
  },
  {
    end: 'the app is closed, and another phone saves a newer text',
    leave: () => {},
    bio: '布展',
    shown: '布展',
  },
  { end: 'the user goes back', isClosed: true, leave: () => {}, bio: '观展', shown: '观展' },
])('when $end, the editor next shows "$shown"', async ({ leave, isClosed, bio, shown }) => {
  const { page, type } = await openBio('观展')
  await type('逛展，也')
  leave()
  // An app that is closed gets no chance to unmount, so in those cases the first page is simply
  // left mounted.
  if (isClosed || !isLoggedIn()) page.unmount()
  // Logs in again as the same user, which matters for the case of the expired session.
  setToken('t')
  setUserInfo({ id: 1 })
  expect((await openBio(bio)).text()).toBe(shown)
})

test('tags added before the profile has loaded are saved after the stored ones', async () => {
  const { vm, saved, give } = open(TagsEditor)
  vm.addTag('摄影')
  vm.addTag('骑行')
  // Called before the profile arrives: the save has to wait for it, or the stored tags would be
  // lost. "骑行" is already stored and appears only once.
  const save = vm.save()
  give(ok(STORED))
  await save
  expect(saved()).toEqual([{ tags: ['咖啡', '骑行', '摄影'] }])
})

test('keeps tags that another phone has saved meanwhile', async () => {
  const { vm, loaded, give } = open(TagsEditor)
  give(ok(STORED))
  await loaded
  vm.addTag('摄影')
  vm.removeTag('骑行')
  // Replaces the server, so the save meets a list that has gained "露营" since loading. The user's
  // edits are applied to that list: "骑行" goes and "摄影" is added at the end.
  const seen = fakeServer(() => ok({ ...STORED, tags: ['咖啡', '骑行', '露营'] }))
  await vm.save()
  expect(JSON.parse(seen.at(-1)!.body)).toEqual({ tags: ['咖啡', '露营', '摄影'] })
})

test('sends no outdated tags if the current ones fail to load', async () => {
  const { vm, loaded, give } = open(TagsEditor)
  give(ok(STORED))
  await loaded
  vm.addTag('摄影')
  // Only GET is refused and a POST would succeed, so its absence shows that the editor itself held
  // the tags back.
  const seen = fakeServer(({ method }) => (method === 'GET' ? refused(500, '稍后再试') : ok()))
  await vm.save()
  expect(seen.map(({ method }) => method)).not.toContain('POST')
})

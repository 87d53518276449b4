/*
 * Exercises keepOrderDraft through a small mounted form whose watcher stores what is typed, while
 * the dialogs are mocked. Opening the form again mounts a further instance, so typed text and an
 * unanswered clientId reach it through storage. The sender records the id that it is handed, which
 * shows whether an earlier one was repeated or a new one used.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as storage from '@/platform/storage'
import { fakeServer, ok } from '@/testing/fakeServer'
import { auth } from '@/utils/auth'
import { setUserInfo } from '@/utils/login/session'
import { http } from '@/utils/request'
import { privacy } from '@/utils/privacy'
import { DAY_MS } from '#shared/durations'
import { keepOrderDraft, type OrderDraft } from './orderDraft'

vi.mock('@/platform/dialogs')

const [hasArrived, show] = [vi.fn(async (_clientId: string) => false), vi.fn()]

const Form = defineComponent({
  data: () => ({ people: [{ card: '' }], draft: undefined as OrderDraft | undefined }),
  created() {
    // Called in created, when data already holds its initial values: keepOrderDraft remembers
    // these as the empty form before it restores a stored draft.
    this.draft = keepOrderDraft(this, {
      name: 'product_1',
      fields: { people: [{ card: '' }] },
      hasArrived,
      show,
    })
  },
  template: '<p />',
})

/** Opens the form as after a restart of the app. */
async function open() {
  const { vm } = mount(Form)
  // Lets the question about an earlier order finish, from hasArrived to the answer of the mocked
  // modal.
  await flushPromises()
  const clientIds: string[] = []
  return {
    card: () => vm.people[0].card,
    async type(card: string) {
      vm.people[0].card = card
      await flushPromises()
    },
    /** Resolves with the `clientId` that is sent. */
    async send(clientId: string, isLost = false) {
      const reply = async (id: string) => (clientIds.push(id), isLost ? Promise.reject(new Error()) : 'done')
      // A lost reply is thrown on to the caller, with the id still stored. It is swallowed here so
      // that a test can go on and reopen the form.
      await vm.draft!.send(clientId, reply).catch(() => {})
      return clientIds.at(-1)
    },
  }
}

const draftKeys = () => storage.keys().filter((key) => key.startsWith('typed_order_'))

beforeEach(() => {
  localStorage.clear()
  hasArrived.mockResolvedValue(false)
  vi.useRealTimers()
  setUserInfo({ userId: 1 })
})

test('a draft survives a restart until the order arrives or the form is emptied', async () => {
  await (await open()).type('E1')
  const again = await open()
  expect(again.card()).toBe('E1')
  await again.type('')
  expect(draftKeys()).toEqual([])

  await again.type('E2')
  await again.send('a')
  expect(draftKeys()).toEqual([])
  expect((await open()).card()).toBe('')
})

test('after a lost reply, a changed form is still sent with the same clientId; the next order gets its own', async () => {
  const first = await open()
  await first.type('E1')
  expect(await first.send('a', true)).toBe('a')

  const again = await open()
  expect(hasArrived).toHaveBeenCalledWith('a')
  expect(dialogs.modal).not.toHaveBeenCalled() // the order never arrived, or was cancelled meanwhile
  await again.type('E2')
  // The stored "a" wins over "b". Its reply clears the key, so the following order goes out under
  // its own "c".
  expect([await again.send('b'), await again.send('c')]).toEqual(['a', 'c'])
})

test('a lost reply is retried without an error message', async () => {
  privacy.markAgreed()
  // One reply is for the get, then a lost and a successful one for the post. The list being empty
  // afterwards proves that the post was repeated.
  const replies = [ok(), 'no reply' as const, ok()]
  fakeServer(() => replies.shift()!)
  await http.get('/any') // writes are only retried once the server has replied
  hasArrived.mockResolvedValue(true)
  await mount(Form).vm.draft!.send('a', (clientId) => http.post('/order', { clientId }))
  expect(replies).toEqual([])
  expect(dialogs.toast).not.toHaveBeenCalled()
})

test.each([
  { choice: 'views it', confirmed: true, card: '', shown: 1, clientId: 'b' },
  { choice: 'fills in another one', confirmed: false, card: 'E1', shown: 0, clientId: 'b' },
  { choice: 'dismisses the question', isDismissed: true, card: 'E1', shown: 0, clientId: 'a' },
])(
  'a user who returns after a lost reply is asked about the order and $choice',
  async ({ card, shown, clientId, ...answer }) => {
    const first = await open()
    await first.type('E1')
    await first.send('a', true)
    hasArrived.mockResolvedValue(true)
    vi.mocked(dialogs.modal).mockResolvedValue({ confirmed: false, text: '', ...answer })

    const again = await open()
    expect([again.card(), show.mock.calls.length]).toEqual([card, shown])
    // Dismissing the question keeps sentAs, so "a" is repeated although "b" is passed. Both other
    // answers clear it first.
    expect(await again.send('b')).toBe(clientId)
  },
)

test('a draft belongs to its user and expires after a day; guests leave none', async () => {
  const form = await open()
  await form.type('E1')
  setUserInfo({ userId: 2 })
  expect((await open()).card()).toBe('')

  setUserInfo({ userId: 1 })
  // Only Date is faked, so that flushPromises still runs on real timers.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + DAY_MS })
  expect((await open()).card()).toBe('')
  expect(draftKeys()).toEqual([])

  await form.type('E2')
  // The draft with E2 has to go with the login. E3 then finds no owner, so saveDraft writes
  // nothing.
  auth.clearLocalAuth()
  await form.type('E3')
  expect(draftKeys()).toEqual([])
})

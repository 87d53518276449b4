import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { mount, type VueWrapper } from '@vue/test-utils'
import { tsImport } from 'tsx/esm/api'
import { afterAll, vi } from 'vitest'
import { h, nextTick } from 'vue'
import { fakeServer, type FakeReply, type SeenRequest } from '@/testing/fakeServer'
import { dialogButton, openDialogs } from '@/testing/shown'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import { MINUTE_MS } from '#shared/durations'
import type * as app from '../../server/app'
import type * as insert from '../../server/db/seed/insert'
import type * as sessions from '../../server/services/accounts/sessions'
import type { ContentRow } from '../../server/services/content/content'
import type * as saveVersions from '../../server/services/content/saveVersions'
import { CHOICES, type FormKind } from './formKinds'

/** The members of a form page that the tests use. */
export interface Form {
  draftId: number
  openForm(id?: string): Promise<void>
  loadStored(): Promise<void>
  saveLocalDraft?(): void
  saveDraft(): Promise<void>
  publish(): Promise<void>
  /** Only in forms that ask before publishing. */
  onConfirmClick?(): void
  submitBusy: boolean
  loading: boolean
  loadFailed: boolean
  /** Only in forms whose entry must go offline before it can be changed. */
  isLocked?: boolean
  saves: { last?: object }
  localDraftId: string
  draftStore?: { endSending(id: string): void }
  $options: { onUnload?: (() => void)[] }
}

/** An entry on the server, as its author sees it. */
export interface Entry {
  id: number
  /** Includes unpublished changes. */
  title: string
  /** Also true during a review. */
  isPublished: boolean
}

/** Stubs for the layouts, whose editors provide the form's text. */
const stubs = {
  PostFormLayout: {
    inheritAttrs: false,
    render: ({ $slots }: { $slots: Record<string, () => unknown> }) => h('div', $slots.default!() as []),
  },
  PostTextFields: {
    props: ['content'],
    methods: {
      syncContent(this: { content: string }): string {
        return this.content
      },
    },
    render: () => null,
  },
  ListingFormLayout: {
    props: ['page'],
    methods: {
      syncContent(this: { page: { form: { content: string } } }): string {
        return this.page.form.content
      },
    },
    render: () => h('div'),
  },
}

/** Merges the hooks of a page and its mixins, like the app. */
const config = {
  optionMergeStrategies: { onUnload: (to: unknown, from: unknown) => [to ?? [], from ?? []].flat() },
}

type ServerModules = typeof app & typeof insert & typeof saveVersions & typeof sessions

/** Imports the server with `tsImport`, since Vite would transform its modules for a browser. */
async function startServer() {
  const here = pathToFileURL(resolve('server/app.ts')).href
  const files = [
    './app.ts',
    './db/seed/insert.ts',
    './services/accounts/sessions.ts',
    './services/content/saveVersions.ts',
  ]
  const serverModules: ServerModules = Object.assign(
    {},
    ...(await Promise.all(files.map((file) => tsImport(file, here)))),
  )
  const dataDir = mkdtempSync(join(tmpdir(), 'forms-'))
  const clock = { now: Date.now() }
  const running = await serverModules.openServer({
    dataDir,
    appDir: join(dataDir, 'app'),
    now: () => clock.now,
  })
  afterAll(async () => {
    await running.app.close()
    rmSync(dataDir, { recursive: true, force: true })
  })
  const { context } = running
  for (const choice of CHOICES) context.db.insert('dics', choice)
  const userId = serverModules.addUser(context) // the app's modules are loaded once, for one user
  const token = serverModules.startSession(context, userId)
  const upload = (name: string): string =>
    `http://localhost:80/files/${serverModules.addFile(context, userId, name, Buffer.from(name))}`
  return { ...running, ...serverModules, clock, userId, token, upload }
}

export const serverReady = startServer()

export interface Request extends SeenRequest {
  send(): Promise<FakeReply>
}

type Network = (request: Request) => Promise<FakeReply | 'no reply'>

const networks = {
  works: ({ send }) => send(),
  'loses the reply': ({ send }) => send().then(() => 'no reply'),
  'loses the request': async () => 'no reply',
} satisfies Record<string, Network>

/** Test harness: mounts forms that use the real server, on a new phone and without entries. */
export async function startFormHarness({ page, fill, readTitle, states }: FormKind) {
  const { app, context, clock, userId, token, upload, isPublicOrInReview } = await serverReady
  const { db } = context
  const uploads = { picture: upload(`${clock.now}.jpg`), video: upload(`${clock.now}.mp4`) }
  const advanceClock = (ms: number): void => void (clock.now += ms)
  const deleteEntry = (id = 0): void =>
    void db.run('UPDATE content SET deleted_at = ? WHERE ? IN (0, id)', clock.now, id)
  advanceClock(MINUTE_MS) // resets the rate limits
  deleteEntry()
  localStorage.clear()
  privacy.markAgreed()
  setUserInfo({ userId })
  setToken(token)

  let network: Network = networks.works
  fakeServer((request) => {
    const { method, path, query, headers, body } = request
    const url = `${path}?${new URLSearchParams(query)}`
    const payload = body === null ? undefined : String(body)
    const send = async (): Promise<FakeReply> => {
      const reply = await app.inject({ method: method as 'GET', url, headers, payload })
      return { status: reply.statusCode, body: reply.body }
    }
    return network({ ...request, send })
  })

  const wrappers = new Map<Form, VueWrapper>()
  function mountForm(): Form {
    const global = { stubs, config, mocks: { $page: { route: '' } } }
    const wrapper = mount(page, { shallow: true, global })
    const form = wrapper.vm as unknown as Form
    wrappers.set(form, wrapper)
    return form
  }

  const entries = (): Entry[] =>
    db
      .all<ContentRow & { edited: string | null }>(
        `SELECT c.*, e.row ->> 'title' AS edited FROM content c LEFT JOIN edits e ON e.content_id = c.id
         WHERE deleted_at IS NULL ORDER BY c.id`,
      )
      .map((entry) => ({
        id: entry.id,
        title: entry.edited ?? entry.title,
        isPublished: isPublicOrInReview(entry),
      }))
  const setStatus = (id: number, state: 'public' | 'offline'): void =>
    void (states && db.run('UPDATE content SET status = ? WHERE id = ?', states[state], id))

  return {
    advanceClock,
    /** Mounts a form without loading anything. */
    mountForm,
    /** Opens an entry or, without an id, a new form. */
    async open(id?: number): Promise<Form> {
      const form = mountForm()
      await form.openForm(id ? `${id}` : undefined)
      return form
    },
    /** Also saves the local draft at once, without the debounce. */
    type(form: Form, text: string): void {
      fill(form, text, uploads)
      form.saveLocalDraft?.()
    },
    read: (form: Form) => readTitle(form),
    /** Requests of a closed page continue. */
    leavePage(form: Form): void {
      form.$options.onUnload?.forEach((hook) => hook.call(form))
      wrappers.get(form)!.unmount()
    },
    /** A closed app saves no more drafts, and forgets which requests were pending. */
    closeApp(form: Form): void {
      form.saveLocalDraft = () => {}
      form.draftStore?.endSending(form.localDraftId)
      wrappers.get(form)!.unmount()
    },
    async save(
      form: Form,
      action: 'publish' | 'saveDraft',
      networkState: keyof typeof networks = 'works',
    ): Promise<void> {
      network = networks[networkState]
      await nextTick() // users tap after the form has rendered
      void form[action]()
      form.onConfirmClick?.()
      await vi.waitUntil(() => !form.submitBusy)
      network = networks.works
    },
    network: (state: keyof typeof networks | Network) =>
      void (network = typeof state === 'string' ? networks[state] : state),
    entries,
    titles: () => entries().map(({ title, isPublished }) => `${title}${isPublished ? ' (published)' : ''}`),
    idOf: (title: string) => entries().find((entry) => entry.title === title)!.id,
    deleteEntry,
    /** Publishes an entry from a list on another device, or as a reviewer. */
    publish: (id: number) => setStatus(id, 'public'),
    takeOffline: (id: number) => setStatus(id, 'offline'),
  }
}

/** Waits for a dialog and taps one of its buttons. */
export async function answerDialog(text: string): Promise<void> {
  const button = await vi.waitUntil(() => dialogButton(text))
  button.click()
}

export const isDialogOpen = (): boolean => openDialogs().length > 0

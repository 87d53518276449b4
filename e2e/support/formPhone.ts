import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { mount } from '@vue/test-utils'
import { tsImport } from 'tsx/esm/api'
import { afterAll, vi } from 'vitest'
import { type Component, h, nextTick } from 'vue'
import { fakeServer } from '@/testing/fakeServer'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import type * as app from '../../server/app'
import type * as insert from '../../server/db/seed/insert'
import type * as sessions from '../../server/services/accounts/sessions'

/** What the tests do with a form; its page has more. */
export interface Form {
  draftId: number
  openForm(id?: string): Promise<void>
  saveLocalDraft(): void
  saveDraft(): Promise<void>
  publish(): Promise<void>
  /** Of those that ask before they publish. */
  onConfirmClick?(): void
  submitBusy: boolean
}

/** How one kind of form is filled in, and what is read of it. */
export interface FormKind {
  page: Component
  fill(form: any, words: string, picture: string): void
  words(form: any): string
}

/** The frames bring editors, which have to give their text. */
const stubs = {
  PostFormFrame: {
    inheritAttrs: false,
    render: ({ $slots }: { $slots: Record<string, () => unknown> }) => h('div', $slots.default!() as []),
  },
  PostWords: {
    props: ['content'],
    methods: {
      syncContent(this: { content: string }): string {
        return this.content
      },
    },
    render: () => null,
  },
  ListingFrame: {
    props: ['page'],
    methods: {
      syncContent(this: { page: { form: { content: string } } }): string {
        return this.page.form.content
      },
    },
    render: () => h('div'),
  },
}

/** Of activities. */
export const CATEGORY = 900

type Server = typeof app & typeof insert & typeof sessions

/** As Node runs it: Vite would take its files for those of a website. */
async function startServer() {
  const here = pathToFileURL(resolve('server/app.ts')).href
  const files = ['./app.ts', './db/seed/insert.ts', './services/accounts/sessions.ts']
  const server: Server = Object.assign({}, ...(await Promise.all(files.map((file) => tsImport(file, here)))))
  const dataDir = mkdtempSync(join(tmpdir(), 'forms-'))
  const clock = { now: Date.now() }
  const running = await server.buildApp({ dataDir, appDir: join(dataDir, 'app'), now: () => clock.now })
  afterAll(async () => {
    await running.app.close()
    rmSync(dataDir, { recursive: true, force: true })
  })
  const { context } = running
  context.db.insert('dics', { id: CATEGORY, type: 8, name: '聚餐' })
  const userId = server.addUser(context) // a run of the app belongs to one user
  const token = server.startSession(context, userId)
  const picture = server.addFile(context, userId, 'hall.jpg', Buffer.from('x'))
  return { ...running, clock, userId, token, picture: `http://localhost:80/files/${picture}` }
}

const starting = startServer()

type Network = 'works' | 'loses the reply' | 'loses the request'

/** A phone that was not used yet. Its forms run as in the app, in front of the real server. */
export async function startPhone({ page, fill, words }: FormKind) {
  const { app, context, clock, userId, token, picture } = await starting
  clock.now += 60_000 // so much is written in a minute
  const remove = (id = 0): void =>
    void context.db.run('UPDATE content SET deleted_at = ? WHERE ? IN (0, id)', clock.now, id)
  remove()
  localStorage.clear()
  privacy.markAgreed()
  setUserInfo({ userId })
  setToken(token)

  let network: Network = 'works'
  fakeServer(async ({ method, path, query, headers, body }) => {
    if (network === 'loses the request') return 'no reply'
    const url = `${path}?${new URLSearchParams(query)}`
    const payload = body === null ? undefined : String(body)
    const reply = await app.inject({ method: method as 'GET', url, headers, payload })
    return network === 'works' ? { status: reply.statusCode, body: reply.body } : 'no reply'
  })
  const entries = () =>
    context.db.all<{ id: number; title: string; public: number }>(
      'SELECT id, title, public FROM content WHERE deleted_at IS NULL ORDER BY id',
    )

  return {
    /** From ⊕, or over an entry. */
    async open(id?: number): Promise<Form> {
      const form = mount(page, { shallow: true, global: { stubs } }).vm as unknown as Form
      await form.openForm(id ? `${id}` : undefined)
      return form
    },
    type: (form: Form, text: string) => fill(form, text, picture),
    read: (form: Form) => words(form),
    /** The app ends. What was typed is kept a moment after the last key. */
    end: (form: Form) => form.saveLocalDraft(),
    async save(form: Form, how: 'publish' | 'saveDraft', over: Network = 'works'): Promise<void> {
      network = over
      await nextTick() // nobody taps so soon
      void form[how]()
      form.onConfirmClick?.()
      await vi.waitUntil(() => !form.submitBusy)
      network = 'works'
    },
    network: (state: Network) => void (network = state),
    entries: () => entries().map((entry) => `${entry.title}${entry.public ? ' is out' : ''}`),
    idOf: (title: string) => entries().find((entry) => entry.title === title)!.id,
    remove,
    /** As from a list on another device. */
    publish: (id: number): void =>
      void context.db.run('UPDATE content SET status = CASE kind WHEN 50 THEN 1 ELSE 5 END WHERE id = ?', id),
  }
}

const buttons = (): HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>('[role="alertdialog"] button'),
]

/** Taps a button of the question that comes up. */
export async function answer(text: string): Promise<void> {
  const button = await vi.waitUntil(() => buttons().find((button) => button.textContent?.trim() === text))
  button.click()
}

export const isAsked = (): boolean => buttons().length > 0

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { onTestFinished } from 'vitest'
import { buildApp } from './app'
import type { Context } from './context'
import { addUser, type NewUser } from './db/seed/insert'
import { startSession } from './services/accounts/sessions'

/** A reply as the app reads it, with the HTTP status beside it. */
export interface Answer {
  status: number
  code: number
  msg: string
  data: any
}

/** Somebody who asks the server: with `token` a signed-in user. */
export interface Client {
  get: (url: string, query?: Record<string, unknown>) => Promise<Answer>
  /** As a form, like most of the app's writes. */
  post: (url: string, form?: Record<string, unknown>) => Promise<Answer>
  postJson: (url: string, body: unknown) => Promise<Answer>
}

export interface TestUser extends Client {
  id: number
  token: string
}

export interface TestServer {
  app: FastifyInstance
  context: Context
  /** The time that the server reads; set it to travel. */
  clock: { now: number }
  /** What it finds free there. */
  disk: { free: number }
  /** Every code sent so far, the newest last. */
  codes: { target: string; code: string }[]
  /** Every other text message. */
  messages: { phone: string; text: string }[]
  guest: Client
  /** Adds a user and signs in. */
  user: (row?: NewUser) => TestUser
}

const sources = import.meta.glob<string>('./{routes,http}/**/*.ts', {
  query: '?raw',
  import: 'default',
  eager: true,
})

const parameterNamesIn = (code: string): string[] =>
  [...code.matchAll(/\(request, '([\w-]+)'/g)].map((match) => match[1])

/** Every name by which a path reads something, for the checks that leave none out. */
export const allParameterNames = new Set(Object.values(sources).flatMap(parameterNamesIn))

/** The names that a path may read: those of the file where it is made, and what all paths share. */
export function parameterNames(url: string): string[] {
  const ownSources = Object.entries(sources).filter(([, code]) => code.includes(`'${url}'`))
  const sharedSources = Object.entries(sources).filter(([path]) => path.startsWith('./http/'))
  return ownSources.length
    ? [...new Set([...ownSources, ...sharedSources].flatMap(([, code]) => parameterNamesIn(code)))]
    : [...allParameterNames]
}

/** A server of its own on an empty folder; it ends with the test that started it. */
export async function startServer(): Promise<TestServer> {
  const dataDir = mkdtempSync(join(tmpdir(), 'baizhou-'))
  const clock = { now: Date.parse('2026-03-10T12:00:00+08:00') }
  const disk = { free: Infinity }
  const codes: TestServer['codes'] = []
  const messages: TestServer['messages'] = []
  const { app, context } = await buildApp({
    dataDir,
    appDir: join(dataDir, 'app'),
    now: () => clock.now,
    freeBytes: () => disk.free,
    sendCode: (target, code) => void codes.push({ target, code }),
    sendText: (phone, text) => void messages.push({ phone, text }),
  })
  onTestFinished(async () => {
    await app.close()
    rmSync(dataDir, { recursive: true, force: true })
  })

  return {
    app,
    context,
    clock,
    disk,
    codes,
    messages,
    guest: client(app),
    user(row) {
      const id = addUser(context, row)
      const token = startSession(context, id)
      return { id, token, ...client(app, token) }
    },
  }
}

/** Asks `app` with this token, or as a guest. */
export function client(app: FastifyInstance, token?: string): Client {
  const headers = token ? { authorization: token } : {}

  async function send(method: 'GET' | 'POST', url: string, options: object): Promise<Answer> {
    const reply = await app.inject({ method, url, headers, ...options })
    return { status: reply.statusCode, ...reply.json() }
  }

  return {
    get: (url, query = {}) => send('GET', url, { query: texts(query) }),
    post: (url, form = {}) =>
      send('POST', url, {
        headers: { ...headers, 'content-type': 'application/x-www-form-urlencoded' },
        payload: new URLSearchParams(texts(form)).toString(),
      }),
    postJson: (url, body) => send('POST', url, { payload: body }),
  }
}

export const texts = (values: Record<string, unknown>): Record<string, string> =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, String(value)]))

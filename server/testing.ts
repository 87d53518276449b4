import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { onTestFinished } from 'vitest'
import { openServer } from './app'
import type { CommandContext } from './commands/command'
import type { Context } from './context'
import { addUser, type NewUser } from './db/seed/insert'
import { startSession } from './services/accounts/sessions'

/** Body of a reply, with its HTTP status. */
export interface TestReply {
  status: number
  code: number
  msg: string
  data: any
}

/** Sends requests as a guest or a signed-in user. */
export interface Client {
  get: (url: string, query?: Record<string, unknown>) => Promise<TestReply>
  /** Sends a URL-encoded form, like most writes of the app. */
  post: (url: string, form?: Record<string, unknown>) => Promise<TestReply>
  postJson: (url: string, body: unknown) => Promise<TestReply>
}

export interface TestUser extends Client {
  id: number
  token: string
}

export interface TestServer {
  app: FastifyInstance
  context: Context
  /** The server's clock. Tests set it to travel in time. */
  clock: { now: number }
  /** Free disk space that the server sees, in bytes. */
  disk: { free: number }
  /** All verification codes sent so far, newest last. */
  codes: { target: string; code: string }[]
  /** All other text messages. */
  messages: { phone: string; text: string }[]
  guest: Client
  /** Adds a user and signs them in. */
  user: (row?: NewUser) => TestUser
}

const sources = import.meta.glob<string>('./{routes,http}/**/*.ts', {
  query: '?raw',
  import: 'default',
  eager: true,
})

const parameterNamesIn = (code: string): string[] =>
  [...code.matchAll(/\(\s*request,\s*'([\w-]+)'/g)].map((match) => match[1])

/** Parameter names in calls such as `text(request, 'name')`, for tests that cover every endpoint. */
export const allParameterNames = new Set(Object.values(sources).flatMap(parameterNamesIn))

/** Parameter names that an endpoint may read: those in its own file and in `http`. */
export function parameterNames(url: string): string[] {
  const ownSources = Object.entries(sources).filter(([, code]) => code.includes(`'${url}'`))
  const sharedSources = Object.entries(sources).filter(([path]) => path.startsWith('./http/'))
  return ownSources.length
    ? [...new Set([...ownSources, ...sharedSources].flatMap(([, code]) => parameterNamesIn(code)))]
    : [...allParameterNames]
}

/** Starts a server with an empty data folder. It is closed at the end of the test. */
export async function startServer(): Promise<TestServer> {
  const dataDir = mkdtempSync(join(tmpdir(), 'baizhou-'))
  const clock = { now: Date.parse('2026-03-10T12:00:00+08:00') }
  const disk = { free: Infinity }
  const codes: TestServer['codes'] = []
  const messages: TestServer['messages'] = []
  const { app, context } = await openServer({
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

/** The context of an admin command beside the server. Its operator confirms everything. */
export const commandContext = ({
  db,
  now,
  pushFrame,
  sendText,
  secret,
  filesDir,
}: Context): CommandContext => ({
  ...{ db, now, pushFrame, sendText, secret },
  dataDir: dirname(filesDir),
  appUrl: '',
  confirm: () => {},
})

export function client(app: FastifyInstance, token?: string): Client {
  const headers = token ? { authorization: token } : {}

  async function send(method: 'GET' | 'POST', url: string, options: object): Promise<TestReply> {
    const reply = await app.inject({ method, url, headers, ...options })
    return { status: reply.statusCode, ...reply.json() }
  }

  return {
    get: (url, query = {}) => send('GET', url, { query: toStrings(query) }),
    post: (url, form = {}) =>
      send('POST', url, {
        headers: { ...headers, 'content-type': 'application/x-www-form-urlencoded' },
        payload: new URLSearchParams(toStrings(form)).toString(),
      }),
    postJson: (url, body) => send('POST', url, { payload: body }),
  }
}

export const toStrings = (values: Record<string, unknown>): Record<string, string> =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, String(value)]))

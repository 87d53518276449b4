import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Page, test as base } from '@playwright/test'
import { buildApp, type RunningServer } from '../../server/app'
import { addUser } from '../../server/db/seed/insert'
import { startSession } from '../../server/services/accounts/sessions'
import { skipOnboarding } from './login'

/** Where the built app lies, which all tests share. */
export const builtApp = process.env.APP_DIR ?? 'dist'

export interface OwnServer {
  url: string
  dataDir: string
  context: RunningServer['context']
  /** How far its clock runs ahead, in ms. Phones go by it, too, when it `isTold`. */
  clock: { aheadMs: number; isSentToPhones?: boolean }
  /** Every login code that it has sent, the newest last. */
  codes: string[]
  stop: () => Promise<void>
}

/**
 * A server for one test alone, on an empty folder: the test may look into it, stop it and move its clock.
 * Its address is an origin of its own, so the app on it has its own worker and files.
 */
export const test = base.extend<{ server: OwnServer; appDir: string }>({
  appDir: builtApp,
  server: async ({ browser, appDir }, use) => {
    const dataDir = mkdtempSync(join(tmpdir(), 'server-'))
    const clock: OwnServer['clock'] = { aheadMs: 0 }
    const codes: string[] = []
    const { app, context } = await buildApp({
      dataDir,
      appDir,
      now: () => Date.now() + clock.aheadMs,
      sendCode: (_target, code) => void codes.push(code),
    })
    app.server.prependListener('request', (_request, reply) => {
      if (clock.isSentToPhones) reply.setHeader('date', new Date(context.now()).toUTCString())
    })
    const address = await app.listen({ port: 0, host: 'localhost' })
    const url = address.replace('127.0.0.1', 'localhost')
    await use({ url, dataDir, context, clock, codes, stop: () => app.close() })
    // A connection that a phone has opened ahead of its next request would keep the server for a minute.
    for (const phone of browser.contexts()) await phone.close()
    await app.close()
    rmSync(dataDir, { recursive: true })
  },
  baseURL: ({ server }, use) => use(server.url),
})

/** Signs somebody in on this phone who is new to the server. Comes before the first page. */
export async function logInAsNewUser(page: Page, { context }: OwnServer, nickname: string): Promise<number> {
  const userId = addUser(context, { nickname })
  const user = JSON.stringify({ userId, nickname })
  await skipOnboarding(page, 'agreed', { token: startSession(context, userId), user_info: user })
  return userId
}

/** Decides something as its operator does, on the server's own machine: `npm run admin -- approve 12`. */
export const command = ({ dataDir }: OwnServer, ...args: (string | number)[]): string =>
  execFileSync(process.execPath, ['--import', 'tsx', 'server/admin.ts', ...args.map(String)], {
    env: { ...process.env, DATA_DIR: dataDir },
    encoding: 'utf8',
  })

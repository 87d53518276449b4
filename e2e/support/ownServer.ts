import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Page, test as base } from '@playwright/test'
import { openServer, type RunningServer } from '../../server/app'
import { addUser } from '../../server/db/seed/insert'
import { startSession } from '../../server/services/accounts/sessions'
import { skipOnboarding } from './login'

export const builtAppDir = process.env.APP_DIR ?? 'dist'

export interface OwnServer {
  url: string
  dataDir: string
  context: RunningServer['context']
  /** How far the server's clock is ahead. With `isSentToPhones`, replies contain its time, and phones adopt it. */
  clock: { aheadMs: number; isSentToPhones?: boolean }
  /** The verification codes sent so far, the newest last. */
  codes: string[]
  stop: () => Promise<void>
}

/**
 * A test with its own server and an empty database: it may query the database, stop the server and change the time.
 * Each server is another origin, so the app has its own service worker and storage.
 */
export const test = base.extend<{ server: OwnServer; appDir: string }>({
  appDir: builtAppDir,
  server: async ({ browser, appDir }, use) => {
    const dataDir = mkdtempSync(join(tmpdir(), 'server-'))
    const clock: OwnServer['clock'] = { aheadMs: 0 }
    const codes: string[] = []
    const { app, context } = await openServer({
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
    // Browsers open connections in advance, which would delay closing the server by a minute.
    for (const phone of browser.contexts()) await phone.close()
    await app.close()
    rmSync(dataDir, { recursive: true })
  },
  baseURL: ({ server }, use) => use(server.url),
})

/** Creates a user and logs them in. Call this before opening a page. */
export async function logInAsNewUser(page: Page, { context }: OwnServer, nickname: string): Promise<number> {
  const userId = addUser(context, { nickname })
  const user = JSON.stringify({ userId, nickname })
  await skipOnboarding(page, 'agreed', { token: startSession(context, userId), user_info: user })
  return userId
}

/** Runs an admin command, like `npm run admin -- approve 12` on the server's machine. */
export const runAdminCommand = ({ dataDir }: OwnServer, ...args: (string | number)[]): string =>
  execFileSync(process.execPath, ['--import', 'tsx', 'server/admin.ts', ...args.map(String), '--yes'], {
    env: { ...process.env, DATA_DIR: dataDir },
    encoding: 'utf8',
  })

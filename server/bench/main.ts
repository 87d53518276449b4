import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { Worker } from 'node:worker_threads'
import { MINUTE_MS } from '#shared/durations'
import { openServer, type RunningServer } from '../app'
import { allPaths } from '../routes/paths'
import { startSession } from '../services/accounts/sessions'
import { LISTED } from '../services/content/content'
import { KIND } from '../services/content/kinds'
import { endpoints, type Ids } from './endpoints'
import { fill } from './fill'

/** Data folder that the first run fills and later runs reuse. Delete it after a change to `fill.ts`. */
const DATA_DIR = '.cache/bench-server'
const FILLED_MARKER = `${DATA_DIR}/filled`

/** Maximum processor time of a request, since all others wait meanwhile. */
const MAX_PROCESSOR_MS = 20
const ROUNDS = 4
const REQUESTS_PER_ROUND = 10
const CONCURRENT_CLIENTS = 50

/** Timeout of the whole run. It needs a worker, since a slow query blocks the main thread. */
const MAX_RUN_MS = 15 * MINUTE_MS
new Worker(`setTimeout(() => process.kill(process.pid), ${MAX_RUN_MS})`, { eval: true }).unref()

const { app, context } = await openFilledServer()
context.rateLimiter.consume = () => {} // no rate limits
const newestUser = context.db.value('SELECT max(id) FROM users')!
const logins = [1, newestUser].map((id) => ({ authorization: startSession(context, id) }))
const contentOf = (kind: number): number =>
  context.db.value(`SELECT min(c.id) FROM content c WHERE c.kind = :kind AND c.power = 0 AND ${LISTED}`, {
    me: 1,
    kind,
  })!
const chatOf = (kind: string): number =>
  context.db.value(
    'SELECT min(id) FROM chats JOIN members ON chat_id = id AND user_id = 1 WHERE kind = ?',
    kind,
  )!
const ids = {
  ...Object.fromEntries(Object.entries(KIND).map(([name, kind]) => [name, contentOf(kind)])),
  chat: chatOf('user'),
  group: chatOf('group'),
} as Ids

console.log(`\n       processor   ${CONCURRENT_CLIENTS} at once\n`)
const urls = endpoints(ids).filter((url) => url.includes(process.argv[2] ?? ''))
for (const url of urls) {
  const { body } = await app.inject({ url, headers: logins[0] })
  const errorReply = /^\{"code":[1-9]\d*,"msg":"[^"]*"/.exec(body)?.[0]
  const processor = Math.max(await processorMs(url, logins[0]), await processorMs(url, logins[1]))
  const concurrent = await concurrentMs(url)
  const mark = errorReply ? `${errorReply} ` : processor > MAX_PROCESSOR_MS ? 'over ' : 'ok   '
  console.log(
    `${mark} ${processor.toFixed(1).padStart(7)} ms ${concurrent.toFixed(0).padStart(7)} ms   ${url.slice(0, 100)}`,
  )
}

const benchedPaths = new Set(urls.map((url) => url.split('?')[0]))
const skippedPaths = allPaths().filter(
  ({ method, url }) => method === 'GET' && !benchedPaths.has(url) && !url.includes(':'),
)
if (!process.argv[2]) console.log(`\nNot measured: ${skippedPaths.map(({ url }) => url).join(' ')}`)
await app.close()

/** Processor time of a single request: the best of a few rounds, because other programs run, too. */
async function processorMs(url: string, headers: { authorization: string }): Promise<number> {
  let best = Infinity
  for (let round = 0; round < ROUNDS; round++) {
    const before = process.cpuUsage()
    for (let i = 0; i < REQUESTS_PER_ROUND; i++) await app.inject({ url, headers })
    const { user, system } = process.cpuUsage(before)
    best = Math.min(best, (user + system) / 1000 / REQUESTS_PER_ROUND)
  }
  return best
}

/** Time until all of many concurrent clients have their answer. */
async function concurrentMs(url: string): Promise<number> {
  const start = performance.now()
  await Promise.all(Array.from({ length: CONCURRENT_CLIENTS }, () => app.inject({ url, headers: logins[0] })))
  return performance.now() - start
}

async function openFilledServer(): Promise<RunningServer> {
  const isFilled = existsSync(FILLED_MARKER)
  if (!isFilled) rmSync(DATA_DIR, { recursive: true, force: true })
  const server = await openServer({ dataDir: DATA_DIR })
  if (isFilled) return server

  console.log('Filling a database with 100,000 posts, once …')
  fill(server.context)
  server.context.db.analyze()
  writeFileSync(FILLED_MARKER, '')
  return server
}

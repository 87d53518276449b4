import { execFileSync, fork, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { MAX_WORKER_MEMORY, withImageWorker } from './imageWorkers'

vi.mock('node:child_process', { spy: true })

const SERVER = `
  import { withCopyWorker, withImageWorker } from './server/services/files/imageWorkers.ts'
  setInterval(() => {}, 1000)
  const { ENDLESS } = process.env
  const measure = (owner, path) => withImageWorker(owner, (read) => read({ path }))
  const resize = (owner, path) =>
    withCopyWorker(owner, (read) => read({ path, copy: { to: '/dev/null', format: 'jpeg', maxPixels: 1, width: 1 } }))`

test.each([
  ['one picture that takes long to measure', 'measure(1, ENDLESS)'],
  [
    'any number of smaller copies that take long',
    'for (const owner of [1, 1, 1, 2, 3]) resize(owner, ENDLESS)',
  ],
])('%s: others are measured, and the readers end when the server is killed', async (_what, begin) => {
  const folder = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const ENDLESS = join(folder, 'a.jpg')
  execFileSync('mkfifo', [ENDLESS]) // nobody ever writes into it
  const tick = 'for (let i = 0; i < 9; i++) await new Promise(setImmediate)' // what can begin has begun
  const program = `${SERVER}\n${begin}\n${tick}\nconsole.log((await measure(4, 'docs/app.jpg')).width)`
  const server = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', program], {
    env: { ...process.env, ENDLESS },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const [width] = await once(server.stdout, 'data')
  expect(Number(width)).toBeGreaterThan(0)
  server.kill('SIGKILL')
  await once(server, 'close') // the reader holds its output open, too
})

test('a reader that has grown too large is replaced, and every picture in the queue is still read', async () => {
  const { bytes } = MAX_WORKER_MEMORY
  onTestFinished(() => void (MAX_WORKER_MEMORY.bytes = bytes))
  const readAll = () =>
    Promise.all(
      Array.from({ length: 6 }, (_, owner) =>
        withImageWorker(owner, (read) => read({ path: 'docs/app.jpg' })),
      ),
    )
  const ended = () => vi.mocked(fork).mock.results.filter(({ value }) => value.signalCode).length

  MAX_WORKER_MEMORY.bytes = 0
  expect((await readAll()).every(({ width }) => width)).toBe(true)
  await expect.poll(ended).toBe(6)
  MAX_WORKER_MEMORY.bytes = Infinity
  await readAll()
  expect(vi.mocked(fork)).toHaveBeenCalledTimes(6 + 3)
})

/*
 * Runs the worker pools with real processes. The first test gives them a server in a child
 * process, so that it can be killed without warning, and reads the answer from its output. The
 * second measures within the test process, where the spy on `fork` still starts real workers and
 * tells how many there were and how they ended.
 */
import { execFileSync, fork, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { MAX_WORKER_MEMORY, withImageWorker } from './imageWorkers'

vi.mock('node:child_process', { spy: true })

/**
 * The interval keeps the server running: its workers and their channels are unreferenced, so
 * waiting for them wouldn't.
 */
const SERVER = `
  import { withCopyWorker, withImageWorker } from './server/services/files/imageWorkers.ts'
  setInterval(() => {}, 1000)
  const { SLOW_IMAGE } = process.env
  const measure = (owner, path) => withImageWorker(owner, (measureOrResize) => measureOrResize({ path }))
  const resize = (owner, path) =>
    withCopyWorker(owner, (measureOrResize) => measureOrResize({ path, copy: { to: '/dev/null', maxPixels: 1e8, width: 1 } }))`

// Owner 4 asks last. In the first row, one of the two measuring workers is still free for it. In
// the others, one pool has three or five tasks for its two workers, and the other pool has to
// answer.
test.each([
  ['one image that takes long to measure', 'measure(1, SLOW_IMAGE)', 'measure'],
  [
    'many images that take long to measure',
    'for (const owner of [1, 2, 3]) measure(owner, SLOW_IMAGE)',
    'resize',
  ],
  ['many copies that take long', 'for (const owner of [1, 1, 1, 2, 3]) resize(owner, SLOW_IMAGE)', 'measure'],
])("%s: the others don't wait, and the workers end when the server is killed", async (_what, begin, task) => {
  const folder = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const SLOW_IMAGE = join(folder, 'a.jpg')
  execFileSync('mkfifo', [SLOW_IMAGE]) // nothing is ever written to this pipe
  const settle = 'for (let i = 0; i < 9; i++) await new Promise(setImmediate)' // lets the tasks start
  const program = `${SERVER}\n${begin}\n${settle}\nconsole.log((await ${task}(4, 'docs/app.jpg')).width)`
  const server = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', program], {
    env: { ...process.env, SLOW_IMAGE },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const [width] = await once(server.stdout, 'data')
  expect(Number(width)).toBeGreaterThan(0)
  // The server can't stop its workers after this signal. They notice the closed channel and kill
  // themselves.
  server.kill('SIGKILL')
  await once(server, 'close') // also waits for the workers, which keep its output open
})

test('a worker that uses too much memory is replaced, and every queued image is still measured', async () => {
  const { bytes } = MAX_WORKER_MEMORY
  onTestFinished(() => void (MAX_WORKER_MEMORY.bytes = bytes))
  const measureAll = () =>
    Promise.all(
      Array.from({ length: 6 }, (_, owner) =>
        withImageWorker(owner, (measureOrResize) => measureOrResize({ path: 'docs/app.jpg' })),
      ),
    )
  const endedWorkers = () => vi.mocked(fork).mock.results.filter(({ value }) => value.signalCode).length

  // Every worker uses more than 0 bytes, so each of the six tasks has its worker killed and
  // replaced.
  MAX_WORKER_MEMORY.bytes = 0
  expect((await measureAll()).every(({ width }) => width)).toBe(true)
  await expect.poll(endedWorkers).toBe(6)
  MAX_WORKER_MEMORY.bytes = Infinity
  await measureAll()
  // Two workers at first and six replacements make eight. The second round adds none, because no
  // memory use exceeds Infinity.
  expect(vi.mocked(fork)).toHaveBeenCalledTimes(6 + 2)
})

/*
 * Starts a server as a child process, lets one owner read a named pipe that never delivers
 * anything, and expects another owner's measurement to come through. Killing the server then has
 * to end the reader too, or the last wait never finishes.
 */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

/**
 * The first `measure` isn't awaited, so the second is requested while the first is still open. The
 * interval keeps the server alive until it is killed.
 */
const SERVER = `
  import { readInTurn } from './server/services/files/pictureReader.ts'
  setInterval(() => {}, 1000)
  const measure = (owner, path) => readInTurn(owner, (read) => read({ path }))
  measure(1, process.env.ENDLESS)
  console.log((await measure(2, 'docs/app.jpg')).width)`

test('one picture that takes long holds up no other, and whoever reads it ends when the server is killed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const ENDLESS = join(folder, 'a.jpg')
  execFileSync('mkfifo', [ENDLESS]) // nobody ever writes into it
  const server = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', SERVER], {
    env: { ...process.env, ENDLESS },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const [width] = await once(server.stdout, 'data')
  expect(Number(width)).toBeGreaterThan(0)
  server.kill('SIGKILL')
  await once(server, 'close') // the reader holds its output open, too
})

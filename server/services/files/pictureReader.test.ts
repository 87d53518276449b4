import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

const SERVER = `
  import { readInTurn } from './server/services/files/pictureReader.ts'
  setInterval(() => {}, 1000)
  await readInTurn(1, async (read) => {
    const { width } = await read({ path: 'docs/app.jpg' })
    const end = read({ path: process.env.ENDLESS })
    console.log(width)
    await end
  })`

test('whoever reads pictures ends with the server, also when that is killed while a picture is open', async () => {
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

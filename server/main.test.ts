import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

/** Starts the server as `npm start` does, until it is ready or has ended; gives what it says. */
function start(env: NodeJS.ProcessEnv): Promise<{ code: number | null; said: string }> {
  return new Promise((resolve) => {
    let said = ''
    const child = execFile(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
      env: { ...process.env, PORT: '0', ...env },
    })
    child.stdout!.on('data', (text) => {
      said += text
      if (said.includes('its code appears here')) child.kill()
    })
    child.stderr!.on('data', (text) => (said += text))
    child.on('close', (code) => resolve({ code, said }))
  })
}

test('a start for real people knows no demo account, keeps its database to itself, and says when it is damaged', async () => {
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(DATA_DIR, { recursive: true }))
  const database = join(DATA_DIR, 'baizhou.sqlite')
  const env = { DATA_DIR, DEMO_DATA: '0' }

  const { said } = await start(env)
  expect(said).toContain('new, empty database')
  expect(said).not.toContain('Password')
  expect(said).toContain('OPERATOR_NAME, OPERATOR_EMAIL, OPERATOR_ICP must be set')
  const files = readdirSync(DATA_DIR, { withFileTypes: true }).filter((file) => file.isFile())
  expect(files.map(({ name }) => name)).toContain('baizhou.sqlite')
  for (const { name } of files) expect(statSync(join(DATA_DIR, name)).mode & 0o777).toBe(0o600)

  for (const { name } of files) rmSync(join(DATA_DIR, name)) // what was written last may stand in a side file
  writeFileSync(database, 'x'.repeat(9000))
  const other = createServer().listen(0, 'localhost')
  onTestFinished(() => void other.close())
  await once(other, 'listening')
  const [damaged, second] = await Promise.all([
    start(env),
    start({ ...env, PORT: String((other.address() as AddressInfo).port) }),
  ])
  expect(second).toEqual({ code: 1, said: expect.stringMatching(/^Port \d+ is taken/) }) // before it has looked further
  expect(damaged).toEqual({ code: 1, said: expect.stringMatching(/^The database .* is damaged[^\n]*\n$/) })
  expect(damaged.said).toContain(database)
})

import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

/** Runs the server like `npm start` until it is ready or has exited. */
function runServer(env: NodeJS.ProcessEnv): Promise<{ code: number | null; output: string }> {
  return new Promise((resolve) => {
    let output = ''
    const child = execFile(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
      env: { ...process.env, PORT: '0', ...env },
    })
    child.stdout!.on('data', (text) => {
      output += text
      if (output.includes('are printed here')) child.kill()
    })
    child.stderr!.on('data', (text) => (output += text))
    child.on('close', (code) => resolve({ code, output }))
  })
}

test('without demo data, a start creates a private, empty database, and reports a damaged one or a taken port', async () => {
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(DATA_DIR, { recursive: true }))
  const database = join(DATA_DIR, 'baizhou.sqlite')
  const env = { DATA_DIR, DEMO_DATA: '0' }

  const { output } = await runServer(env)
  expect(output).toContain('new, empty database')
  expect(output).not.toContain('Password')
  expect(output).toContain('OPERATOR_NAME, OPERATOR_EMAIL, OPERATOR_ICP must be set')
  const files = readdirSync(DATA_DIR, { withFileTypes: true }).filter((file) => file.isFile())
  expect(files.map(({ name }) => name)).toContain('baizhou.sqlite')
  for (const { name } of files) expect(statSync(join(DATA_DIR, name)).mode & 0o777).toBe(0o600)

  for (const { name } of files) rmSync(join(DATA_DIR, name)) // recent writes may be in a WAL file
  writeFileSync(database, 'x'.repeat(9000))
  const other = createServer().listen(0, 'localhost')
  onTestFinished(() => void other.close())
  await once(other, 'listening')
  const [damaged, second] = await Promise.all([
    runServer(env),
    runServer({ ...env, PORT: String((other.address() as AddressInfo).port) }),
  ])
  expect(second).toEqual({ code: 1, output: expect.stringMatching(/^Port \d+ is taken/) }) // checked before the database
  expect(damaged).toEqual({ code: 1, output: expect.stringMatching(/^The database .* is damaged[^\n]*\n$/) })
  expect(damaged.output).toContain(database)
})

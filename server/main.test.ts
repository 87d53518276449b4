/*
 * Runs the real server as a child process on a temporary data folder and judges it by its output,
 * exit code and files. `runServer` gathers the output and calls `onReady` once the server is up.
 * The second test uses that moment to start another server while the first still holds the folder.
 */
import { type ChildProcess, execFile } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

/** Runs the server like `npm start` until it has exited. It is ended when it is ready, unless `onReady` does that. */
function runServer(
  env: NodeJS.ProcessEnv,
  onReady = (child: ChildProcess): unknown => child.kill(),
): Promise<{ code: number | null; output: string }> {
  return new Promise((resolve) => {
    let output = ''
    // Port 0 avoids clashes between servers that run at once. `env` comes last, so a test can
    // still choose a port.
    const child = execFile(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
      env: { ...process.env, PORT: '0', ...env },
    })
    // Output may arrive in pieces, so the text so far is searched, not the new piece. The words
    // belong to the last startup message, which is printed when no sender is set.
    child.stdout!.on('data', (text) => {
      output += text
      if (output.includes('are printed here')) onReady(child)
    })
    child.stderr!.on('data', (text) => (output += text))
    // Unlike "exit", "close" comes after the output streams have ended, so nothing is missing from
    // `output`. `code` is null if a signal ended the process.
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
  // `mode` also holds the file type, which the mask removes. What remains must be read and write
  // for the owner only.
  for (const { name } of files) expect(statSync(join(DATA_DIR, name)).mode & 0o777).toBe(0o600)

  for (const { name } of files) rmSync(join(DATA_DIR, name)) // recent writes may be in a WAL file
  writeFileSync(database, 'x'.repeat(9000))
  const other = createServer().listen(0, 'localhost')
  onTestFinished(() => void other.close())
  await once(other, 'listening')
  // Both can share the folder, because the one with the taken port exits before it locks the
  // folder or opens the database.
  const [damaged, second] = await Promise.all([
    runServer(env),
    runServer({ ...env, PORT: String((other.address() as AddressInfo).port) }),
  ])
  expect(second).toEqual({ code: 1, output: expect.stringMatching(/^Port \d+ is taken/) }) // checked before the database
  expect(damaged).toEqual({ code: 1, output: expect.stringMatching(/^The database .* is damaged[^\n]*\n$/) })
  expect(damaged.output).toContain(database)
})

test('a second server on the same data folder exits without a change; after a crash, the next one starts', async () => {
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(DATA_DIR, { recursive: true }))
  const env = { DATA_DIR, DEMO_DATA: '0' }
  const upload = join(DATA_DIR, 'unfinished/upload')
  let second: Awaited<ReturnType<typeof runServer>> | undefined

  await runServer(env, async (first) => {
    writeFileSync(upload, 'a photo')
    second = await runServer(env)
    // SIGKILL can't be caught, so the server has no chance to release its lock. The last start
    // shows that such a leftover doesn't block the next server.
    first.kill('SIGKILL')
  })
  expect(second).toEqual({ code: 1, output: expect.stringMatching(/^Another server is already running/) })
  expect(existsSync(upload)).toBe(true)
  expect((await runServer(env)).output).toContain('is ready')
})

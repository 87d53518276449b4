/*
 * Runs the operator's command line as a child process and checks what it prints, how it exits and
 * what it leaves in the data folder. The suspend test points it at the folder of a running server,
 * so the effect is read through that server's own database connection.
 */
import { execFile } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { backUp } from './db/backup'
import { startServer } from './testing'

/**
 * The promise rejects on a non-zero exit code, with `code` and `stderr` on the error. The child's
 * input is a pipe, so `confirm` finds no terminal.
 */
const admin = (DATA_DIR: string, ...args: string[]): Promise<{ stdout: string }> =>
  promisify(execFile)(process.execPath, ['--import', 'tsx', 'server/admin.ts', ...args], {
    env: { ...process.env, DATA_DIR },
  })

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

test('a command reports a missing database and does not create one', async () => {
  const folder = newFolder()
  await expect(admin(folder, 'products')).rejects.toMatchObject({
    code: 1,
    stderr: expect.stringContaining(folder),
  })
  expect(readdirSync(folder)).toEqual([])
})

test('without a terminal, a command changes nothing unless it is confirmed by --yes', async () => {
  const { context, user } = await startServer()
  const { id } = user({ nickname: '林\u202e舟' })
  const isSuspended = () => context.db.value('SELECT suspended IS NOT NULL FROM users')
  const suspend = (option: string[]) => admin(dirname(context.filesDir), 'suspend', String(id), ...option)

  // Without an option, `confirm` stops the command; `-y` is refused earlier, as an unknown option.
  // One of the messages starts with a capital, hence "othing".
  for (const option of [[], ['-y']])
    await expect(suspend(option)).rejects.toMatchObject({
      stderr: expect.stringContaining('othing was done'),
    })
  expect(isSuspended()).toBe(0)
  expect((await suspend(['--yes'])).stdout).toContain('Done: suspend "林\\u202e舟"') // reverses what follows
  expect(isSuspended()).toBe(1)
})

test('commands can look into a backup, but not change it', async () => {
  const { context, user } = await startServer()
  const { id } = user()
  const folder = join(newFolder(), 'monday')
  await backUp(dirname(context.filesDir), folder)
  const file = () => readFileSync(join(folder, 'baizhou.sqlite'))
  const before = file()

  // `confirm` checks for a backup before it looks at `--yes`, so the option can't override this
  // refusal.
  await expect(admin(folder, 'suspend', String(id), '--yes')).rejects.toMatchObject({
    stderr: expect.stringContaining('only be read'),
  })
  expect((await admin(folder, 'reports')).stdout).toContain('empty')
  expect([file().equals(before), readdirSync(folder).sort()]).toEqual([true, ['baizhou.sqlite', 'files']])
})

import { execFile } from 'node:child_process'
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'

test('a command reports a missing database and does not create one', async () => {
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(DATA_DIR, { recursive: true }))
  const command = promisify(execFile)(process.execPath, ['--import', 'tsx', 'server/admin.ts', 'products'], {
    env: { ...process.env, DATA_DIR },
  })

  await expect(command).rejects.toMatchObject({ code: 1, stderr: expect.stringContaining(DATA_DIR) })
  expect(readdirSync(DATA_DIR)).toEqual([])
})

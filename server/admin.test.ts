import { execFile } from 'node:child_process'
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'

test('a command in a folder without a database says so, and makes none', async () => {
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(DATA_DIR, { recursive: true }))
  const asked = promisify(execFile)(process.execPath, ['--import', 'tsx', 'server/admin.ts', 'products'], {
    env: { ...process.env, DATA_DIR },
  })

  await expect(asked).rejects.toMatchObject({ code: 1, stderr: expect.stringContaining(DATA_DIR) })
  expect(readdirSync(DATA_DIR)).toEqual([])
})

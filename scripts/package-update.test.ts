/*
 * Runs the real command in a child process against the data folder of a test server, and expects a
 * refusal. The command compares versions before it builds, so no build takes place here.
 */
import { execFile } from 'node:child_process'
import { dirname } from 'node:path'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'
import { versionCode } from '../package.json'
import { seedNewDatabase } from '../server/db/seed'
import { startServer } from '../server/testing'

/**
 * The paths are relative, so the tests must run from the project's root.
 */
const COMMAND = ['--import', './scripts/env.mjs', '--import', 'tsx', 'scripts/package-update.mjs', 'Faster']

test.each([
  { when: 'phones have installed it from the website', offered: undefined },
  { when: 'it was offered before', offered: { versionCode, updateLog: 'First' } },
])('a version that is not new is refused: $when', async ({ offered }) => {
  const { context } = await startServer()
  // Without an offer, the number that phones have can only come from `firstVersionCode`.
  if (offered) context.db.insert('config', { key: 'version', value: offered })
  else seedNewDatabase(context, false)

  const env = { ...process.env, DATA_DIR: dirname(context.filesDir) }
  // `execFile` rejects when the exit code is not 0. An equal version is the closest case that must
  // fail.
  await expect(promisify(execFile)(process.execPath, COMMAND, { env })).rejects.toMatchObject({
    code: 1,
    stderr: expect.stringContaining(`its versionCode is ${versionCode}, and they have ${versionCode}`),
  })
  // The refused command must leave the offer as it was, or absent.
  const stored = context.db.value<string>("SELECT value FROM config WHERE key = 'version'")
  expect(stored && JSON.parse(stored)).toEqual(offered)
})

/*
 * Checks how settings are read from a file and the environment, and which of them become part of a
 * build. Each test writes its own file into a temporary folder, which is deleted when that test
 * finishes.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { buildSettings } from './buildApp.mjs'
import { settings } from './settings.mjs'
import { privateKey, publicKey } from './updateKey.mjs'

function folder(): string {
  const path = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(path, { recursive: true }))
  return path
}

test('a setting comes from the environment, or else from the file', () => {
  const file = join(folder(), '.env')
  // A "#" starts a comment after a bare value, but belongs to the value inside quotes.
  writeFileSync(file, '# people\nDEMO_DATA=0 # none\nMAP_KEY="a#b"\nPORT=1\n')
  vi.stubEnv('PORT', '2')
  expect(settings(file)).toMatchObject({ DEMO_DATA: '0', MAP_KEY: 'a#b', PORT: '2' })
})

test.each([
  ['PORT=1\nDEMO_DATA 0\nDATA_DIR=/srv', 'Line 2 of FILE has no "=". It should be DEMO_DATA=…'],
  ['KEY="one\ntwo"\n\nDEMO_DATA: 0', 'Line 4 of FILE has no "=". It should be DEMO_DATA=…'],
  ['KEY=one\nsecret/two', 'Line 2 of FILE has no "=". It should be NAME=…'],
])('the file %j is refused, without its values', (text, message) => {
  const file = join(folder(), '.env')
  writeFileSync(file, text)
  // The mocked exit returns, so settings() runs on to its end and the test can inspect the
  // message.
  vi.spyOn(process, 'exit').mockReturnValue(undefined as never)
  const log = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => void vi.restoreAllMocks())
  settings(file)
  expect(log.mock.calls).toEqual([[`\n${message.replace('FILE', file)}`]])
  expect(process.exit).toHaveBeenCalledWith(1)
})

test('an indented comment does not hide the next setting', () => {
  const file = join(folder(), '.env')
  writeFileSync(file, '  # for production\nDEMO_DATA=0\n')
  expect(settings(file)).toMatchObject({ DEMO_DATA: '0' })
})

test('another data folder needs another build, since its update key is built in', () => {
  const [one, other] = [{ DATA_DIR: folder() }, { DATA_DIR: folder() }]
  // The first call creates the key in the folder and later calls read it, so both sides agree.
  expect(buildSettings(one)).toEqual({ VITE_UPDATE_KEY: publicKey(privateKey(one)) })
  expect(buildSettings(one)).not.toEqual(buildSettings(other))
  expect(buildSettings({ ...one, OPERATOR_NAME: '甲', PORT: '1' })).toMatchObject({ OPERATOR_NAME: '甲' })
})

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
  writeFileSync(file, '# people\nDEMO_DATA=0 # none\nMAP_KEY="a#b"\nPORT=1\n')
  vi.stubEnv('PORT', '2')
  expect(settings(file)).toMatchObject({ DEMO_DATA: '0', MAP_KEY: 'a#b', PORT: '2' })
})

test('another data folder needs another build, since its update key is built in', () => {
  const [one, other] = [{ DATA_DIR: folder() }, { DATA_DIR: folder() }]
  expect(buildSettings(one)).toEqual({ VITE_UPDATE_KEY: publicKey(privateKey(one)) })
  expect(buildSettings(one)).not.toEqual(buildSettings(other))
  expect(buildSettings({ ...one, OPERATOR_NAME: '甲', PORT: '1' })).toMatchObject({ OPERATOR_NAME: '甲' })
})

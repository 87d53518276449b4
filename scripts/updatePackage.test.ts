/*
 * Makes signed update packages from a small fake build and checks which of them a running app
 * opens. The app has version code 1250 and the public half of `key`; the offered package has 1251
 * and is signed with the private half. Each refused case departs from this valid pair in one
 * respect and expects its own error code. The fake build is shared by all tests and deleted after
 * the last one.
 */
import { generateKeyPairSync } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { unzipSync, zipSync } from 'fflate'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openPackage } from '../src/platform/updatePackage'
import { makePackage } from './updatePackage'
import { publicKey } from './updateKey.mjs'

const newKey = () => generateKeyPairSync('ec', { namedCurve: 'P-256' }).privateKey
const key = newKey()
const app = { appid: 'baizhouji', code: 1250, key: publicKey(key) }
const offered = { appid: 'baizhouji', version: { name: '1.2.51', code: 1251 } }
const folder = mkdtempSync(join(tmpdir(), 'built-'))

beforeAll(() => {
  vi.stubGlobal('location', { origin: 'https://app.example' })
  mkdirSync(join(folder, 'assets'))
  writeFileSync(join(folder, 'index.html'), '<h1>new</h1>')
  writeFileSync(join(folder, 'assets/app.js'), 'start()')
  // Lies in the build folder but must not get into a package: the first test expects only the
  // other two files.
  writeFileSync(join(folder, 'app-worker.js'), 'stays on the server')
})
afterAll(() => rmSync(folder, { recursive: true }))

const open = (archive: Uint8Array<ArrayBuffer>, running = app) => openPackage(new Blob([archive]), running)

/** A valid package with some entries replaced. */
const changed = (entries: Record<string, Uint8Array>) =>
  zipSync({ ...unzipSync(makePackage(folder, offered, key)), ...entries })

test('a signed package of a newer version is opened with all its files', async () => {
  const { manifest, files } = await open(makePackage(folder, offered, key))

  expect(manifest.version).toEqual({ name: '1.2.51', code: 1251 })
  expect([...files.keys()].sort()).toEqual(['assets/app.js', 'index.html'])
})

const bytes = (text: string) => new TextEncoder().encode(text)

// Each `make` is a function because this table is evaluated before beforeAll has filled the
// folder. The `changed` cases replace an entry after signing, so the signature still belongs to
// the former content.
test.each([
  { fault: 'that is not an archive', make: () => bytes('<html>404</html>'), code: 1 },
  { fault: 'with a changed file', make: () => changed({ 'assets/app.js': bytes('steal()') }), code: 1 },
  { fault: 'with a changed manifest', make: () => changed({ 'manifest.json': bytes('{}') }), code: 1 },
  { fault: 'signed with another key', make: () => makePackage(folder, offered, newKey()), code: 1 },
  { fault: 'of another app', make: () => makePackage(folder, { ...offered, appid: 'other' }, key), code: 3 },
  {
    fault: 'of an older version',
    make: () => makePackage(folder, { ...offered, version: { name: '1.2.49', code: 1249 } }, key),
    code: 2,
  },
  {
    fault: 'of the same version',
    // 1250 equals the running code and has an error code of its own, unlike 1249, which is older.
    make: () => makePackage(folder, { ...offered, version: { name: '1.2.50', code: 1250 } }, key),
    code: -1205,
  },
])('a package $fault is refused with code $code', async ({ make, code }) => {
  await expect(open(make())).rejects.toMatchObject({ code })
})

test('an app without a key refuses every package', async () => {
  // The package is the valid one from the first test, so the refusal can only come from the app's
  // key.
  await expect(open(makePackage(folder, offered, key), { ...app, key: '' })).rejects.toMatchObject({
    code: 1,
  })
})

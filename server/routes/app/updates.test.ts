/*
 * Runs the update check and the package download end to end, with a package file and a config row
 * that the test writes itself.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startServer } from '../../testing'

test('an older app is offered an update and can download its package', async () => {
  const { app, context, guest } = await startServer()
  const folder = join(context.filesDir, '../updates')
  mkdirSync(folder)
  writeFileSync(join(folder, '1251.wgt'), 'package')
  context.db.insert('config', {
    key: 'version',
    value: { versionCode: 1251, downloadUrl: '/updates/1251.wgt' },
  })

  // Without an updateType the running app's versionCode counts: 1251 is above 1250, so the update
  // is offered.
  const { data: update } = await guest.get('/open/app/version/check', { versionCode: 1250 })
  expect(update.downloadUrl).toMatch(/^http:/)
  expect((await app.inject(update.downloadUrl)).body).toBe('package')

  expect((await guest.get('/open/app/version/check', { versionCode: 1251 })).data).toBeUndefined()
  // The encoded slash is decoded only after routing, so the handler sees "../baizhou.sqlite" as
  // the name.
  expect((await app.inject('/updates/..%2Fbaizhou.sqlite')).statusCode).toBe(404)
})

import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, type Page } from '@playwright/test'
import { sha256 } from '../scripts/builtFiles'
import { publicKey } from '../scripts/updateKey.mjs'
import { makeNewerPackage, newKey } from './support/updatePackage'
import { builtApp, type OwnServer, test } from './support/ownServer'
import { waitForPrecache, openApp, platformScript } from './support/platform'

const key = newKey()
let script: string

test.use({ serviceWorkers: 'allow' })
test.beforeAll(async () => {
  script = await platformScript(publicKey(key))
})

const firstPage = (page: Page) => page.locator('#app > *').first()

test('the app opens without its server after the first visit', async ({ page, server }) => {
  await openApp(page, server.url, script)
  await waitForPrecache(page)
  await server.stop()

  await page.reload()
  await expect(firstPage(page)).toBeVisible()
})

test('a file of the document folder is shown after a restart', async ({ page, context, server }) => {
  await openApp(page, server.url, script)
  const path = await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 30, height: 20 })
    const picture = await new Promise<Blob>((resolve) => canvas.toBlob((blob) => resolve(blob!)))
    return window.platform.files.save(picture, '展位.png')
  })
  await waitForPrecache(page)
  await page.close()
  await server.stop()

  const again = await context.newPage()
  await openApp(again, server.url, script)
  const found = await again.evaluate(async (src) => {
    const image = Object.assign(new Image(), { src })
    await image.decode()
    const { files } = window.platform
    const part = await fetch(src, { headers: { range: 'bytes=1-3' } })
    return {
      width: image.naturalWidth,
      exists: files.exists(src),
      name: (await files.info(src)).name,
      part: await part.text(),
    }
  }, path)
  expect(found).toEqual({ width: 30, exists: true, name: '展位.png', part: 'PNG' })
})

test('of the temporary files, those go that are old and in no draft', async ({ page, server }) => {
  await openApp(page, server.url, script)
  const left = await page.evaluate(async () => {
    const { files } = window.platform
    const keep = (name: string) => files.save(new Blob(['x']), name)
    const paths = [
      await keep('new.jpg'),
      await keep('_doc/tmp/1700000000000-old.jpg'),
      await keep('_doc/crop_1700000000000.jpg'),
      await keep('_doc/tmp/1700000000000-drafted.jpg'),
      await keep('_doc/bz_img_cache/3772q3_3.jpg'),
    ]
    await files.removeOldTemporary(JSON.stringify([{ html: `<img src="${paths[3]}">` }]))
    return paths.map(files.exists)
  })
  expect(left).toEqual([true, false, false, true, true])
})

test('a file that the browser has cleared away no longer counts as there', async ({ page, server }) => {
  await openApp(page, server.url, script)
  const path = await page.evaluate(async () => {
    const kept = await window.platform.files.save(new Blob(['x']), 'draft.jpg')
    await caches.delete('documents')
    return kept
  })
  await openApp(page, server.url, script)
  await expect.poll(() => page.evaluate((path) => window.platform.files.exists(path), path)).toBe(false)
})

/** Puts a package on the server and has the app load and install it; the code of the failure, or 0. */
async function install(page: Page, server: OwnServer, archive: Uint8Array): Promise<number> {
  mkdirSync(join(server.dataDir, 'updates'), { recursive: true })
  writeFileSync(join(server.dataDir, 'updates/1.wgt'), archive)
  return page.evaluate(async () => {
    const { files, updates } = window.platform
    const path = await files.downloadTo('update/1.wgt', '/updates/1.wgt')
    return updates.installPackage(path).then(
      () => 0,
      (error) => error.code,
    )
  })
}

test.describe('with an app that its server replaces', () => {
  test.use({
    appDir: async ({}, use) => {
      const folder = mkdtempSync(join(tmpdir(), 'app-'))
      cpSync(builtApp, folder, { recursive: true })
      await use(folder)
      rmSync(folder, { recursive: true })
    },
  })

  /** Puts a next build in place of the one that the server offers: `change` edits files that keep their names. */
  function publish(appDir: string, change: Record<string, (text: string) => string>) {
    const edit = (name: string, by: (text: string) => string) => {
      const path = join(appDir, name)
      const [before, after] = [readFileSync(path, 'utf8'), by(readFileSync(path, 'utf8'))]
      writeFileSync(path, after)
      return [before, after].map(sha256) as [string, string]
    }
    const hashes = Object.entries(change).map(([name, by]) => edit(name, by))
    edit('app-worker.js', (code) =>
      hashes
        .reduce((text, [before, after]) => text.replace(before, after), code)
        .replace(/(id:.)\w{3}/, '$1new'),
    )
  }

  test('a new build opens at the next start, and an open page keeps its own files', async ({
    page,
    server,
    appDir,
  }) => {
    await openApp(page, server.url, script)
    await waitForPrecache(page)
    publish(appDir, {
      'index.html': (html) => html.replace('<html', '<html data-later'),
      'manifest.webmanifest': (text) => text.replace('柏舟集', 'later'),
    })

    const taken = page.evaluate(() =>
      new Promise((resolve) => navigator.serviceWorker.addEventListener('controllerchange', resolve)).then(
        () => 1,
      ),
    )
    await page.evaluate(async () => (await navigator.serviceWorker.ready).update())
    await taken
    const appName = () =>
      page.evaluate(async () => (await (await fetch('/manifest.webmanifest')).json()).name)
    expect(await appName()).toBe('柏舟集')

    await page.reload()
    await expect(page.locator('html[data-later]')).toBeAttached()
    expect(await appName()).toBe('later')
  })
})

test('an update that does not get as far as a page is dropped at the next start', async ({
  page,
  server,
}) => {
  await openApp(page, server.url, script)
  expect(
    await install(page, server, makeNewerPackage(key, (html) => html.replace(/<script.*<\/script>/s, ''))()),
  ).toBe(0)

  await page.reload()
  await expect(page.locator('html[data-later]')).toBeAttached()
  await page.reload()
  await expect(page.locator('html[data-later]')).not.toBeAttached()
  await expect(firstPage(page)).toBeVisible()
})

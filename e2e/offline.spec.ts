/*
 * Tests how the app starts and keeps its files when the server is gone, when the browser has
 * dropped a cache, and when a newer build or package has arrived. One key links the parts: its
 * public half goes into the platform script that openApp receives, and the same key is handed to
 * the packager of the update. Tests that stop the server first wait for the precache. The two ways
 * of updating differ: publish changes the build on the server, while install downloads an archive
 * and has the platform install it.
 */
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, type Page } from '@playwright/test'
import { sha256Base64 } from '../scripts/builtFiles'
import { publicKey } from '../scripts/updateKey.mjs'
import { newerPackager, newKey } from './support/updatePackage'
import { builtAppDir, type OwnServer, test } from './support/ownServer'
import { waitForPrecache, openApp, platformScript } from './support/platform'

const key = newKey()
let script: string

// Reloading without a server and the controllerchange event both depend on a service worker.
test.use({ serviceWorkers: 'allow' })
test.beforeAll(async () => {
  script = await platformScript(publicKey(key))
})

const firstPage = (page: Page) => page.locator('#app > *').first()

test('after the first visit the app opens without its server', async ({ page, server }) => {
  await openApp(page, server.url, script)
  // If the server stopped before the precache was complete, the reload could lack files.
  await waitForPrecache(page)
  await server.stop()

  await page.reload()
  await expect(firstPage(page)).toBeVisible()
})

test('a file that the app has stored is available offline after a restart', async ({
  page,
  context,
  server,
}) => {
  await openApp(page, server.url, script)
  const path = await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 30, height: 20 })
    const picture = await new Promise<Blob>((resolve) => canvas.toBlob((blob) => resolve(blob!)))
    return window.platform.files.save(picture, '展位.png')
  })
  await waitForPrecache(page)
  await page.close()
  await server.stop()

  // A new page in the same context shares its storage but nothing of the closed page's memory, so
  // the file must come from storage.
  const reopened = await context.newPage()
  await openApp(reopened, server.url, script)
  const stored = await reopened.evaluate(async (src) => {
    const image = Object.assign(new Image(), { src })
    await image.decode()
    const { files } = window.platform
    // A PNG file starts with one byte that is not a letter, followed by the letters PNG. Bytes 1
    // to 3, both included, therefore read "PNG", while a reply that ignored the range would
    // contain the whole file.
    const part = await fetch(src, { headers: { range: 'bytes=1-3' } })
    return {
      width: image.naturalWidth,
      exists: files.exists(src),
      name: (await files.info(src)).name,
      part: await part.text(),
    }
  }, path)
  expect(stored).toEqual({ width: 30, exists: true, name: '展位.png', part: 'PNG' })
})

test('old temporary files are deleted, except for those used by a draft', async ({ page, server }) => {
  await openApp(page, server.url, script)
  const remaining = await page.evaluate(async () => {
    const { files } = window.platform
    const save = (name: string) => files.save(new Blob(['x']), name)
    const paths = [
      await save('new.jpg'),
      await save('_doc/tmp/1700000000000-old.jpg'),
      await save('_doc/crop_1700000000000.jpg'),
      await save('_doc/tmp/1700000000000-drafted.jpg'),
      await save('_doc/bz_img_cache/3772q3_3.jpg'),
    ]
    // paths[1] and paths[3] have the same form of name, so only the mention in the draft's HTML
    // can save the latter.
    await files.removeOldTemporary(JSON.stringify([{ html: `<img src="${paths[3]}">` }]))
    // The method is passed without its object, so it must not rely on "this", and it must ignore
    // the index that map adds.
    return paths.map(files.exists)
  })
  expect(remaining).toEqual([true, false, false, true, true])
})

test('a file that the browser has evicted no longer counts as existing', async ({ page, server }) => {
  await openApp(page, server.url, script)
  const path = await page.evaluate(async () => {
    const path = await window.platform.files.save(new Blob(['x']), 'draft.jpg')
    // Deleting the cache directly bypasses the platform, which gets no chance to update what it
    // knows about its files.
    await caches.delete('documents')
    return path
  })
  await openApp(page, server.url, script)
  // The answer is polled because the app may notice the loss only some time after it has opened.
  await expect.poll(() => page.evaluate((path) => window.platform.files.exists(path), path)).toBe(false)
})

/** Lets the app download and install a package. Returns the error code, or 0. */
async function install(page: Page, server: OwnServer, archive: Uint8Array): Promise<number> {
  mkdirSync(join(server.dataDir, 'updates'), { recursive: true })
  writeFileSync(join(server.dataDir, 'updates/1.wgt'), archive)
  return page.evaluate(async () => {
    const { files, updates } = window.platform
    const path = await files.downloadTo('update/1.wgt', '/updates/1.wgt')
    // The code is extracted inside the page, since an error that crosses evaluate does not keep
    // its own properties.
    return updates.installPackage(path).then(
      () => 0,
      (error) => error.code,
    )
  })
}

test.describe('with a new build on the server', () => {
  test.use({
    // publish overwrites files of the build, so each test works on a copy. The code after use runs
    // when the test has ended.
    appDir: async ({}, use) => {
      const folder = mkdtempSync(join(tmpdir(), 'app-'))
      cpSync(builtAppDir, folder, { recursive: true })
      await use(folder)
      rmSync(folder, { recursive: true })
    },
  })

  /** Replaces the build on the server. `change` edits files whose names contain no hash. */
  function publish(appDir: string, change: Record<string, (text: string) => string>) {
    // Returns the hashes of the text before and after the change, which the caller needs to update
    // the worker.
    const edit = (name: string, by: (text: string) => string) => {
      const path = join(appDir, name)
      const [before, after] = [readFileSync(path, 'utf8'), by(readFileSync(path, 'utf8'))]
      writeFileSync(path, after)
      return [before, after].map(sha256Base64) as [string, string]
    }
    const hashes = Object.entries(change).map(([name, by]) => edit(name, by))
    // The worker comes last because it contains the hashes of the other files. Each old hash is
    // replaced by the new one, and the id gets "new" as its first three characters: id:"abcd
    // becomes id:"newd.
    edit('app-worker.js', (code) =>
      hashes
        .reduce((text, [before, after]) => text.replace(before, after), code)
        .replace(/(id:.)\w{3}/, '$1new'),
    )
  }

  test('a new build opens at the next start, and an open page keeps the files of its build', async ({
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

    // The listener is added before update() is called and is not awaited yet, otherwise the event
    // could pass unnoticed. The event itself cannot leave the page, so the promise gives 1.
    const controllerChange = page.evaluate(() =>
      new Promise((resolve) => navigator.serviceWorker.addEventListener('controllerchange', resolve)).then(
        () => 1,
      ),
    )
    await page.evaluate(async () => (await navigator.serviceWorker.ready).update())
    await controllerChange
    const appName = () =>
      page.evaluate(async () => (await (await fetch('/manifest.webmanifest')).json()).name)
    // The new worker already controls this page but must still answer with the old build's
    // manifest.
    expect(await appName()).toBe('柏舟集')

    await page.reload()
    await expect(page.locator('html[data-later]')).toBeAttached()
    expect(await appName()).toBe('later')
  })
})

test('an update that never shows a page is rolled back at the next start', async ({ page, server }) => {
  await openApp(page, server.url, script)
  // Without its scripts the packaged page opens but cannot show anything. The pattern is greedy
  // and spans lines, so it removes everything from the first script tag to the last closing one.
  expect(
    await install(page, server, newerPackager(key, (html) => html.replace(/<script.*<\/script>/s, ''))()),
  ).toBe(0)

  await page.reload()
  await expect(page.locator('html[data-later]')).toBeAttached()
  // The first reload opened the update, which showed no page. This second one must bring back the
  // earlier version.
  await page.reload()
  await expect(page.locator('html[data-later]')).not.toBeAttached()
  await expect(firstPage(page)).toBeVisible()
})

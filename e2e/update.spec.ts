import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, type Page } from '@playwright/test'
import { privateKey } from '../scripts/updateKey.mjs'
import { corruptPackage, newerPackager, newKey } from './support/updatePackage'
import { skipOnboarding } from './support/login'
import { type OwnServer, test } from './support/ownServer'
import { waitForPrecache } from './support/platform'

test.use({ serviceWorkers: 'allow' })

const pack = newerPackager(privateKey())

/** Puts a package on the server and offers it as an update. */
function offer({ context, dataDir }: OwnServer, archive: Uint8Array, more: object = {}): void {
  const folder = join(dataDir, 'updates')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, '9999.wgt'), archive)
  const value = {
    versionCode: 9999,
    versionName: '9.9.9',
    updateType: 'wgt',
    forceUpdate: false,
    updateLog: '海面更平静；船开得更快',
    downloadUrl: '/updates/9999.wgt',
    ...more,
  }
  context.db.run("INSERT OR REPLACE INTO config(key, value) VALUES('version', ?)", JSON.stringify(value))
}

const withdraw = ({ context }: OwnServer) => context.db.run("DELETE FROM config WHERE key = 'version'")

/** Opens the app and waits until it is cached: only then can it install updates. */
async function openInstalled(page: Page): Promise<void> {
  await skipOnboarding(page)
  await page.goto('/')
  await waitForPrecache(page)
}

const newerApp = (page: Page) => page.locator('html[data-later]')
const home = (page: Page) => page.getByRole('button', { name: '消息' })

test('a postponed update is not offered again, and an installed one runs after the restart', async ({
  page,
  server,
}) => {
  await openInstalled(page)
  offer(server, pack())
  await page.reload()
  await expect(page.getByRole('alertdialog')).toContainText('海面更平静')
  await page.getByRole('button', { name: '稍后再说' }).tap()

  const checked = page.waitForResponse('**/open/app/version/check*')
  await page.reload()
  await checked
  await expect(home(page)).toBeVisible()
  await expect(page.getByRole('alertdialog')).toBeHidden()

  offer(server, pack(10_000), { versionCode: 10_000 })
  await page.reload()
  await page.getByRole('button', { name: '立即更新' }).tap()
  await expect(page.getByRole('status').filter({ hasText: '热修复已就绪，重启后生效' })).toBeVisible()
  await page.getByRole('button', { name: '立即重启' }).tap()
  await expect(newerApp(page)).toBeAttached()
  await expect(home(page)).toBeVisible()

  const installed = () => page.evaluate(async () => (await (await caches.match('/installed'))?.json())?.next)
  await expect.poll(installed).toBeFalsy()
  await server.stop()
  await page.reload()
  await expect(newerApp(page)).toBeAttached()
  await expect(home(page)).toBeVisible()
})

test('an update that is corrupt, truncated, older or signed with another key is refused, and the app still runs', async ({
  page,
  server,
}) => {
  const refusals = [
    { archive: corruptPackage(pack()), message: '更新包格式不正确，请检查更新包是否完整' },
    { archive: pack(9999, newKey()), message: '更新包格式不正确，请检查更新包是否完整' },
    { archive: pack(1), message: '更新包版本号低于当前版本' },
    { archive: pack().subarray(0, 5000), message: '更新包格式不正确，请检查更新包是否完整' },
  ]

  await openInstalled(page)
  const [first, ...others] = refusals
  offer(server, first!.archive)
  await page.reload()
  await page.getByRole('button', { name: '立即更新' }).tap()
  const overlay = page.getByRole('dialog', { name: '更新失败' })
  await expect(overlay).toContainText(first!.message)
  for (const { archive, message } of others) {
    offer(server, archive)
    await page.getByRole('button', { name: '重试' }).tap()
    await expect(overlay).toContainText(message)
  }

  await page.getByRole('button', { name: '稍后' }).tap()
  await page.reload()
  await expect(home(page)).toBeVisible()
  await expect(newerApp(page)).not.toBeAttached()
})

test('a mandatory update blocks all other pages until it is installed', async ({ page, server }) => {
  await openInstalled(page)
  offer(server, pack(), { forceUpdate: true, downloadUrl: '/updates/none.wgt' })
  await page.reload()
  await expect(page.getByText('下载失败，HTTP 404')).toBeVisible()
  await expect(page.getByRole('progressbar')).toHaveAttribute('aria-valuenow', '0')

  offer(server, Buffer.from('not yet'), { forceUpdate: true })
  await page.goto('/#/pages/login/yinsi')
  await page.reload()
  await expect(page.getByRole('heading', { name: '发现新版本' })).toBeVisible()
  await expect(page.getByText('下载文件异常（仅 7 字节）')).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('heading', { name: '发现新版本' })).toBeVisible()

  offer(server, pack(), { forceUpdate: true })
  await page.getByRole('button', { name: '重试' }).tap()
  await expect(page.getByText('更新已就绪，重启后生效')).toBeVisible()
  withdraw(server) // the package contains the same build, which would be offered the update again
  await page.getByRole('button', { name: '立即重启' }).tap()
  await expect(newerApp(page)).toBeAttached()
  await expect(home(page)).toBeVisible()
})

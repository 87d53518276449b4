/*
 * Edits a profile through the app and checks the result where others meet it: on a second user's
 * phone, in the stored avatar file and in the QR code of a saved poster. Each test gets its own
 * server, whose database and files can be read directly, and logs in one or two users on separate
 * phones. The edit pages are left by saving, which leads back to the list of fields, or by going
 * back, which must drop what was typed.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { expect, type Page } from '@playwright/test'
import sharp from 'sharp'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import { addChoices } from '../server/db/seed/choices'
import { test } from './support/ownServer'
import { phoneOf } from './support/phones'
import { expectToast } from './support/toast'

// By default the library fetches its WebAssembly file over the network. Handing it the bytes from
// the installed package lets the codes be read without that, and it must happen before the first
// call of readBarcodes.
prepareZXingModule({
  overrides: {
    wasmBinary: readFileSync(createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm'))
      .buffer as ArrayBuffer,
  },
})

/**
 * A tap needs exactly one match, so rows that are in the document but not visible are left out.
 */
const row = (page: Page, name: RegExp) => page.locator('.menu-row').filter({ hasText: name, visible: true })
const save = (page: Page) => page.getByRole('button', { name: '确认', exact: true }).tap()

/**
 * The message alone is not enough: the next step taps a row of the edit page, so that page must be
 * back as well.
 */
async function waitUntilSaved(page: Page): Promise<void> {
  await expectToast(page, '保存成功')
  await expect(page.getByRole('heading', { name: '编辑资料' })).toBeVisible()
}

test("profile changes show on another user's phone, except for hidden fields", async ({
  browser,
  server,
}) => {
  addChoices(server.context)
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const { page } = anna
  await page.goto('/#/pages/mine/edit')

  // The names become regular expressions. With ^id only a row whose text starts with "id" matches,
  // not one that has these letters further on.
  for (const [name, text] of [
    ['昵称', '安娜小姐'],
    ['公司', '拾光家居'],
    ['我的简介', '一年四十场展'],
    ['^id', 'anna_2026'],
  ]) {
    await row(page, new RegExp(name)).tap()
    await page.getByRole('textbox').fill(text)
    // The id is only saved once the page has reported it as available.
    if (name === '^id') await expect(page.getByRole('status')).toHaveText('可用')
    await save(page)
    await waitUntilSaved(page)
  }

  await row(page, /居住城市/).tap()
  await row(page, /选择省份/).tap()
  await page.getByRole('button', { name: '浙江省' }).tap()
  await page.getByRole('button', { name: '杭州市' }).tap()
  // The first confirmation takes over the choice of province and city, the second one saves the
  // field.
  await save(page)
  await expect(row(page, /浙江省杭州市/)).toBeVisible()
  await save(page)
  await waitUntilSaved(page)

  await row(page, /职业/).tap()
  await row(page, /选择我的职业/).tap()
  await page.getByPlaceholder('搜索').fill('策划')
  await page.getByRole('button', { name: '展会策划' }).tap()
  await save(page)
  await expect(row(page, /会展 - 展会策划/)).toBeVisible()
  // Hides the occupation from others, which is why Ben must not find it at the end.
  await page.getByRole('switch').tap()
  await save(page)
  await waitUntilSaved(page)

  await row(page, /我的标签/).tap()
  await page.getByRole('button', { name: '摄影' }).tap()
  await save(page)
  await waitUntilSaved(page)

  await ben.page.goto(`/#/pages/user/user?userId=${anna.userId}&tab=ziliao`)
  await expect(ben.page.getByRole('heading', { name: '安娜小姐' })).toBeVisible()
  const homepage = ben.page.locator('.homepage-layout')
  for (const text of ['拾光家居', '一年四十场展', '浙江省杭州市', '摄影'])
    await expect(homepage.getByText(text).first()).toBeVisible()
  // An empty page would pass this too, so it comes after the other texts have appeared.
  await expect(homepage.getByText('展会策划')).toHaveCount(0)
})

test('unsaved profile texts return after a restart, but not after going back', async ({
  browser,
  server,
}) => {
  const { page } = await phoneOf(browser, server, '安娜')
  const open = async (name: string) => {
    await row(page, new RegExp(name)).tap()
    await expect(page.getByRole('heading', { name })).toBeVisible()
  }
  const goBack = () => page.getByRole('button', { name: '返回' }).filter({ visible: true }).tap()
  const tag = page.getByRole('button', { name: '摄影', exact: true })
  await page.goto('/#/pages/mine/edit_jianjie')
  await page.getByRole('textbox').fill('一年四十')
  await page.reload()
  await expect(page.getByRole('textbox')).toHaveValue('一年四十')
  await page.goto('/#/pages/mine/edit_biaoqian')
  await tag.tap()
  await page.reload()
  await expect(tag).toHaveAttribute('aria-pressed', 'true')

  await page.goto('/#/pages/mine/edit')
  // Each page is opened with its restored draft and left by going back. That has to discard the
  // draft, so the second visit shows an empty field and an unpressed tag.
  for (const name of ['我的简介', '我的标签']) {
    await open(name)
    await goBack()
  }
  await open('我的简介')
  await expect(page.getByRole('textbox')).toHaveValue('')
  await goBack()
  await open('我的标签')
  await expect(tag).toHaveAttribute('aria-pressed', 'false')
})

test('a large sideways photo becomes an upright avatar, also for other users', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const { page } = anna
  // The pixels are stored 4000 wide and 3000 high, but orientation 6 tells viewers to turn them by
  // 90 degrees. Shown properly the photo is 3000 by 4000, a ratio of 3 to 4.
  const photo = await sharp({ create: { width: 4000, height: 3000, channels: 3, background: '#c33' } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer()
  await page.goto('/#/pages/mine/edit_touxiang')
  await page.getByRole('button', { name: '更换头像' }).tap()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '用系统相册选择' }).tap()
  await (await chooser).setFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer: photo })
  await page.getByRole('dialog', { name: '预览' }).getByRole('button', { name: '确认' }).tap()
  await expectToast(page, '头像更新成功')

  await ben.page.goto(`/#/pages/user/user?userId=${anna.userId}`)
  const image = ben.page.locator('.homepage-header .face img')
  // The server reduces avatars to their display size, so only the ratio can be compared.
  await expect
    .poll(() => image.evaluate((image: HTMLImageElement) => image.naturalWidth / image.naturalHeight))
    .toBe(3 / 4)
  // The path in the database leads to the file on disk, where the full size can be checked: 1080
  // by 1440 is again 3 to 4.
  const avatar = server.context.db.value<string>('SELECT avatar FROM users WHERE id = ?', anna.userId)!
  const { width, height } = await sharp(join(server.context.filesDir, avatar)).metadata()
  expect([width, height]).toEqual([1080, 1440])
})

for (const { path, size } of [
  { path: '/pages/mine/ewm', size: [750, 1440] },
  { path: '/pages/post/card_yu_erweima', size: [750, 1623] }, // fills the screen
])
  test(`the QR code of the poster on ${path} leads to the user's homepage, also with a long name and no avatar`, async ({
    browser,
    server,
  }) => {
    // The last character is a single emoji of three code points, or five UTF-16 units, so the
    // length of this name depends on how it is counted.
    const name = '一个有二十个字的名字用来看看会不会太长啊👩‍🎨'
    const { page, userId } = await phoneOf(browser, server, name)
    await page.goto(`/#${path}`)
    await expect(page.getByRole('img', { name: /二维码/ })).toBeVisible()
    const saved = page.waitForEvent('download')
    await page.getByRole('button', { name: '保存' }).tap()

    // The reader expects four bytes per pixel, so an alpha channel is added before the picture is
    // unpacked.
    const { data, info } = await sharp(await (await saved).path())
      .ensureAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true })
    const { width, height } = info
    const codes = await readBarcodes({
      data: new Uint8ClampedArray(data),
      width,
      height,
      colorSpace: 'srgb',
    })
    expect([width, height]).toEqual(size)
    // Comparing the whole list also fails if the poster has no readable code or more than one.
    expect(codes.map(({ text }) => text)).toEqual([`${server.url}/#/pages/user/user?userId=${userId}`])
  })

import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect } from '@playwright/test'
import sharp from 'sharp'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import { test } from './support/ownServer'
import { phoneOf } from './support/phones'

prepareZXingModule({
  overrides: {
    wasmBinary: readFileSync(createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm'))
      .buffer as ArrayBuffer,
  },
})

test('the saved poster leads any reader to the homepage, also with a long name and no picture', async ({
  browser,
  server,
}) => {
  const { page, userId } = await phoneOf(browser, server, '一个有二十个字的名字用来看看会不会太长啊👩‍🎨')
  await page.goto('/#/pages/mine/ewm')
  await expect(page.getByRole('img', { name: '我的二维码' })).toBeVisible()
  const saved = page.waitForEvent('download')
  await page.getByRole('button', { name: '保存' }).tap()

  const { data, info } = await sharp(await (await saved).path())
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  const { width, height } = info
  const codes = await readBarcodes({ data: new Uint8ClampedArray(data), width, height, colorSpace: 'srgb' })
  expect([width, height]).toEqual([750, 1440])
  expect(codes.map(({ text }) => text)).toEqual([`${server.url}/#/pages/user/user?userId=${userId}`])
})

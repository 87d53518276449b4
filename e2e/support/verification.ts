import { expect, type Page } from '@playwright/test'
import sharp from 'sharp'

const photo = (colour: string): Promise<Buffer> =>
  sharp({ create: { width: 1600, height: 1000, channels: 3, background: colour } })
    .jpeg()
    .toBuffer()

export async function choosePhoto(page: Page, side: string, colour: string): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: side }).tap()
  const stored = page.waitForResponse(/\/open\/file\/upload/)
  await (await chooser).setFiles({ name: 'card.jpg', mimeType: 'image/jpeg', buffer: await photo(colour) })
  await stored
  await expect(page.getByRole('button', { name: `已上传${side}` })).toBeVisible()
}

/** Selects an identity card without an expiry date. */
export async function chooseValidity(page: Page): Promise<void> {
  await page.getByRole('button', { name: /身份证有效期/ }).tap()
  await page.getByRole('button', { name: '下一步' }).tap()
  await page.getByText('长期有效').tap()
  await page.getByRole('button', { name: '确定' }).tap()
}

/** Submits the application and returns to the overview. */
export async function submitApplication(page: Page, button: string): Promise<void> {
  await page.getByRole('button', { name: button, exact: true }).tap()
  const done = page.getByRole('alertdialog', { name: '提交成功' })
  await done.getByRole('button', { name: '确定' }).tap()
  await expect(page.getByRole('heading', { name: '认证', exact: true })).toBeVisible()
}

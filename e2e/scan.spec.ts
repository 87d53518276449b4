import { mkdirSync, writeFileSync } from 'node:fs'
import { test as base, expect } from '@playwright/test'
import sharp from 'sharp'
import { fixtureURL } from './fixtureUrl.ts'
import { qrCodeImage } from './support/qrCodeImage'

const LINK = 'https://example.com/#/pages/user/user?userId=15'
const FILM = `test-results/code-${process.pid}.mjpeg`

/** The browser's camera shows a film of a code. */
const test = base.extend<object, { launchOptions: { args?: string[] } }>({
  launchOptions: [
    async ({ launchOptions }, use) => {
      mkdirSync('test-results', { recursive: true })
      writeFileSync(FILM, await qrCodeImage(LINK, 640, 480, 300))
      await use({
        ...launchOptions,
        args: [...launchOptions.args!, `--use-file-for-fake-video-capture=${FILM}`],
      })
    },
    { scope: 'worker' },
  ],
})

test.use({ baseURL: fixtureURL })

test('the camera reads a code, and is free once its view has gone', async ({ page }) => {
  await page.addInitScript(() => {
    const { mediaDevices } = navigator
    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    mediaDevices.getUserMedia = async (wanted) => {
      const camera = await open(wanted)
      Object.assign(window, {
        isCameraFree: () => camera.getTracks().every((track) => track.readyState === 'ended'),
      })
      return camera
    }
  })
  await page.goto('/#/pages/scan')
  await expect(page.getByRole('status')).toHaveText(LINK)

  await page.getByRole('button', { name: 'light' }).tap()
  await expect(page.getByText('toggleLight:fail not supported')).toBeVisible()

  const isFree = () => page.evaluate(() => (window as unknown as { isCameraFree(): boolean }).isCameraFree())
  expect(await isFree()).toBe(false)
  await page.getByRole('button', { name: 'close' }).tap()
  await expect.poll(isFree).toBe(true)
})

test('a photo gives its code also when that is small, and a photo without one gives none', async ({
  page,
}) => {
  await page.goto('/#/pages/scan')
  await page.getByRole('button', { name: 'close' }).tap()
  const read = async (photo: Buffer) => {
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'photo' }).tap()
    await (await chooser).setFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer: photo })
  }
  await read(
    await sharp({ create: { width: 90, height: 90, channels: 3, background: '#999' } })
      .jpeg()
      .toBuffer(),
  )
  await expect(page.getByRole('status')).toHaveText('nothing')
  await read(await qrCodeImage(LINK, 4000, 3000, 130))
  await expect(page.getByRole('status')).toHaveText(LINK)
})

test('who does not let the app use the camera is told apart from who has none', async ({ page }) => {
  const refuse = (name: string) =>
    page.addInitScript((reason) => {
      navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', reason))
    }, name)
  await refuse('NotAllowedError')
  await page.goto('/#/pages/scan')
  await expect(page.getByRole('status')).toHaveText('refused')
  await refuse('NotFoundError')
  await page.reload()
  await expect(page.getByRole('status')).toHaveText('missing')
})

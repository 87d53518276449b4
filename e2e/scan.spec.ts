/*
 * Tests a QR code scanner with a fake camera, with photos from the file chooser and with a camera
 * that can't be opened. The page's status line gives the outcome: the decoded link, `nothing`, or
 * the kind of failure. Init scripts replace `getUserMedia` before the page's own code runs, either
 * to keep hold of the stream or to reject the request.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { test as base, expect } from '@playwright/test'
import sharp from 'sharp'
import { fixtureURL } from './fixtureUrl.ts'
import { qrCodeImage } from './support/qrCodeImage'

const LINK = 'https://example.com/#/pages/user/user?userId=15'
/**
 * The process id keeps workers that run in parallel from writing to the same file.
 */
const CAMERA_VIDEO = `test-results/code-${process.pid}.mjpeg`

/** The browser's fake camera shows a QR code. */
const test = base.extend<object, { launchOptions: { args?: string[] } }>({
  launchOptions: [
    async ({ launchOptions }, use) => {
      mkdirSync('test-results', { recursive: true })
      // Written before `use`, because the browser is launched with the path of this file.
      writeFileSync(CAMERA_VIDEO, await qrCodeImage(LINK, 640, 480, 300))
      await use({
        ...launchOptions,
        args: [...launchOptions.args!, `--use-file-for-fake-video-capture=${CAMERA_VIDEO}`],
      })
    },
    { scope: 'worker' },
  ],
})

test.use({ baseURL: fixtureURL })

test('the camera reads a QR code, and is released when its view closes', async ({ page }) => {
  await page.addInitScript(() => {
    const { mediaDevices } = navigator
    // Without `bind`, the browser's method would lose its `mediaDevices` object and throw when
    // called.
    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    mediaDevices.getUserMedia = async (constraints) => {
      const camera = await open(constraints)
      // The stream can't be passed from the page to the test, so the page offers a function that
      // returns a plain boolean.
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
  // Shows that the camera really was in use; otherwise the check after closing would prove
  // nothing.
  expect(await isFree()).toBe(false)
  await page.getByRole('button', { name: 'close' }).tap()
  await expect.poll(isFree).toBe(true)
})

test('a small QR code is found in a large photo, and a photo without one gives no result', async ({
  page,
}) => {
  await page.goto('/#/pages/scan')
  await page.getByRole('button', { name: 'close' }).tap()
  const readPhoto = async (photo: Buffer) => {
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'photo' }).tap()
    await (await chooser).setFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer: photo })
  }
  // The plain photo goes first. Once the status reads `nothing`, a link can't be left over from
  // the camera.
  await readPhoto(
    await sharp({ create: { width: 90, height: 90, channels: 3, background: '#999' } })
      .jpeg()
      .toBuffer(),
  )
  await expect(page.getByRole('status')).toHaveText('nothing')
  // The code takes up 130 of 4000 pixels, about 3% of the width.
  await readPhoto(await qrCodeImage(LINK, 4000, 3000, 130))
  await expect(page.getByRole('status')).toHaveText(LINK)
})

test('a denied camera permission and a missing camera are reported differently', async ({ page }) => {
  const failWith = (name: string) =>
    page.addInitScript((reason) => {
      navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', reason))
    }, name)
  await failWith('NotAllowedError')
  await page.goto('/#/pages/scan')
  await expect(page.getByRole('status')).toHaveText('refused')
  await failWith('NotFoundError')
  // An init script takes effect at the next load, so the second error needs a reload.
  await page.reload()
  await expect(page.getByRole('status')).toHaveText('missing')
})

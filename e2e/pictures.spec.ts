/*
 * Tests the platform's picture functions on real image data, without starting the app. Each test
 * gets an empty host page with the platform script in it, has the browser produce a picture, and
 * brings the bytes back to Node. There sharp checks size, format and single pixels, and jsQR reads
 * the code.
 */
import { expect, type Page, test } from '@playwright/test'
import jsQR from 'jsqr'
import sharp from 'sharp'
import { platformScript } from './support/platform'

let script: string

test.beforeAll(async () => {
  script = await platformScript('')
})

test.beforeEach(async ({ page }) => {
  // A plain file from the server gives the page the app's origin, so paths such as
  // /static/img/user.png work, while none of the app's own code runs.
  await page.goto('/manifest.webmanifest')
  await page.addScriptTag({ content: script })
})

interface Compression {
  quality: number
  type?: 'webp'
  width?: number
  clip?: { left: number; top: number; width: number; height: number }
}

/** Compresses a photo as the app does before an upload. */
async function compress(page: Page, photo: Buffer, options: Compression): Promise<Buffer> {
  await page.setContent('<input type="file">')
  await page.locator('input').setInputFiles({ name: 'photo', mimeType: 'image/jpeg', buffer: photo })
  // The photo takes the same path as in the app: it is saved, compressed to a new file and read
  // back. The bytes return as an ordinary array because evaluate passes only plain values.
  const data = await page.evaluate(async (how) => {
    const [file] = document.querySelector('input')!.files!
    const { files, media } = window.platform
    const result = await files.read(await media.compressImage(await files.save(file!), how))
    return [...new Uint8Array(await result.arrayBuffer())]
  }, options)
  return Buffer.from(data)
}

const colourAt = async (picture: Buffer, left: number, top: number): Promise<number[]> => {
  const { data } = await sharp(picture)
    .extract({ left, top, width: 1, height: 1 })
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  // Reduces each channel to a step from 0 to 4, so small losses from compression do not matter:
  // 250 / 64 = 3.9 gives 4, and 12 / 64 = 0.2 gives 0.
  return [...data].map((value) => Math.round(value / 64))
}

const [RED, BLUE, WHITE] = [
  [4, 0, 0],
  [0, 0, 4],
  [4, 4, 4],
]

test('compression turns a large sideways photo upright and reduces its size, whole or cropped', async ({
  page,
}) => {
  // Noise compresses badly, which makes the file as large as that of a real camera.
  const noise = { type: 'gaussian' as const, mean: 128, sigma: 60 }
  const photo = await sharp({ create: { width: 4000, height: 3000, channels: 3, background: '#888', noise } })
    // The phone was held sideways: the left edge of the data is the top of the photo.
    .composite([
      { input: { create: { width: 1000, height: 3000, channels: 3, background: 'red' } }, left: 0, top: 0 },
      {
        input: { create: { width: 1000, height: 3000, channels: 3, background: 'blue' } },
        left: 3000,
        top: 0,
      },
    ])
    .withMetadata({ orientation: 6 })
    .jpeg({ quality: 97 })
    .toBuffer()
  expect(photo.length).toBeGreaterThan(5_000_000)

  // Orientation 6 turns the stored 4000 × 3000 pixels into an upright 3000 × 4000. At a width of
  // 1080 the height is 1080 × 4 / 3 = 1440, with red in the top 360 rows and blue in the last 360.
  const whole = await compress(page, photo, { quality: 88, width: 1080 })
  expect(await sharp(whole).metadata()).toMatchObject({ width: 1080, height: 1440 })
  expect(whole.length).toBeLessThan(1_000_000)
  expect(await colourAt(whole, 540, 20)).toEqual(RED)
  expect(await colourAt(whole, 540, 1420)).toEqual(BLUE)

  const upload = await compress(page, photo, { quality: 88, width: 1080, type: 'webp' })
  expect(await sharp(upload).metadata()).toMatchObject({ format: 'webp', width: 1080, height: 1440 })
  expect(upload.length).toBeLessThan(whole.length)

  // The clip is measured in the upright photo at full size. Rows 3000 to 4000 are the blue
  // quarter, and 3000 × 1000 scaled to a width of 1440 gives a height of 480.
  const clip = { left: 0, top: 3000, width: 3000, height: 1000 }
  const cropped = await compress(page, photo, { quality: 95, width: 1440, clip })
  expect(await sharp(cropped).metadata()).toMatchObject({ width: 1440, height: 480 })
  expect(await colourAt(cropped, 20, 20)).toEqual(BLUE)
})

test('compression makes transparent areas white, and never enlarges a picture', async ({ page }) => {
  const logo = await sharp({ create: { width: 200, height: 100, channels: 4, background: '#00000000' } })
    .composite([
      { input: { create: { width: 50, height: 100, channels: 3, background: 'red' } }, left: 0, top: 0 },
    ])
    .png()
    .toBuffer()
  const sent = await compress(page, logo, { quality: 88, width: 1080 })
  // The logo is narrower than the requested 1080 and must keep its 200 × 100 pixels.
  expect(await sharp(sent).metadata()).toMatchObject({ width: 200, height: 100 })
  expect(await colourAt(sent, 10, 50)).toEqual(RED)
  // This point lies to the right of the red part, where the logo is fully transparent. JPEG has no
  // transparency, so the colour must have been filled in.
  expect(await colourAt(sent, 150, 50)).toEqual(WHITE)
})

test('a QR code with an avatar in its middle is readable, also if the first avatar is missing', async ({
  page,
}) => {
  const link = 'https://example.com/#/pages/user/user?userId=15'
  const data = await page.evaluate(async (text) => {
    const { files, qrPicture } = window.platform
    // The first picture does not exist, so the avatar can only come from the fallback.
    const options = {
      centerPicture: '/no/such.png',
      fallbackPicture: '/static/img/user.png',
      hasMargin: true,
    }
    const picture = await files.read(await qrPicture(text, options))
    return [...new Uint8Array(await picture.arrayBuffer())]
  }, link)
  const { data: pixels, info } = await sharp(Buffer.from(data))
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  // The avatar hides part of the code, and the reader has to recover the exact link in spite of
  // it.
  expect(jsQR(new Uint8ClampedArray(pixels), info.width, info.height)?.data).toBe(link)

  // Byte offset of the centre pixel: full rows above it plus half a row, times four bytes per
  // pixel.
  const middle = ((info.height >> 1) * info.width + (info.width >> 1)) * 4
  // Reads 80 pixels of the middle row as single numbers. 160 bytes are 40 pixels, so the strip
  // runs from 40 pixels left of the centre to 39 right of it.
  const avatarColours = new Set(
    Array.from({ length: 80 }, (_, i) => pixels.readUInt32BE(middle - 160 + i * 4)),
  )
  // An evenly filled middle would give one colour only.
  expect(avatarColours.size).toBeGreaterThan(1)
})

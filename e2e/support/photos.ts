/*
 * Creates JPEGs in memory and hands them to the page through the browser's file chooser, so tests
 * need no image files.
 */
import { type FileChooser, type Page, test } from '@playwright/test'
import sharp from 'sharp'

/** A new photo for `setFiles`. */
export const photo = async (width: number, height: number) => ({
  name: `${width}x${height}.jpg`,
  mimeType: 'image/jpeg',
  buffer: await sharp({ create: { width, height, channels: 3, background: '#0a84ff' } })
    .jpeg()
    .toBuffer(),
})

/** Opens the system's photo picker. On Android the app's own album comes first. */
export async function openSystemPicker(page: Page, open: () => Promise<void>): Promise<FileChooser> {
  // Listening starts before the taps, since an earlier event would be missed. Awaiting it here
  // would block the taps that trigger it.
  const chooser = page.waitForEvent('filechooser')
  await open()
  if (test.info().project.name !== 'iphone') await page.getByRole('button', { name: '用系统相册选择' }).tap()
  return chooser
}

export async function pickPhotos(page: Page, ...sizes: [number, number][]): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: /用系统相册选择|\+ 选择照片/ }).tap()
  await (await chooser).setFiles(await Promise.all(sizes.map((size) => photo(...size))))
}

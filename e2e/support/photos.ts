import { type FileChooser, type Page, test } from '@playwright/test'
import sharp from 'sharp'

/** A new photo, as a field for files takes it. */
export const photo = async (width: number, height: number) => ({
  name: `${width}x${height}.jpg`,
  mimeType: 'image/jpeg',
  buffer: await sharp({ create: { width, height, channels: 3, background: '#0a84ff' } })
    .jpeg()
    .toBuffer(),
})

/** The system's window for photos and films, which `open` leads to. Android first offers the way within the app. */
export async function openAlbum(page: Page, open: () => Promise<void>): Promise<FileChooser> {
  const chooser = page.waitForEvent('filechooser')
  await open()
  if (test.info().project.name !== 'iphone') await page.getByRole('button', { name: '用系统相册选择' }).tap()
  return chooser
}

/** Chooses new photos of these sizes from the phone's own album. */
export async function pickPhotos(page: Page, ...sizes: [number, number][]): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: /用系统相册选择|\+ 选择照片/ }).tap()
  await (await chooser).setFiles(await Promise.all(sizes.map((size) => photo(...size))))
}

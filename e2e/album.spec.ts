/*
 * Tests choosing photos for a comment from a folder on the device. The system's folder picker
 * can't be operated by a test, so it is replaced by one that returns a folder in the browser's
 * private file system, which `takePhotos` fills first. `openAlbum` then goes through a post's
 * comment field to the album, where the tests select photos, scroll and switch folders.
 */
import { expect, type Page, test } from '@playwright/test'
import { waitForFieldToSettle } from './support/keyboard'
import { logIn } from './support/login'

const POST = 2019
const PHOTOS = 50

test.beforeEach(async ({ page }) => {
  await logIn(page, '13800000009')
  // Replaces the system's folder picker with a folder of the browser's private file system.
  await page.addInitScript(() => {
    const root = () => navigator.storage.getDirectory()
    // Doesn't create the folder, so it fails unless `takePhotos` has run before the picker is
    // used.
    const picker = async () => (await root()).getDirectoryHandle('DCIM')
    Object.assign(window, { showDirectoryPicker: picker })
  })
})

/** Adds numbered photos to the album, the newest last. Every tenth one is in a second folder. */
async function takePhotos(page: Page, count: number): Promise<void> {
  await page.goto('/')
  // This function runs in the browser and can't see the test's variables, so the count is passed
  // in as an argument.
  await page.evaluate(async (last) => {
    const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('DCIM', { create: true })
    const canvas = new OffscreenCanvas(40, 30)
    canvas.getContext('2d')!.fillRect(0, 0, 20, 30)
    const picture = await canvas.convertToBlob({ type: 'image/jpeg' })
    for (let n = 1; n <= last; n++) {
      // For 50 photos, numbers 10, 20, 30, 40 and 50 go to the second folder, which is why the
      // album later lists 5项 for it.
      const album = await folder.getDirectoryHandle(n % 10 ? 'Camera' : "It's mine", { create: true })
      const file = await (await album.getFileHandle(`${n}.jpg`, { create: true })).createWritable()
      await file.write(picture)
      // The content reaches the file only when the stream is closed. Waiting for each file also
      // keeps the order of their times.
      await file.close()
    }
  }, count)
}

async function openAlbum(page: Page): Promise<void> {
  await page.goto(`/#/pages/info/info?id=${POST}`)
  await page.getByRole('button', { name: '说点什么吧!' }).first().tap()
  await waitForFieldToSettle(page)
  await page.locator('.cmt-panel').getByRole('button', { name: '图片', exact: true }).tap()
  await expect(album(page)).toBeVisible()
}

const album = (page: Page) => page.getByRole('dialog', { name: '相册' })
const photo = (page: Page, n: number) => album(page).getByRole('button', { name: `照片 ${n}`, exact: true })

test('photos from the album are added to a comment, and the next time the album does not ask for its folder', async ({
  page,
}) => {
  await takePhotos(page, 3)
  await openAlbum(page)
  await album(page).getByRole('button', { name: '选择照片文件夹' }).tap()
  await photo(page, 3).tap()
  await photo(page, 1).tap()
  // The badge shows the order of selection: photo 3 was tapped first, so photo 1 is number 2.
  await expect(photo(page, 1)).toHaveText('2')
  await album(page).getByRole('button', { name: '确定(2)' }).tap()
  await expect(album(page)).toBeHidden()

  const comment = page.locator('.cmt-panel')
  await expect(comment.getByRole('listitem')).toHaveCount(2)
  const sent = page.waitForRequest('**/open/interaction/review/add')
  await comment.getByRole('button', { name: '发送' }).first().tap()
  const images = new URLSearchParams((await sent).postData()!).get('images')!
  // The images are sent as one field separated by semicolons. Both names end in .webp although the
  // photos were JPEG files.
  expect(images.split(';')).toEqual([expect.stringMatching(/\.webp$/), expect.stringMatching(/\.webp$/)])
  await expect(comment).toBeHidden()

  // Leaving the app forces a full reload; otherwise the same address would keep the running page
  // and its memory. The photos must then appear without choosing the folder again.
  await page.goto('about:blank')
  await openAlbum(page)
  await expect(photo(page, 3)).toBeVisible()
})

test('a long album loads page by page, and its folders are listed as albums', async ({ page }) => {
  await takePhotos(page, PHOTOS)
  await openAlbum(page)
  await album(page).getByRole('button', { name: '选择照片文件夹' }).tap()
  await expect(photo(page, 1).locator('img')).toBeVisible()
  // Each loaded page makes the area longer, so one scroll isn't enough. The short timeout lets the
  // block scroll again soon until the last photo shows.
  await expect(async () => {
    await album(page)
      .locator('.scroll-area')
      .evaluate((area) => area.scrollTo(0, area.scrollHeight))
    await expect(photo(page, PHOTOS).locator('img')).toBeVisible({ timeout: 500 })
  }).toPass()

  await album(page).getByRole('button', { name: '最近项目' }).tap()
  await album(page).getByRole('button', { name: "It's mine 5项" }).tap()
  await expect(photo(page, 5)).toBeVisible()
  // Photos are numbered by their place in the open album, not by file name: five files give 照片 1
  // to 5.
  await expect(photo(page, 6)).toBeHidden()

  await page.goBack()
  await expect(album(page)).toBeHidden()
  await expect(page.locator('.cmt-panel')).toBeVisible()
})

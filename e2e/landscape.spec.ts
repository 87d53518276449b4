import { expect, type Page } from '@playwright/test'
import { enter } from './support/login'
import { test } from './support/ownServer'
import { addVideos, expectToPlay, openVideo, playing, title } from './support/videos'

const fullscreenButton = (page: Page) => page.getByRole('button', { name: '全屏观看' })
const backButton = (page: Page) => page.getByRole('button', { name: '退出全屏' })

/** The way to the controls on a phone held sideways. */
async function showControls(page: Page): Promise<void> {
  await page.getByRole('button', { name: '显示控制栏' }).tap()
  await expect(backButton(page)).toBeVisible()
}

for (const platform of ['android', 'ios'])
  test(`a wide video on ${platform} lies down, and stands up again as it was by each way back`, async ({
    page,
    server,
  }) => {
    addVideos(server, 2)
    await enter(page)
    await openVideo(page, 2, platform)
    await expectToPlay(page)

    const waysBack = {
      button: async () => {
        await showControls(page)
        await backButton(page).tap()
      },
      'back key': () => page.goBack(),
      browser: () => page.evaluate(() => document.exitFullscreen()),
    }
    for (const [way, goBack] of Object.entries(waysBack))
      await test.step(way, async () => {
        const [before = 0] = await playing(page)
        await fullscreenButton(page).tap()
        await expect(page.getByRole('button', { name: '显示控制栏' })).toBeVisible()
        await expect(title(page, 2)).toBeHidden()
        await expect.poll(() => page.evaluate(() => Boolean(document.fullscreenElement))).toBe(true)

        await goBack()
        await expect(title(page, 2)).toBeVisible()
        await expect(fullscreenButton(page)).toBeVisible()
        await expect.poll(() => page.evaluate(() => Boolean(document.fullscreenElement))).toBe(false)
        await expectToPlay(page, before)
      })
  })

test('back closes the panel beside a video first, and a chosen speed stays', async ({ page, server }) => {
  addVideos(server, 2)
  await enter(page)
  await openVideo(page, 2)
  await expectToPlay(page)
  await fullscreenButton(page).tap()
  await showControls(page)
  await page.getByRole('button', { name: '倍数' }).tap()
  const panel = page.getByRole('dialog', { name: '倍数' })
  await expect(panel).toBeVisible()
  await page.goBack()
  await expect(panel).toBeHidden()

  await page.getByRole('button', { name: '倍数' }).tap()
  await panel.getByRole('button', { name: '0.5X' }).tap()
  await page.goBack()
  await expect(title(page, 2)).toBeVisible()
  const rates = page
    .locator('video')
    .evaluateAll((films: HTMLVideoElement[]) => films.map((film) => film.playbackRate))
  expect(await rates).toEqual([0.5, 0.5])
})

/*
 * Plays a video in landscape full screen on a phone and checks the ways out, panels opened on top,
 * and dragging. Each test gives its server two videos, opens one and waits until it plays before
 * it taps the full-screen button. Full screen starts with the controls hidden, so `showControls`
 * has to come before a tap on one of them. Full screen turns the page by a quarter, which is why
 * the last test swaps the axes of its drags.
 */
import { expect, type Locator, type Page } from '@playwright/test'
import { addMark, addUser } from '../server/db/seed/insert'
import { skipOnboarding } from './support/login'
import { logInAsNewUser, test } from './support/ownServer'
import { centreOf, drag } from './support/touch'
import { addVideos, expectToPlay, openVideo, playingPositions, title } from './support/videos'

const fullscreenButton = (page: Page) => page.getByRole('button', { name: '全屏观看' })
const backButton = (page: Page) => page.getByRole('button', { name: '退出全屏' })

/**
 * Waiting for the back button makes sure that the controls are on the screen before the caller
 * goes on to tap one of them.
 */
async function showControls(page: Page): Promise<void> {
  await page.getByRole('button', { name: '显示控制栏' }).tap()
  await expect(backButton(page)).toBeVisible()
}

test('a wide video opens in landscape full screen, and each way back restores the portrait view @iphone', async ({
  page,
  server,
}) => {
  addVideos(server, 2)
  await skipOnboarding(page)
  await openVideo(page, 2)
  await expectToPlay(page)

  // Three separate routes out of full screen: the app's own button, the history, and the browser
  // itself, which ends it without a tap in the app.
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
      // The position before full screen is the baseline for the check after the way back; with no
      // video playing it falls back to 0.
      const [before = 0] = await playingPositions(page)
      await fullscreenButton(page).tap()
      await expect(page.getByRole('button', { name: '显示控制栏' })).toBeVisible()
      await expect(title(page, 2)).toBeHidden()
      // Polled, because the browser enters and leaves full screen asynchronously.
      await expect.poll(() => page.evaluate(() => Boolean(document.fullscreenElement))).toBe(true)

      await goBack()
      await expect(title(page, 2)).toBeVisible()
      await expect(fullscreenButton(page)).toBeVisible()
      await expect.poll(() => page.evaluate(() => Boolean(document.fullscreenElement))).toBe(false)
      await expectToPlay(page, before)
    })
})

test('in full screen, back closes an open panel first, and the selected speed is kept', async ({
  page,
  server,
}) => {
  addVideos(server, 2)
  await skipOnboarding(page)
  await openVideo(page, 2)
  await expectToPlay(page)
  await fullscreenButton(page).tap()
  await showControls(page)
  await page.getByRole('button', { name: '倍数' }).tap()
  const panel = page.getByRole('dialog', { name: '倍数' })
  await expect(panel).toBeVisible()
  await page.goBack()
  await expect(panel).toBeHidden()

  // This tap needs the controls, so the first step back must have closed the panel alone and not
  // full screen as well.
  await page.getByRole('button', { name: '倍数' }).tap()
  await panel.getByRole('button', { name: '0.5X' }).tap()
  await page.goBack()
  await expect(title(page, 2)).toBeVisible()
  const rates = page
    .locator('video')
    .evaluateAll((videos: HTMLVideoElement[]) => videos.map((video) => video.playbackRate))
  // Both `video` elements must have the speed, not only the one on the screen.
  expect(await rates).toEqual([0.5, 0.5])
})

test('on a rotated page, lists and sliders follow the finger as they do in portrait', async ({
  page,
  server,
}) => {
  addVideos(server, 2)
  const viewer = await logInAsNewUser(page, server, '阿岚')
  // Enough followers to make the strip in the share panel wider than its visible part; otherwise
  // `scrollLeft` would stay at 0.
  for (let n = 1; n <= 12; n++)
    addMark(server.context, addUser(server.context, { nickname: `粉丝${n}` }), 'follow', viewer)
  await openVideo(page, 2)
  await expectToPlay(page)
  await fullscreenButton(page).tap()
  await showControls(page)

  /** The page is rotated: right for the viewer is down for the phone. */
  const dragHorizontally = async (target: Locator, px: number) => {
    const from = await centreOf(target)
    await drag(page, from, { x: from.x, y: from.y + px })
  }
  await page.getByRole('button', { name: '分享' }).tap()
  const strip = page.getByRole('dialog').getByRole('button', { name: /粉丝/ })
  // The finger moves 200 px up on the phone, which is left for the viewer, so the strip scrolls on
  // by more than 150 px.
  await dragHorizontally(strip.nth(2), -200)
  const followerStrip = page.locator('.fan-strip')
  await expect.poll(() => followerStrip.evaluate((element) => element.scrollLeft)).toBeGreaterThan(150)
  await page.goBack()

  await page.getByRole('button', { name: '更多' }).tap()
  await page.getByRole('button', { name: '弹幕设置' }).tap()
  const slider = page.getByRole('slider', { name: '不透明度' })
  // 150 px to the left of the centre reaches the low end of the slider, hence the value 0.
  await dragHorizontally(slider, -150)
  await expect(slider).toHaveValue('0')
})

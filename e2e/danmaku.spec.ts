/*
 * One user pauses a video and writes a danmaku comment, then a second user opens the same video
 * and sees it move across. The second stored in the database links the two halves: the other
 * viewer's position must have reached it when the line shows.
 */
import { expect } from '@playwright/test'
import { logInAsNewUser, test } from './support/ownServer'
import { expectToast } from './support/toast'
import { addVideos, expectToPlay, openVideo, playingPositions } from './support/videos'

test('a danmaku comment flies over the video for other viewers, at the second at which it was written', async ({
  page,
  browser,
  server,
}) => {
  addVideos(server, 2)
  await logInAsNewUser(page, server, '阿岚')
  await openVideo(page, 2)
  await expectToPlay(page, 2)
  await page.getByRole('button', { name: '暂停' }).tap()
  await page.getByRole('button', { name: '发弹幕' }).tap()
  await page.getByPlaceholder('发个弹幕').fill('灯亮了')
  await page.getByPlaceholder('发个弹幕').press('Enter') // the button moves down, since no keyboard opens: a tap could miss it
  await expectToast(page, '弹幕已发送')
  await expect(page.getByPlaceholder('发个弹幕')).toBeHidden()
  const second = server.context.db.value<number>("SELECT second FROM comments WHERE kind = 'danmu'")!
  expect(second).toBeGreaterThanOrEqual(2)

  // A context created by hand gets the address of this test's server here, and touch input, which
  // taps need.
  const other = await (
    await browser.newContext({ baseURL: new URL(page.url()).origin, hasTouch: true })
  ).newPage()
  await logInAsNewUser(other, server, '本')
  await openVideo(other, 2)
  const line = other.getByText('灯亮了')
  await expect(line).toBeInViewport()
  expect((await playingPositions(other))[0]).toBeGreaterThanOrEqual(second)

  const place = (await line.boundingBox())!.x
  // A shrinking x means that the line moves to the left.
  await expect.poll(async () => (await line.boundingBox())!.x).toBeLessThan(place)
})

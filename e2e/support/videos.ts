import { readFileSync } from 'node:fs'
import { expect, type Page } from '@playwright/test'
import { MINUTE_MS } from '#shared/durations'
import { VIDEO_FILES } from '../../server/db/seed/videoFiles'
import { addContent, addFile, addUser } from '../../server/db/seed/insert'
import { KIND } from '../../server/services/content/kinds'
import type { OwnServer } from './ownServer'

/** Publishes videos with numbered titles, number 1 as the newest. One in three is wide. */
export function addVideos({ context }: OwnServer, count: number): void {
  const author = addUser(context)
  const videos = [VIDEO_FILES.hall, VIDEO_FILES.tea, VIDEO_FILES.city].map(({ name, width, height }) => {
    const bytes = readFileSync(new URL(`../../server/db/seed/videos/${name}`, import.meta.url))
    return { videos: addFile(context, author, name, bytes), videoWidth: width, videoHeight: height }
  })
  for (let n = 1; n <= count; n++)
    addContent(context, {
      kind: KIND.video,
      user_id: author,
      title: `第 ${n} 条`,
      data: videos[n % videos.length],
      published_at: context.now() - n * MINUTE_MS,
    })
}

export const title = (page: Page, n: number) => page.getByRole('heading', { name: `第 ${n} 条`, exact: true })

/** Opens a video by a tap on its card, without which browsers block playback with sound. */
export async function openVideo(page: Page, n: number, start = '/'): Promise<void> {
  await page.goto(start)
  await page.getByRole('navigation').getByText('视频', { exact: true }).tap()
  await expect(page).toHaveURL(/index_video/) // the home page shows the same cards in another order
  await page.getByText(`第 ${n} 条`, { exact: true }).tap()
  await expect(title(page, n)).toBeVisible()
}

/** Positions of all videos that are playing, in seconds. */
export const playingPositions = (page: Page) =>
  page
    .locator('video')
    .evaluateAll((videos: HTMLVideoElement[]) =>
      videos.filter((video) => !video.paused).map((video) => video.currentTime),
    )

/** Waits until exactly one video is playing, past `from` seconds. By then the page also accepts touches. */
export const expectToPlay = (page: Page, from = 0.3) =>
  expect.poll(async () => (await playingPositions(page)).map((seconds) => seconds > from)).toEqual([true])

import { readFileSync } from 'node:fs'
import { expect, type Page } from '@playwright/test'
import { MINUTE_MS } from '#shared/durations'
import { VIDEO_FILES } from '../../server/db/seed/videoFiles'
import { addContent, addFile, addUser } from '../../server/db/seed/insert'
import { KIND } from '../../server/services/content/kinds'
import type { OwnServer } from './ownServer'

/** Publishes so many videos, the first one as the newest; each third one is wide. Their titles count them. */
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

/** As a viewer does: by a tap on a card, which also lets films begin with sound. */
export async function openVideo(page: Page, n: number, start = '/'): Promise<void> {
  await page.goto(start)
  await page.getByRole('navigation').getByText('视频', { exact: true }).tap()
  await expect(page).toHaveURL(/index_video/) // the home page shows the same cards in an order of its own
  await page.getByText(`第 ${n} 条`, { exact: true }).tap()
  await expect(title(page, n)).toBeVisible()
}

/** Where each film is that plays, in s. */
export const playing = (page: Page) =>
  page
    .locator('video')
    .evaluateAll((videos: HTMLVideoElement[]) =>
      videos.filter((video) => !video.paused).map((video) => video.currentTime),
    )

/** By then the page takes touches, too. */
export const expectToPlay = (page: Page, from = 0.3) =>
  expect.poll(async () => (await playing(page)).map((seconds) => seconds > from)).toEqual([true])

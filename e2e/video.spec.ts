import { renameSync } from 'node:fs'
import { join } from 'node:path'
import { expect, type Page } from '@playwright/test'
import { addFile, addMark, addUser } from '../server/db/seed/insert'
import { waitForFieldToSettle } from './support/keyboard'
import { skipOnboarding } from './support/login'
import { logInAsNewUser, type OwnServer, test } from './support/ownServer'
import { photo } from './support/photos'
import { expectToast } from './support/toast'
import { centreOf, drag, hold } from './support/touch'
import { addVideos, expectToPlay, openVideo, playingPositions, title } from './support/videos'

declare global {
  interface Window {
    /** Maximum number of videos that played at the same time, and that were in the document. */
    maxVideos: { playing: number; inDocument: number }
  }
}

const playButton = (page: Page) => page.getByRole('button', { name: '播放' })
const swipeUp = (page: Page) => drag(page, { x: 150, y: 500 }, { x: 150, y: 350 })
const swipeDown = (page: Page) => drag(page, { x: 150, y: 350 }, { x: 150, y: 500 })

test('a video plays when it is opened, stops when the user leaves, and is as it was when they return', async ({
  page,
  server,
}) => {
  addVideos(server, 3)
  await skipOnboarding(page)
  await openVideo(page, 2)
  await expectToPlay(page)
  await swipeDown(page)
  await expect(title(page, 1)).toBeVisible()
  await expectToPlay(page, 1)

  const leave = async () => {
    await page.getByRole('button', { name: '搜索' }).tap()
    await expect(page).toHaveURL(/search/)
    expect(await playingPositions(page)).toEqual([])
    await page.goBack()
  }
  await leave()
  await expectToPlay(page, 1)

  await page.getByRole('button', { name: '暂停' }).tap()
  await leave()
  await expect(playButton(page)).toBeVisible()
  expect(await playingPositions(page)).toEqual([])

  await playButton(page).tap()
  await expectToPlay(page, 1)
})

test('until its first frame a video shows the cover that its card has loaded @iphone', async ({
  page,
  server,
}) => {
  addVideos(server, 1)
  const { context } = server
  const { name, buffer } = await photo(900, 1600)
  context.db.run('UPDATE content SET imgs = ?', addFile(context, addUser(context), name, buffer))
  await page.route(/\.mp4/, () => {}) // never answered
  await skipOnboarding(page)
  await openVideo(page, 1)
  const card = page.locator('article').filter({ hasText: '第 1 条' }).locator('img').first()
  const cover = page.locator('.player-stage .picture').filter({ visible: true })
  await expect(cover).toHaveAttribute('src', (await card.getAttribute('src'))!)
})

test('a swipe works as soon as the page is open, and also when it starts on a button @iphone', async ({
  page,
  server,
}) => {
  addVideos(server, 3)
  await skipOnboarding(page)
  await openVideo(page, 1)
  await swipeUp(page)
  await expect(title(page, 2)).toBeVisible()

  const from = await centreOf(page.getByRole('button', { name: '全屏观看' }))
  await drag(page, from, { x: from.x, y: from.y - 150 })
  await expect(title(page, 3)).toBeVisible()
})

test('swiping through videos from the home page follows the order of its feed', async ({ page, server }) => {
  addVideos(server, 30)
  await skipOnboarding(page)
  const reply = page.waitForResponse(/home\/index\?.*scene=home/)
  await page.goto('/')
  const titles = (await (await reply).json()).data.list.map(({ title }: { title: string }) => title)
  await page.getByText(titles[0], { exact: true }).tap()
  for (const shown of titles.slice(0, 5)) {
    await expect(page.getByRole('heading', { name: shown, exact: true })).toBeVisible()
    await swipeUp(page)
  }
})

test.describe('with local files', () => {
  test.use({ serviceWorkers: 'allow' })

  const COUNT = 24
  /** Maximum number of stored videos: those around the current one, and those being deleted. */
  const MAX_STORED = 8

  const storedFiles = (page: Page) =>
    page.evaluate(async () => (await (await caches.open('documents')).keys()).length)

  test(`while swiping through ${COUNT} videos one plays at a time, few are stored, and none stays after leaving @iphone`, async ({
    page,
    server,
  }, { project }) => {
    const isIphone = project.name === 'iphone'
    addVideos(server, COUNT)
    await skipOnboarding(page)
    await page.addInitScript(() => {
      window.maxVideos = { playing: 0, inDocument: 0 }
      const count = () => {
        const all = [...document.querySelectorAll('video')]
        window.maxVideos.playing = Math.max(
          window.maxVideos.playing,
          all.filter((file) => !file.paused).length,
        )
        window.maxVideos.inDocument = Math.max(window.maxVideos.inDocument, all.length)
      }
      for (const name of ['play', 'playing', 'timeupdate']) addEventListener(name, count, { capture: true })
    })
    await openVideo(page, 1)
    await expectToPlay(page)

    for (let n = 2; n <= COUNT; n++) {
      await swipeUp(page)
      await expect(title(page, n)).toBeVisible()
      if (!isIphone && n % 12 === 0) {
        await expect.poll(() => storedFiles(page)).toBeGreaterThan(0) // preloading waits until the video plays steadily
        expect(await storedFiles(page)).toBeLessThanOrEqual(MAX_STORED)
      }
    }
    expect(await page.evaluate(() => window.maxVideos)).toEqual({ playing: 1, inDocument: isIphone ? 1 : 2 })

    await page.goBack()
    await expect(page.locator('video')).toHaveCount(0)
    await expect.poll(() => storedFiles(page)).toBe(0)
  })
})

test('a video that fails to load shows a message and a button to retry', async ({ page, server }) => {
  addVideos(server, 2)
  const file = fileOf(server, 2)
  renameSync(file, `${file}.away`)
  await skipOnboarding(page)
  await openVideo(page, 1)
  await expectToPlay(page)
  await swipeUp(page)
  await expect(title(page, 2)).toBeVisible()
  await expectToast(page, '视频加载失败，请重试')

  renameSync(`${file}.away`, file)
  await playButton(page).tap()
  await expectToPlay(page)
})

function fileOf({ context }: OwnServer, n: number): string {
  const data = context.db.value<string>('SELECT data FROM content WHERE title = ?', `第 ${n} 条`)!
  return join(context.filesDir, JSON.parse(data).videos)
}

test('a swipe skips videos that were deleted after the feed had loaded', async ({ page, server }) => {
  addVideos(server, 4)
  await skipOnboarding(page)
  const deleted = server.context.db.all<{ id: number }>(
    "SELECT id FROM content WHERE title IN('第 2 条', '第 3 条')",
  )
  for (const { id } of deleted)
    await page.route(`**/open/home/detail?lordid=${id}&*`, (route) =>
      route.fulfill({ json: { code: 404, msg: '内容不存在或已删除' } }),
    )
  await openVideo(page, 1)
  await expectToPlay(page)
  await swipeUp(page)
  await expect(title(page, 4)).toBeVisible()
  await expectToPlay(page)
})

test('a like, a follow and a comment show on the video, and the like also on its card', async ({
  page,
  server,
}) => {
  addVideos(server, 2)
  await logInAsNewUser(page, server, '阿岚')
  await openVideo(page, 1)
  await expectToPlay(page)

  const like = page.getByRole('button', { name: /^点赞/ })
  await like.tap()
  await expect(like).toHaveAttribute('aria-pressed', 'true')
  await expect(like).toHaveText('1')
  const follow = page.getByRole('button', { name: '关注', exact: true })
  await follow.tap()
  await expect(follow).toBeHidden()

  await page.getByRole('button', { name: '评论' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: '说点什么吧！' }).tap()
  await waitForFieldToSettle(page)
  await page.getByRole('textbox').fill('拍得真好')
  await page.getByRole('button', { name: '发送' }).tap()
  await expect(page.getByRole('article')).toContainText('拍得真好')
  await expect(page.getByRole('heading', { name: '共 1 条评论' })).toBeVisible()
  await page.getByRole('dialog', { name: '共 1 条评论' }).getByRole('button', { name: '关闭' }).tap()
  const comments = page.getByRole('button', { name: '评论' })
  await expect(comments).toHaveText('1')
  await expect(comments).toBeFocused()

  await comments.tap()
  await hold(page, page.getByText('拍得真好'), page.getByRole('button', { name: '复制' }))
  await page.getByRole('button', { name: '删除' }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).tap()
  await expect(page.getByRole('heading', { name: '共 0 条评论' })).toBeVisible()
  await page.getByRole('button', { name: '关闭' }).tap()
  await expect(comments).toHaveText('0')

  await page.getByRole('button', { name: '返回' }).tap()
  const card = page.getByRole('article').filter({ hasText: '第 1 条' })
  await expect(card.getByRole('button', { name: '点赞 1' })).toHaveAttribute('aria-pressed', 'true')
})

test('a video shared with a follower plays from the chat, and a disliked one disappears from the list', async ({
  page,
  server,
}) => {
  addVideos(server, 2)
  const viewer = await logInAsNewUser(page, server, '阿岚')
  const fan = addUser(server.context, { nickname: '本' })
  addMark(server.context, fan, 'follow', viewer)
  await openVideo(page, 1)
  await page.getByRole('button', { name: /^分享/ }).tap()
  await page.getByRole('button', { name: '本', exact: true }).tap()
  await page.getByPlaceholder('说些什么').fill('看看这个')
  await page.getByRole('button', { name: '发送', exact: true }).tap()
  await expect(page.getByRole('button', { name: /^分享/ })).toHaveText('1')

  await page.goto(`/#/pages/messages/info?userId=${fan}`)
  await expect(page.getByText('看看这个')).toBeVisible()
  await page.getByRole('button', { name: /^视频 第 1 条/ }).tap()
  await expectToPlay(page)
  await expect(page.getByRole('button', { name: /^分享/ })).toHaveText('1')

  await page.goto('/')
  await openVideo(page, 1)
  await page.getByRole('button', { name: /^分享/ }).tap()
  await page.getByRole('button', { name: '不喜欢' }).tap()
  await expect(page.getByText('第 2 条', { exact: true })).toBeVisible()
  await expect(page.getByText('第 1 条', { exact: true })).toBeHidden()
})

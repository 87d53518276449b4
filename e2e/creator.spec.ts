/*
 * Tests the creator's pages: daily charts, figures kept for offline use, and the actions behind a
 * swiped row. Each test logs in a new user and adds works directly through the server's context.
 * Views, likes and followers come about the same way where needed, so exact figures can be
 * expected. Charts are read through their accessible slider instead of their drawing.
 */
import { expect, type Locator, type Page } from '@playwright/test'
import { DAY_MS } from '#shared/durations'
import { addContent, addUser } from '../server/db/seed/insert'
import { KIND } from '../server/services/content/kinds'
import { follow, setLikeOrFavourite } from '../server/services/content/marks'
import { addView } from '../server/services/content/views'
import { cutNetwork } from './support/network'
import { logInAsNewUser, type OwnServer, test } from './support/ownServer'
import { centreOf, drag } from './support/touch'

/** Reads the daily values of a chart from its accessible slider. */
async function dailyValues(page: Page, figure: string): Promise<number[]> {
  const slider = page.getByRole('slider', { name: `${figure}，每日` })
  await expect(slider).not.toHaveAttribute('aria-valuetext', '加载中')
  // `Home` goes to the first of seven days. Six presses of the right arrow then reach the last.
  await slider.press('Home')
  const values = [await slider.getAttribute('aria-valuetext')]
  for (let day = 1; day < 7; day++) {
    await slider.press('ArrowRight')
    values.push(await slider.getAttribute('aria-valuetext'))
  }
  // The number follows the full-width comma, so a text that ends in ，3 gives 3.
  return values.map((value) => Number(value!.split('，')[1]))
}

async function swipeOpen(page: Page, row: Locator): Promise<void> {
  const { x, y } = await centreOf(row)
  await drag(page, { x, y }, { x: x - 180, y })
}

function addWork({ context }: OwnServer, user_id: number, title: string): number {
  return addContent(context, { kind: KIND.picturePost, user_id, title })
}

test("the creator's charts show views, likes and new followers per day", async ({ page, server }) => {
  const { context, clock } = server
  const me = await logInAsNewUser(page, server, '小舟')
  const work = addWork(server, me, '一面会呼吸的墙')
  const readers = Array.from({ length: 5 }, () => addUser(context))
  // Views per day, oldest first and ending today. Their sum, 9, is the figure expected on the
  // button.
  const visits = [3, 0, 1, 5]
  visits.forEach((count, i) => {
    // For four entries the offsets are -3, -2, -1 and 0 days. The last one puts the clock back to
    // today, so the likes and followers added after the loop count for today.
    clock.aheadMs = (i - visits.length + 1) * DAY_MS
    for (const reader of readers.slice(0, count)) addView(context, reader, work)
  })
  for (const reader of readers.slice(0, 2)) {
    setLikeOrFavourite(context, reader, 'like', work, true)
    follow(context, reader, me)
  }

  await page.goto('/#/pages/create/create')
  await page.getByRole('button', { name: '7日总浏览量 9' }).tap()
  // The chart covers seven days, so three days without views precede the four entries of `visits`.
  expect(await dailyValues(page, '总浏览量')).toEqual([0, 0, 0, ...visits])
  await page.getByRole('button', { name: '总点赞量 2' }).tap()
  expect(await dailyValues(page, '总点赞量')).toEqual([0, 0, 0, 0, 0, 0, 2])

  const plot = (await page.getByRole('slider').boundingBox())!
  // A touch 4 px from the right edge falls on the last day, today, which has two likes.
  await page.touchscreen.tap(plot.x + plot.width - 4, plot.y + 60)
  await expect(page.locator('.value').filter({ hasText: /^\d\d-\d\d 2$/ })).toBeVisible()

  await page.getByRole('button', { name: '粉丝分析' }).tap()
  await page.getByRole('button', { name: '新增粉丝数 2' }).tap()
  expect(await dailyValues(page, '新增粉丝数')).toEqual([0, 0, 0, 0, 0, 0, 2])
})

test('offline, the last figures and their chart stay visible', async ({ page, server }) => {
  const me = await logInAsNewUser(page, server, '小舟')
  addView(server.context, addUser(server.context), addWork(server, me, '一面会呼吸的墙'))
  await page.goto('/#/pages/create/create')
  const views = page.getByRole('button', { name: '7日总浏览量 1' })
  await views.tap()
  const before = await dailyValues(page, '总浏览量')
  await page.goBack()

  // The chart has been opened once by now, so its figures can be shown again without a network.
  await cutNetwork(page)
  await views.tap()
  await expect(page.getByRole('button', { name: '总浏览量 1' })).toBeVisible()
  expect(await dailyValues(page, '总浏览量')).toEqual(before)
  await expect(page.getByText('加载失败')).toHaveCount(0)
})

test('swiping the row of a work reveals buttons that pin and delete it', async ({ page, server }) => {
  const me = await logInAsNewUser(page, server, '小舟')
  for (const title of ['第一篇', '第二篇', '第三篇']) addWork(server, me, title)
  await page.goto('/#/pages/create/data_zuopin')
  const rows = page.getByRole('button', { name: /第.篇.*发布于/ })
  // The newest work comes first, in reverse of the order in which they were added.
  await expect(rows).toHaveText([/第三篇/, /第二篇/, /第一篇/])

  await swipeOpen(page, rows.last())
  await page.getByRole('button', { name: '置顶' }).filter({ visible: true }).tap()
  await expect(rows).toHaveText([/置顶.*第一篇/, /第三篇/, /第二篇/])

  // Pinning moved the first work to the top, so the last row is now 第二篇, and the other two must
  // remain.
  await swipeOpen(page, rows.last())
  await page.getByRole('button', { name: '删除' }).filter({ visible: true }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).tap()
  await expect(rows).toHaveText([/第一篇/, /第三篇/])
  // The reload shows that pinning and deletion reached the server and did not just change the list
  // on screen.
  await page.reload()
  await expect(rows).toHaveText([/第一篇/, /第三篇/])
})

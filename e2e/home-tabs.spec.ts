/*
 * Tests the tabs of the home page: which posts they load, where their cards lead, and the notice
 * after publishing. Where exact feed pages matter, the feed is answered by the test itself; other
 * tests take expected values from the server's replies or from the address they open. Each wait
 * for a response is set up before the step that causes it, since a reply that has already passed
 * can't be awaited.
 */
import { expect, type Page, test } from '@playwright/test'
import { skipOnboarding, logIn } from './support/login'

const FEED = '**/open/home/index?*'

const cards = (page: Page) => page.getByRole('main').getByRole('article')
const openTab = (page: Page, name: string) =>
  page.getByRole('navigation').getByText(name, { exact: true }).tap()

test('the picture tab skips feed pages that contain none of its posts', async ({ page }) => {
  await skipOnboarding(page)
  await page.goto('/')
  // Gives ids 11 to 14 and puts the type into the title, so a card shows which type it came from.
  const [video, exhibition, post, question] = [35, 2, 31, 1].map((typeid, i) => ({
    lordid: 11 + i,
    typeid,
    title: `第 ${typeid} 类`,
  }))
  // The index is the page number `p`. Pages 0 and 1 hold nothing for this tab, so the app has to
  // go on by itself until it finds type 31 on page 2 and type 1 on page 3.
  const pages = [[video, exhibition], [video], [post, exhibition], [question]]
  const queries: string[] = []
  await page.route(FEED, async (route) => {
    const { search, searchParams } = new URL(route.request().url())
    const p = Number(searchParams.get('p'))
    if (searchParams.get('istuijian') === '0') queries.push(search) // not the home page's own requests
    // `hasMore` is false from page 3 on, which ends the list.
    await route.fulfill({ json: { code: 0, data: { list: pages[p], page: p, hasMore: p < 3 } } })
  })

  await openTab(page, '图文')
  await expect(cards(page)).toHaveText([/第 31 类/, /第 1 类/])
  await expect(page.getByText('没有更多了')).toBeVisible()
  // Each page must be requested exactly once and in order, despite the pages without a match.
  expect(queries).toEqual([0, 1, 2, 3].map((p) => `?p=${p}&pagetype=all&istuijian=0`))
})

test('a guest who has closed the login prompt of the followed posts can still log in', async ({ page }) => {
  await skipOnboarding(page)
  await page.goto('/')
  await openTab(page, '关注')
  await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).tap()
  // Closing the prompt must not be a dead end: the tab itself still offers the login, and the
  // address keeps `follow`.
  await page.getByRole('main').getByRole('button', { name: '去登录' }).tap()
  await expect(page).toHaveURL(/login.*follow/)
})

test('a video from the video tab continues with the other videos of that tab', async ({ page }) => {
  await skipOnboarding(page)
  await page.goto('/')
  const reply = page.waitForResponse(/index\?.*pagetype=video/)
  await openTab(page, '视频')
  // Takes the third entry, whose position counted from 0 must appear below as `feedIndex=2`.
  const { lordid, title } = (await (await reply).json()).data.list[2]

  const third = cards(page).filter({ hasText: title })
  await expect(third).toContainText('00:24')
  await third.getByRole('button').first().tap()
  await expect(page).toHaveURL(new RegExp(`info/video_android\\?id=${lordid}&feed=video&feedIndex=2&cover=`))
})

test('after publishing a video, users see its cover and can open it', async ({ page }) => {
  await skipOnboarding(page)
  // Without the details from the server, the notice has to make do with the id and cover in the
  // address.
  await page.route('**/open/home/detail?*', (route) => route.abort())
  // Two images joined by a semicolon, of which the notice shows the first.
  const cover = encodeURIComponent('/static/img/empty.png;/static/img/user.png')
  await page.goto(`/#/pages/index/index_video?publishSuccess=true&publishedId=4001&cover=${cover}`)

  const notice = page.getByRole('status').filter({ hasText: '发布成功.点击查看' })
  await expect(notice.locator('img').first()).toHaveAttribute('src', '/static/img/empty.png')
  // Opening and cancelling the sharing must leave the notice usable for the tap that follows.
  await notice.getByRole('button', { name: '微信' }).tap()
  await page.getByRole('button', { name: '取消' }).tap()
  await notice.getByRole('button').first().tap()
  await expect(page).toHaveURL(/info\/video.*id=4001/)
})

test('liking a question in the list does not open it, and a tap beside the button does', async ({ page }) => {
  await logIn(page, '13800000018')
  const marksLoaded = page.waitForResponse(/interaction\/state\?ids=3001/) // the home page below loads marks as well
  await page.goto('/#/pages/index/index_wenda?publishSuccess=true&publishedId=3001')
  // Marks that arrive later could change the heart between reading its count and tapping it.
  await (await marksLoaded).finished()
  const tab = page.getByRole('group', { name: '问答' }) // the home page below has the same card
  const question = tab.getByRole('article').filter({ hasText: '锂电池' })
  const heart = question.getByRole('button', { name: '点赞' })
  // Read before the tap, because the test knows no fixed number: the like only has to change the
  // text.
  const count = await heart.textContent()
  await heart.tap()
  await expect(heart).not.toHaveText(count!)

  await question.getByRole('button').first().tap()
  await expect(page.getByRole('heading', { name: /锂电池/ })).toBeVisible()
  await page.goBack()
  await expect(question).toBeVisible()
  // Back from the question, the list is still there, but the notice must not appear a second time.
  await expect(page.getByText('发布成功.点击查看')).toBeHidden()
})

/*
 * Tests the feed of followed authors with its badge, and the pages of hot topics. Accounts and
 * posts are shared, so the tests bring about the state they need: the first cancels a follow that
 * may exist, and `setLastFeedView` decides which posts count as new. Topics and the author are
 * read from the server's API instead of being written here.
 */
import { expect, type Page, test } from '@playwright/test'
import { waitForFieldToSettle } from './support/keyboard'
import { skipOnboarding, logIn } from './support/login'
import { expectToast } from './support/toast'

const POST = 2003
const TITLE = '把一杯茶端到一万公里外'
const TOPIC = '海外参展攻略'

const rowOf = (page: Page, title: string) =>
  page.getByRole('main').getByRole('article').filter({ hasText: title })

/** Sets the user's last visit to the follow feed to a time before `at`. */
async function setLastFeedView(page: Page, userId: number, at: number): Promise<void> {
  // The script runs at each page load, so it only writes while the key is absent. Otherwise it
  // would undo the visit that the app itself has stored since. The stored time is one second
  // before `at`, which makes a post from `at` itself new.
  await page.addInitScript(
    ([key, value]) => {
      if (!localStorage.getItem(key)) localStorage.setItem(key, value)
    },
    [`app:follow_last_view_v1_${userId}`, JSON.stringify({ at: at - 1000 })],
  )
}

test('after following an author, a user finds the new post in the feed, comments on it and opens its topic', async ({
  page,
}) => {
  const { userId, headers } = await logIn(page, '13800000004') // follows nobody
  const { addcode, adddate } = (
    await (await page.request.get('/open/home/detail', { params: { lordid: POST } })).json()
  ).data
  // An earlier run may have left this author followed, and then the button tapped below would not
  // offer to follow.
  await page.request.post('/open/interaction/follow/cancel', { headers, form: { usero: addcode } })
  // The server's time has no zone. With the T and the offset added, 12:00 is read as 04:00 UTC,
  // whatever the zone of the test machine.
  await setLastFeedView(page, userId, Date.parse(`${adddate.replace(' ', 'T')}+08:00`))

  await page.goto(`/#/pages/info/info?id=${POST}`)
  await expect(page.getByRole('heading', { name: TITLE })).toBeVisible()
  await page.getByRole('button', { name: '关注', exact: true }).tap()
  await expectToast(page, '关注成功')
  await page.getByRole('button', { name: '返回' }).tap()
  // The name is matched only at its start, because the badge may add a number to it.
  const entry = page.getByRole('navigation').getByRole('button', { name: /^关注/ })
  await expect(entry).toHaveText(/\d/)
  await entry.tap()

  const row = rowOf(page, TITLE)
  const dot = row.getByRole('img', { name: '新内容' })
  await expect(dot).toBeVisible()
  // Opening the feed clears the badge, but the dot stays until the post itself has been opened.
  await expect(entry).not.toHaveText(/\d/)

  const comments = row.getByRole('button', { name: /^评论/ })
  // Earlier runs may have left comments, so the new count is compared with this one.
  const count = Number(await comments.textContent())
  await comments.tap()
  // The time makes the text unique, so a comment from an earlier run cannot match.
  const text = `下次去找你喝茶 ${Date.now()}`
  await page.getByRole('textbox').fill(text)
  // The button moves along with the field, so a tap before it has settled could miss.
  await waitForFieldToSettle(page)
  await page.getByRole('button', { name: '发送' }).tap()
  const sheet = page.getByRole('dialog', { name: '评论' })
  await expect(sheet.getByText(text)).toBeVisible()
  await sheet.getByRole('button', { name: '关闭' }).tap()
  await expect(comments).toHaveText(`${count + 1}`)

  await row.getByText(TITLE).tap()
  await page.getByRole('link', { name: `#${TOPIC}#` }).tap()
  await expect(page.getByRole('heading', { name: `#${TOPIC}#` })).toBeVisible()
  await expect(rowOf(page, TITLE)).toBeVisible()

  // The first step back leads from the topic to the post, the second to the feed.
  await page.goBack()
  await page.goBack()
  await expect(row).toBeVisible()
  await expect(dot).toBeHidden()
})

test('if the follow feed fails to load, its badge stays, and a retry loads the feed', async ({ page }) => {
  const { userId } = await logIn(page, '13800000001')
  // This stores 1000 ms after the epoch as the last visit, so practically every post counts as
  // new.
  await setLastFeedView(page, userId, 2000)
  // The failure is in the body: the HTTP status is still 200, so the app has to look at `code`.
  await page.route('**/open/home/follow/list?*', (route) =>
    route.fulfill({ json: { code: 500, msg: '稍后再试' } }),
  )
  await page.goto('/')
  const entry = page.getByRole('navigation').getByRole('button', { name: /^关注/ })
  await expect(entry).toHaveText(/\d/)
  await entry.tap()
  await expect(page.getByText('加载失败')).toBeVisible()
  // Nothing has been shown to the user yet, so the new posts must still be announced.
  await expect(entry).toHaveText(/\d/)

  // The pattern has to be the same string as above for `unroute` to find the handler.
  await page.unroute('**/open/home/follow/list?*')
  await page.getByRole('button', { name: /重试/ }).tap()
  await expect(page.getByRole('main').getByRole('article').first()).toBeVisible()
  await expect(entry).not.toHaveText(/\d/)
})

test('a guest is asked to log in once, and then reads what a login shows, instead of an endless spinner', async ({
  page,
}) => {
  await skipOnboarding(page)
  await page.goto('/#/pages/index/follow')
  await expect(page.getByText('您还没有登录，请先登录')).toBeVisible()
  await page.getByRole('button', { name: '取消' }).tap()
  await expect(page.getByText('登录后查看您关注的人发布的内容')).toBeVisible()
})

test('the list of hot topics leads to a topic, whose name stays visible while its posts are scrolled', async ({
  page,
}) => {
  await skipOnboarding(page)
  await page.goto('/#/pages/index/index_huati')
  await page.getByRole('button', { name: '完整热榜' }).tap()
  await expect(page.getByText('发现更多话题')).toBeVisible()
  // The first hot topic depends on the data, so its name comes from the API.
  const [topic] = (await (await page.request.get('/open/home/huati/list')).json()).data.list
  await page.getByRole('button', { name: `#${topic.talkname}#` }).tap()

  const names = page.getByRole('heading', { name: `#${topic.talkname}#` })
  await expect(names).toHaveCount(1)
  await page.getByRole('article').nth(1).scrollIntoViewIfNeeded()
  // Scrolling adds a second heading with the same name. It comes first in the document and stays
  // in view while the other scrolls away.
  await expect(names).toHaveCount(2)
  await expect(names.first()).toBeInViewport()
  await page.getByRole('button', { name: '返回' }).first().tap()
  await expect(page.getByRole('heading', { name: '话题热榜' })).toBeVisible()
})

test('scrolling through the hot topics moves the page indicator below them', async ({ page }) => {
  await skipOnboarding(page)
  await page.goto('/#/pages/index/index_huati')
  const topics = page.locator('.hot-scroll').getByRole('button')
  const dots = page.locator('.dots i')
  await expect(topics).toHaveCount(12)
  // Twelve topics with four dots make three topics per page, so the last topic belongs to the last
  // dot.
  await expect(dots).toHaveCount(4)
  await topics.last().scrollIntoViewIfNeeded()
  await expect(dots.last()).toHaveClass('active')
})

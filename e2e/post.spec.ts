/*
 * Drives the post page in a phone browser: opening it from a card or a link, liking, following,
 * commenting, viewing pictures, and what happens with hidden posts or no network. Tests that start
 * from the home page first fix the order of the feed, so that the post they got from the server is
 * also the one on the screen. Some replies are held back, replaced or left unanswered by routes,
 * which have to be set before the page sends the request in question. Tests that change stored
 * marks either reset them first or replace the server's reply.
 */
import { type BrowserContext, expect, type Page, test } from '@playwright/test'
import { waitForFieldToSettle } from './support/keyboard'
import { skipOnboarding, logIn } from './support/login'
import { expectToast } from './support/toast'
import { drag, hold, cancelTouch } from './support/touch'

const FEED = '**/open/home/index?*'
const DETAIL = '**/open/home/detail?*'

/**
 * The search is limited to the footer of the post, because a card on the home page has a button
 * named 点赞 too.
 */
const mark = (page: Page, name: '点赞' | '收藏') =>
  page.getByRole('contentinfo').getByRole('button', { name })
const openPost = (page: Page, id: number) => page.goto(`/#/pages/info/info?id=${id}`)

/**
 * Matches by text, so a card whose text contains the title of another post would be found for
 * both.
 */
const cardOf = (page: Page, post: { title: string }) =>
  page.getByRole('article').filter({ hasText: post.title })

/** Gives the home page the same order at each load, and returns the picture posts of its first page. */
async function fixFeedOrder(page: Page): Promise<{ lordid: number; title: string }[]> {
  // A route only affects requests sent after it was set, so this function has to run before the
  // home page is opened.
  await page.route(FEED, (route) => route.continue({ url: `${route.request().url()}&seed=5` }))
  // Requests made through page.request do not pass page.route, so the seed is written out here. It
  // must equal the one above, or the returned posts may not be those on the screen.
  const reply = await page.request.get('/open/home/index?p=0&pagetype=all&istuijian=1&scene=home&seed=5')
  const { list } = (await reply.json()).data
  // Callers take the first one or two entries, so the first page of the feed must contain that
  // many posts of type 31.
  return list.filter((post: { typeid: number }) => post.typeid === 31)
}

/**
 * A new browser context shares no cookies or storage with the first one, so what this page shows
 * of the user's marks has to come from the server.
 */
async function logInOnNewDevice(context: BrowserContext, phone: string): Promise<Page> {
  const page = await (await context.browser()!.newContext()).newPage()
  await logIn(page, phone)
  return page
}

test('a post opens with the data of its card, and the rest loads without a layout shift', async ({
  page,
}) => {
  await skipOnboarding(page)
  let release!: () => void
  // The function given to a Promise runs at once, so release is set before anything can call it.
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route(DETAIL, async (route) => {
    // Each detail request waits here until the test calls release, so until then the post can only
    // show what the card already knew.
    await released
    await route.continue()
  })

  const [post] = await fixFeedOrder(page)
  await page.goto('/')
  await cardOf(page, post).getByRole('button').first().tap()
  const heading = page.getByRole('heading', { name: post.title })
  await expect(heading).toBeInViewport()
  await expect(page.getByRole('contentinfo')).toBeVisible()
  // Measured while the detail reply is still held back. The same box is expected after it arrived,
  // so even a shift by one pixel fails the test.
  const before = await heading.boundingBox()

  release()
  await expect(page.getByRole('button', { name: '关注', exact: true })).toBeVisible()
  // Both late parts are awaited before the second measurement, since a shift caused by them would
  // otherwise come too late to be seen.
  await expect(page.getByText(/共 \d+ 条评论/)).toBeAttached()
  expect(await heading.boundingBox()).toEqual(before)
})

test('a guest who likes a post is asked to log in, and back leads to the post again', async ({ page }) => {
  await skipOnboarding(page)
  const [post] = await fixFeedOrder(page)
  await page.goto('/')
  await cardOf(page, post).getByRole('button').first().tap()
  await mark(page, '点赞').tap()

  await expect(page.getByText('您还没有登录，请先登录')).toBeVisible()
  await page.getByRole('button', { name: '去登录' }).tap()
  // Without this wait, going back could start before the login page has replaced the post, and the
  // next check would pass on the old view.
  await expect(page.getByRole('heading', { name: post.title })).toBeHidden()
  await page.goBack()
  await expect(page.getByRole('heading', { name: post.title })).toBeVisible()
  await expect(mark(page, '点赞')).toHaveAttribute('aria-pressed', 'false')
})

test('a like also shows on the home page, after a restart and on another phone', async ({
  page,
  context,
}) => {
  const phone = '13800000014'
  const { headers } = await logIn(page, phone)
  const [post] = await fixFeedOrder(page)
  const card = cardOf(page, post)
  // State 0 takes a like back, so the test starts from an unpressed heart however often it has
  // run.
  const form = { lordid: post.lordid, state: 0 }
  await page.request.post('/open/interaction/like', { headers, form }) // the demo data may contain a like
  await page.goto('/')

  const heart = card.getByRole('button', { name: '点赞' })
  await expect(heart).toHaveAttribute('aria-pressed', 'false')
  // Read once, without retries, which is why the state of the heart is awaited first. From a count
  // of 4, the post and the card must both show 5 after the tap.
  const count = Number(await heart.textContent())
  await card.getByRole('button').first().tap()
  await mark(page, '点赞').tap()
  await expect(mark(page, '点赞')).toHaveAttribute('aria-pressed', 'true')
  await expect(mark(page, '点赞')).toHaveText(`${count + 1}`)

  await page.goBack()
  await expect(heart).toHaveAttribute('aria-pressed', 'true')
  await expect(heart).toHaveText(`${count + 1}`)

  // Loads the document again, so a like that was only kept in memory would be gone.
  await page.goto('/')
  await expect(heart).toHaveAttribute('aria-pressed', 'true')

  const otherPhone = await logInOnNewDevice(context, phone)
  await openPost(otherPhone, post.lordid)
  await expect(mark(otherPhone, '点赞')).toHaveAttribute('aria-pressed', 'true')
})

test('a like, a favourite and a follow are only shown if the server accepts them', async ({ page }) => {
  const { headers } = await logIn(page, '13800000015')
  // Both marks and the follow are removed first, because the buttons must start unpressed for a
  // refusal and a success to look different.
  for (const path of ['like', 'collect'])
    await page.request.post(`/open/interaction/${path}`, { headers, form: { lordid: 2003, state: 0 } })
  await page.request.post('/open/interaction/follow/cancel', { headers, form: { usero: 12 } })
  await openPost(page, 2003)

  const follow = page.getByRole('button', { name: '关注', exact: true })
  const [like, collect] = [mark(page, '点赞'), mark(page, '收藏')]
  // A fulfilled route answers with HTTP status 200 unless told otherwise, so the refusal is only
  // visible in the code of the body.
  const refusal = { json: { code: 500, msg: '稍后再试' } }
  await page.route('**/open/interaction/{like,collect,follow/add}', (route) => route.fulfill(refusal))
  for (const button of [like, collect, follow]) {
    // Each reply is awaited before the next tap. The checks for "false" below would otherwise also
    // pass while a request was still on its way.
    const replied = page.waitForResponse(/interaction\/(like|collect|follow)/)
    await button.tap()
    await replied
  }
  await expectToast(page, '稍后再试')
  await expect(like).toHaveAttribute('aria-pressed', 'false')
  await expect(collect).toHaveAttribute('aria-pressed', 'false')
  await expect(follow).toBeVisible()

  // The pattern must be the same string as in the route call, or the refusals would stay in force.
  await page.unroute('**/open/interaction/{like,collect,follow/add}')
  for (const button of [like, collect, follow]) await button.tap()
  await expect(like).toHaveAttribute('aria-pressed', 'true')
  await expect(collect).toHaveAttribute('aria-pressed', 'true')
  // The button is searched by its exact name, so a longer label that contains 关注 does not count as
  // a match.
  await expect(follow).toBeHidden()
})

test('a new comment appears in the list and raises the number of comments', async ({ page }) => {
  await logIn(page, '13800000016')
  await openPost(page, 2004)
  const comments = page.getByRole('contentinfo').getByRole('button', { name: '评论' })
  // The number on the button is read once below, so the comments have to be loaded before that.
  await expect(page.getByText(/共 \d+ 条评论/)).toBeAttached()
  const count = Number(await comments.textContent())
  // The time makes the text different in each run. A comment left by an earlier run can't satisfy
  // the checks.
  const text = `这只熊我也抱过 ${Date.now()}`

  await comments.tap()
  await page.getByRole('textbox').fill(text)
  await waitForFieldToSettle(page)
  await page.getByRole('button', { name: '发送' }).tap()
  const sheet = page.getByRole('dialog', { name: '评论' })
  await expect(sheet.getByText(text)).toBeVisible()
  // Back has to close only the comment sheet. The post must still be there, as its count and list
  // are checked next.
  await page.goBack()
  await expect(sheet).toBeHidden()
  await expect(comments).toHaveText(`${count + 1}`)
  await page.getByText(`共 ${count + 1} 条评论`).scrollIntoViewIfNeeded()
  await expect(page.getByText(text)).toBeVisible()
})

test('opening and closing a picture does not change the font of the page', async ({ page }) => {
  await skipOnboarding(page)
  await openPost(page, 2004)
  const font = () => page.evaluate(() => getComputedStyle(document.body).font)
  const before = await font()

  await page.getByRole('button', { name: '图片 1' }).tap()
  const viewer = page.locator('.image-preview')
  await expect(viewer.getByText('1 / 3')).toBeVisible()
  await page.goBack()
  await expect(viewer).toBeHidden()
  // The computed font is one string with style, weight, size, line height and family, so a change
  // to one of them is noticed.
  expect(await font()).toBe(before)
})

test('pulling a picture down closes the viewer and scrolls the post to that picture', async ({ page }) => {
  await skipOnboarding(page)
  await openPost(page, 2004)
  await page.getByRole('button', { name: '图片 1' }).tap()
  const viewer = page.locator('.image-preview')
  await expect(viewer.getByText('1 / 3')).toBeVisible()
  await expect(viewer).not.toHaveClass(/-enter-/) // it scrolls to its first picture while opening

  // The three drags differ in direction and length: 240 pixels to the left lead to picture 2, 50
  // pixels down leave the viewer open, and 300 pixels down close it.
  await drag(page, { x: 300, y: 400 }, { x: 60, y: 400 })
  await expect(viewer.getByText('2 / 3')).toBeVisible()
  await drag(page, { x: 200, y: 300 }, { x: 200, y: 350 })
  await expect(viewer).toBeVisible()
  await drag(page, { x: 200, y: 300 }, { x: 200, y: 600 })
  await expect(viewer).toBeHidden()
  // At least nine tenths of picture 2 must be on the screen, so a post still scrolled to picture 1
  // with only an edge of the next one showing would fail.
  await expect(page.getByRole('button', { name: '图片 2' })).toBeInViewport({ ratio: 0.9 })
})

test('a touch that the system cancels, as for a call, does not close the picture viewer', async ({
  page,
}) => {
  await skipOnboarding(page)
  await openPost(page, 2004)
  await page.getByRole('button', { name: '图片 1' }).tap()
  const viewer = page.locator('.image-preview')
  await expect(viewer.getByText('1 / 3')).toBeVisible()
  await expect(page.locator('#app')).not.toHaveAttribute('data-holds-taps')

  await cancelTouch(page, { x: 200, y: 400 })
  await page.waitForTimeout(1000) // a single tap closes the viewer with a delay, since it could be a double tap
  // This check passes as soon as the viewer is seen, so before the pause it would prove nothing
  // about a delayed closing.
  await expect(viewer).toBeVisible()
})

test('marking a post as "not interested" by a long press removes it from the home page', async ({ page }) => {
  await logIn(page, '13800000017')
  const [post] = await fixFeedOrder(page)
  await page.route('**/open/interaction/nolike', (route) => route.fulfill({ json: { code: 0 } })) // not sent, since it can't be undone
  await page.goto('/')
  await cardOf(page, post).getByRole('button').first().tap()
  const dislike = page.getByRole('button', { name: '不喜欢' })
  await hold(page, page.getByRole('button', { name: '图片 1' }), dislike)

  await dislike.tap()
  await expectToast(page, '操作成功，将减少此类作品推荐')
  // A page without any cards would also pass the next check, so a first card is awaited.
  await expect(page.getByRole('article').first()).toBeVisible()
  await expect(cardOf(page, post)).toBeHidden()
})

test('a post that shares an exhibition links to it as soon as the reader may see it', async ({ page }) => {
  // Both routes below answer with this same object and turn it into JSON at each request. Changing
  // datapower later therefore changes the next replies without setting new routes.
  const exhibition = { lordid: 1001, title: '栖居', typeid: 2, addcode: 12, datapower: 2 }
  const data: Record<string, object> = {
    '2004': { lordid: 2004, title: '去看这个展', typeid: 7, addcode: 12, relaylordid: 1001 },
    '1001': exhibition,
  }
  await logIn(page, '13800000016')
  await page.route(DETAIL, (route) => {
    const id = new URL(route.request().url()).searchParams.get('lordid')!
    return route.fulfill({ json: { code: 0, data: data[id] } })
  })
  await page.route('**/open/exhibition/detail?*', (route) =>
    route.fulfill({ json: { code: 0, data: exhibition } }),
  )
  await openPost(page, 2004)
  await expect(page.getByRole('button', { name: /栖居.*不可看/ })).toBeVisible()

  await page.getByRole('banner').getByRole('button', { name: '用户昵称' }).tap()
  // The permission is changed only after the post has left the screen, so the new link must result
  // from coming back to it.
  await expect(page.getByRole('heading', { name: '去看这个展' })).toBeHidden()
  exhibition.datapower = 0
  await page.goBack()
  await expect(page.getByRole('button', { name: /栖居.*去查看/ })).toBeVisible()
})

test('a hidden post shows why it is hidden, and the server does not send its content', async ({ page }) => {
  await skipOnboarding(page)
  const reply = page.waitForResponse(DETAIL)
  await openPost(page, 2023)
  await expect(page.getByRole('heading', { name: '登录后查看' })).toBeVisible()
  await expect(page.getByText('登录后即可查看该内容')).toBeVisible()
  // The raw reply is searched, not the page, because content that was sent but not displayed would
  // stay unnoticed on the screen. The check for datapower first proves that this is a reply with
  // the post's data.
  const body = await (await reply).text()
  expect(body).toContain('"datapower":3')
  for (const secret of ['聚餐', '酸菜鱼', 'files/']) expect(body).not.toContain(secret)
})

test('offline, an open post stays readable, and the next one loads when the network is back', async ({
  page,
  context,
}) => {
  await skipOnboarding(page)
  const [post, next] = await fixFeedOrder(page)
  await page.goto('/')
  const comments = page.getByText(/共 \d+ 条评论/)
  await cardOf(page, post).getByRole('button').first().tap()
  // The comments must have arrived before the network goes, or the post would be cut off halfway
  // through loading.
  await expect(comments).toBeAttached()

  await context.setOffline(true)
  await page.getByRole('button', { name: '分享' }).tap()
  await page.getByRole('button', { name: '取消' }).tap()
  await expect(page.getByRole('heading', { name: post.title })).toBeVisible()

  await page.goBack()
  await cardOf(page, next).getByRole('button').first().tap()
  await expect(page.getByRole('heading', { name: '当前网络不可用' })).toBeVisible()

  await context.setOffline(false)
  // Nothing is tapped after the network returns, so the page has to load the post by itself.
  await expect(page.getByRole('heading', { name: next.title })).toBeVisible()
  await expect(comments).toBeAttached()
})

test('leaving a post that is still loading hides its loading message', async ({ page }) => {
  await skipOnboarding(page)
  await page.route(DETAIL, () => {}) // never answered
  await openPost(page, 2003)
  const loading = page.getByText('加载中...')
  await expect(loading).toBeVisible()
  await page.getByRole('button', { name: '返回' }).tap()
  await expect(page).not.toHaveURL(/info/)
  // The detail request is still unanswered here, so it can't be a reply that removed the message.
  await expect(loading).toBeHidden()
})

/*
 * Checks the home feed in a browser: how it pages, keeps few cards in the document, refreshes and
 * recovers from failures, and how the app behaves offline and under its content security policy.
 * Several tests replace the feed endpoint with mockFeed, whose array of queries keeps filling
 * while the test runs; others let the server answer. Routes and response listeners have to exist
 * before the navigation or tap that causes the request. Where a test adds a second route for the
 * feed, the newer one runs first and can answer a request itself or hold it and then hand it on to
 * the mock.
 */
import { expect, type Page, test } from '@playwright/test'
import { skipOnboarding, logIn } from './support/login'
import { cutNetwork } from './support/network'
import { waitForPrecache, waitForServiceWorker } from './support/platform'
import { expectToast } from './support/toast'
import { drag } from './support/touch'

/**
 * The tests below also write out posts 49 and 500, which are next to the end of the first page and
 * the end of the tenth. Both assume this size.
 */
const PAGE_SIZE = 50
const FEED = '**/open/home/index?*'

const cards = (page: Page) => page.getByRole('main').getByRole('article')
const feedArea = (page: Page) => page.getByRole('main').locator('.scroll-area.list')

/** Replaces the feed with `total` generated posts. Returns the queries of its requests. */
async function mockFeed(page: Page, title: (n: number) => string, total = Infinity) {
  // Filled as requests arrive, so a caller holds the same array and sees later requests in it.
  const queries: Record<string, string>[] = []
  await page.route(FEED, async (route) => {
    const query = Object.fromEntries(new URL(route.request().url()).searchParams)
    queries.push(query)
    // Pages count from 0 and ids from 1: p=2 gives first = 100 and the posts 101 to 150. With a
    // total of 120 the same page would hold 20 posts and hasMore would be false, since 100 + 50 is
    // not below 120.
    const first = Number(query.p) * PAGE_SIZE
    const list = Array.from({ length: Math.min(PAGE_SIZE, total - first) }, (_, i) => ({
      lordid: first + i + 1,
      typeid: 31,
      title: title(first + i + 1),
      imgs: '/static/img/empty.png',
      width: 3,
      height: 2 + ((first + i) % 4),
      nickname: '林小舟',
      laud: i,
    }))
    const data = { list, page: Number(query.p), hasMore: first + PAGE_SIZE < total, seed: 7 }
    await route.fulfill({ json: { code: 0, msg: '', data } })
  })
  return queries
}

test('the feed renders few cards, however far the user scrolls down and back up', async ({ page }) => {
  await skipOnboarding(page)
  const queries = await mockFeed(page, (n) => `第 ${n} 条`)
  await page.goto('/')
  await expect(cards(page).first()).toBeVisible()
  // The first request carries no seed, because the app learns the seed from the reply.
  expect(queries[0]).toEqual({ p: '0', pagetype: 'all', istuijian: '1', scene: 'home' })

  // The loop runs inside the browser and counts after each step, since a short peak in the number
  // of cards could be missed by counting from outside. Post 500 ends the tenth page, p=9.
  const maxRendered = await feedArea(page).evaluate(async (area) => {
    const drawn = () => [...area.querySelectorAll('article')]
    let maxRendered = 0
    while (!drawn().some((card) => card.textContent!.includes('第 500 条'))) {
      area.scrollBy(0, area.clientHeight)
      // Gives the app a frame to draw the cards for the new position before they are counted.
      await new Promise(requestAnimationFrame)
      maxRendered = Math.max(maxRendered, drawn().length)
    }
    return maxRendered
  })
  expect(maxRendered).toBeLessThanOrEqual(60)
  expect(queries.slice(1).every(({ seed }) => seed === '7')).toBe(true)
  // Page numbers must match their place in the list, 0, 1, 2 and so on, so a page requested twice
  // or skipped fails here.
  expect(queries.map(({ p }) => Number(p))).toEqual(queries.map((_, i) => i))

  await feedArea(page).evaluate((area) => area.scrollTo(0, 0))
  // The spaces matter: '第 1 条' is not a part of '第 10 条', so the filter finds just the first post.
  await expect(cards(page).filter({ hasText: '第 1 条' })).toBeInViewport()
  expect(await cards(page).count()).toBeLessThanOrEqual(60)
})

test('opening the app requests only one page of the feed', async ({ page }) => {
  await skipOnboarding(page)
  const queries = await mockFeed(page, (n) => `第 ${n} 条`)
  await page.goto('/')
  // The first page has to be laid out before the requests are counted; counting earlier would pass
  // without showing anything.
  await expect.poll(() => feedArea(page).evaluate((area) => area.scrollHeight)).toBeGreaterThan(7000)
  expect(queries).toHaveLength(1)
})

test('the code of the post page is preloaded before the first tap', async ({ page }) => {
  await skipOnboarding(page)
  // Listens before the navigation, since the script may arrive while the page is still loading.
  const file = page.waitForResponse(/\/assets\/info-.*\.js$/)
  await page.goto('/')
  expect((await file).ok()).toBe(true)
})

test('the next page of the feed loads before the shorter column ends', async ({ page }) => {
  await skipOnboarding(page)
  const queries = await mockFeed(page, (n) => `第 ${n} 条`)
  await page.goto('/')
  await expect(cards(page).first()).toBeVisible()
  await feedArea(page).evaluate(async (area) => {
    const isNear = (card: Element) => card.textContent!.includes(`第 49 条`)
    while (![...area.querySelectorAll('article')].some(isNear)) {
      // Small steps let the test stop as soon as post 49 is drawn, instead of jumping to the end
      // and loading the next page for that reason.
      area.scrollBy(0, 200)
      await new Promise(requestAnimationFrame)
    }
  })
  await cards(page).filter({ hasText: '第 49 条' }).scrollIntoViewIfNeeded()
  await expect.poll(() => queries.length).toBe(2)
})

test('new cards in the shorter column do not move the cards beside them @iphone', async ({ page }) => {
  await skipOnboarding(page)
  await mockFeed(page, (n) => `第 ${n} 条`)
  await page.goto('/')
  await expect(cards(page).first()).toBeVisible()
  // A gate for the second page. The promise runs its callback at once, so release already resolves
  // it when the test calls it later.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  // Added after the first page has arrived, so it holds back the following requests. Once
  // released, fallback passes them to the older mock route.
  await page.route(FEED, (route) => released.then(() => route.fallback()))

  const last = cards(page).filter({ hasText: `第 ${PAGE_SIZE} 条` })
  // The scroll is repeated until the last post of the first page is in view. The timeout of 100 ms
  // ends a failed try quickly, so the next scroll follows soon.
  await expect(async () => {
    await feedArea(page).evaluate((area) => area.scrollTo(0, area.scrollHeight))
    await expect(last).toBeInViewport({ timeout: 100 })
  }).toPass()
  const place = await last.boundingBox()
  release()
  // Post 52 in view proves that the second page was drawn; without this wait the position could be
  // compared before anything had changed.
  await expect(cards(page).filter({ hasText: `第 ${PAGE_SIZE + 2} 条` })).toBeInViewport()
  // Movement may come some frames after the new cards, so 30 frames pass before the second
  // measurement.
  await page.evaluate(async () => {
    for (let frame = 0; frame < 30; frame++) await new Promise(requestAnimationFrame)
  })
  expect(await last.boundingBox()).toEqual(place)
})

test('users who only browse get a feed without personalisation, and a like asks for consent', async ({
  page,
}) => {
  await skipOnboarding(page, 'browse')
  const queries = await mockFeed(page, (n) => `第 ${n} 条`)
  await page.goto('/')
  await expect(cards(page).first()).toBeVisible()
  await expect(async () => {
    await feedArea(page).evaluate((area) => area.scrollTo(0, area.scrollHeight))
    expect(queries.length).toBeGreaterThan(1)
  }).toPass()
  // The seed only keeps the order of the posts.
  expect(queries.slice(0, 2)).toEqual([
    { p: '0', pagetype: 'all', istuijian: '1' },
    { p: '1', pagetype: 'all', istuijian: '1', seed: '7' },
  ])
  await cards(page).first().getByRole('button', { name: '点赞' }).tap()
  await expect(page.getByRole('dialog').or(page.getByRole('alertdialog'))).toContainText('隐私政策')
})

test('pull-to-refresh loads the feed in a new order, and a failed refresh keeps the old one', async ({
  page,
}) => {
  await skipOnboarding(page)
  // The mock reads this when it answers, so cards drawn earlier keep '第 1 次看' and the new text can
  // come only from a later request.
  let visit = 1
  const queries = await mockFeed(page, (n) => `第 ${visit} 次看，第 ${n} 条`)
  await page.goto('/')
  await expect(cards(page).first()).toContainText('第 1 次看')

  visit = 2
  const pull = () => drag(page, { x: 200, y: 250 }, { x: 200, y: 500 })
  await pull()
  await expect(cards(page).first()).toContainText('第 2 次看')
  // A refresh leaves out the seed, as the first request does; sending it would ask for the old
  // order.
  expect(queries.at(-1)).not.toHaveProperty('seed')

  // Runs before the mock route and answers with HTTP status 200; the failure is in the code field
  // of the body.
  await page.route(FEED, (route) => route.fulfill({ json: { code: 500, msg: '稍后再来' } }))
  // The second pull must not start while the status of the first refresh is still shown.
  await expect(page.getByRole('main').getByRole('status')).toHaveCount(0)
  await pull()
  await expectToast(page, '稍后再来')
  await expect(cards(page).first()).toContainText('第 2 次看')
})

test('if the first page of the feed fails to load, the user can retry', async ({ page }) => {
  await skipOnboarding(page)
  // The route reads the flag for each request. After the switch, continue sends the retry to the
  // server, so the cards seen at the end are not mocked.
  let isFailing = true
  await page.route(FEED, (route) =>
    isFailing ? route.fulfill({ json: { code: 500, msg: '稍后再来' } }) : route.continue(),
  )
  await page.goto('/')
  const retry = page.getByRole('button', { name: '加载失败，点击重试' })
  await expect(retry).toBeVisible()
  isFailing = false
  await retry.tap()
  await expect(cards(page).first()).toBeVisible()
})

test('a like shows both on the card and on the page of the post', async ({ page }) => {
  await logIn(page, '13800000011')
  // Both listeners start before the navigation that triggers the requests. The second reply holds
  // the marks by post id.
  const replies = [FEED, '**/open/interaction/state?*'].map((url) => page.waitForResponse(url))
  await page.goto('/')
  const [{ list }, marks] = await Promise.all(replies.map(async (reply) => (await (await reply).json()).data))
  const post = list.find(({ typeid }: { typeid: number }) => typeid === 31)
  const card = cards(page).filter({ hasText: post.title })
  const onCard = card.getByRole('button', { name: '点赞' })
  const onPage = page.getByRole('contentinfo').getByRole('button', { name: '点赞' })

  // The account may already like this post, so the test starts from the state the server reports.
  // It is turned into text to compare with the attribute.
  const before = String(marks[post.lordid].liked)
  await expect(onCard).toHaveAttribute('aria-pressed', before)
  await onCard.tap()
  await expect(onCard).not.toHaveAttribute('aria-pressed', before)
  await card.getByRole('button', { name: post.title }).tap()
  await expect(onPage).not.toHaveAttribute('aria-pressed', before)

  // The second tap takes back the first, so the post ends in the state it had before the test.
  await onPage.tap()
  await expect(onPage).toHaveAttribute('aria-pressed', before)
  // Read after the state has changed back, as the card must show the same count when the user
  // returns.
  const count = (await onPage.textContent())!
  await page.goBack()
  await expect(onCard).toHaveAttribute('aria-pressed', before)
  await expect(onCard).toHaveText(count)
})

test.describe('offline', () => {
  test.use({ serviceWorkers: 'allow' })

  // Has to finish before the network is cut, or the app might not yet be able to start without it.
  const waitUntilInstalled = async (page: Page) => {
    await waitForServiceWorker(page)
    await waitForPrecache(page)
  }

  test('the app opens with the posts of the last visit, and refreshes them when the network is back', async ({
    page,
  }) => {
    await skipOnboarding(page)
    await page.goto('/')
    const first = await cards(page).first().textContent()
    await waitUntilInstalled(page)
    const restoreNetwork = await cutNetwork(page)

    await page.reload()
    await expect(cards(page).first()).toHaveText(first!)
    // Listens before the network returns, so that a quick refresh isn't missed.
    const renewed = page.waitForResponse(FEED)
    await restoreNetwork()
    await renewed
  })

  test('the app says so if it has no stored posts, and loads them when the network is back', async ({
    page,
  }) => {
    await skipOnboarding(page)
    await page.goto('/#/pages/login/fuwu')
    await waitUntilInstalled(page)
    await page.evaluate(() => localStorage.clear())
    const restoreNetwork = await cutNetwork(page)

    await page.goto('/')
    await page.getByRole('button', { name: '设置网络' }).tap()
    await page.getByRole('button', { name: '知道了' }).tap()
    await restoreNetwork()
    await expect(cards(page).first()).toBeVisible()
  })
})

test('the content security policy blocks injected scripts and requests to other servers', async ({
  page,
}) => {
  await skipOnboarding(page)
  await page.goto('/')
  await expect(cards(page).first()).toBeVisible()

  const violations = await page.evaluate(async () => {
    const directives: string[] = []
    // Has to be registered before the script and the picture are added, or their violations would
    // go unrecorded.
    addEventListener('securitypolicyviolation', ({ effectiveDirective }) =>
      directives.push(effectiveDirective),
    )
    const script = document.createElement('script')
    script.textContent = 'document.title = "taken over"'
    const picture = new Image()
    picture.src = 'https://other.example/who-reads-this.png'
    document.body.append(script, picture)
    // The error arrives in a later task, so setting the handler after the append is in time. An
    // unreachable host raises an error too, so it is the recorded directive that proves the block.
    await new Promise((resolve) => (picture.onerror = resolve))
    return directives
  })
  expect(violations.sort()).toEqual(['img-src', 'script-src-elem'])
  await expect(page).not.toHaveTitle('taken over')
})

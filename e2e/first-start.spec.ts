/*
 * Checks what users meet before and around the home page: consent, the guide, browsing without
 * consent, withdrawal, and links that open a page directly. Tests about the first start begin with
 * empty browser storage and tap through its steps, while the others call `skipOnboarding` or
 * `logIn` first. `watchServer` has to be attached before the first `goto`, or early requests would
 * be missed. `heading` and `tap` match whole names, so a longer label that contains the name
 * doesn't count.
 */
import { devices, expect, type Page, test } from '@playwright/test'
import { skipOnboarding, logIn, readGuide } from './support/login'
import { drag } from './support/touch'

const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true })
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).tap()
const posts = (page: Page) => page.getByRole('main').getByRole('article')

/** Records requests to the server, except for the app's own files. */
function watchServer(page: Page): string[] {
  // The array is returned while still empty and grows with each event, so callers must read it at
  // the moment they want to check.
  const sent: string[] = []
  page.on('websocket', (socket) => sent.push(socket.url()))
  page.on('request', (request) => {
    const { pathname } = new URL(request.url())
    // Entries look like "GET /open/home/index", whereas sockets are stored by their address. A
    // test that filters out the entries starting with GET therefore still sees an opened socket.
    if (/^\/(open|info|upload|ws)/.test(pathname)) sent.push(`${request.method()} ${pathname}`)
  })
  return sent
}

for (const phone of ['Pixel 7', 'iPhone 15'])
  test.describe(phone, () => {
    // Takes over only the user agent, by which the app can tell the platforms apart. Screen and
    // touch settings stay those of the project.
    test.use({ userAgent: devices[phone].userAgent })

    test('the first start asks for consent, sends nothing before it, and then opens the home page', async ({
      page,
    }) => {
      const sent = watchServer(page)
      await page.goto('/')
      await page.getByRole('link', { name: '《隐私政策》' }).tap()
      await expect(heading(page, '柏舟集隐私政策')).toBeVisible()
      await tap(page, '返回')
      await expect(heading(page, '欢迎使用柏舟')).toBeVisible()
      // Comes after the visit to the privacy policy, so reading the policy must not contact the
      // server either.
      expect(sent).toEqual([])

      await tap(page, '同意并继续')
      await readGuide(page)
      await expect(posts(page).first()).toBeVisible()

      // Consent and guide must have been remembered: the posts appear without another tap.
      await page.reload()
      await expect(posts(page).first()).toBeVisible()
    })
  })

test('an outdated browser shows a message instead of a retry button', async ({ page }) => {
  // Like iOS 16.3, where lookbehind assertions are a syntax error, also in the app's first script.
  await page.addInitScript(() => {
    // Catches patterns that are built with `new RegExp`. The engine parses regex literals itself,
    // so they never reach this proxy; the broken script below stands for them.
    window.RegExp = new Proxy(RegExp, {
      construct(Real, [pattern, flags]) {
        if (String(pattern).includes('(?<!')) throw new SyntaxError('invalid group specifier name')
        return new Real(pattern, flags)
      },
    })
  })
  // A lone bracket is a real syntax error, so the entry script fails as a whole and none of its
  // code can show the message.
  await page.route('**/assets/index-*.js', (route) =>
    route.fulfill({ body: '(', contentType: 'text/javascript' }),
  )
  await page.goto('/')
  await expect(page.getByText('版本过低，请升级后再打开')).toBeVisible()
  await expect(page.getByRole('link', { name: '重试' })).toHaveCount(0)
})

test('swiping turns the pages of the guide forwards and backwards', async ({ page }) => {
  // The stored value is JSON, hence the inner quotes. With consent given, the app starts with the
  // guide.
  await page.addInitScript(() => localStorage.setItem('app:privacy_mode_v', '"agreed"'))
  await page.clock.setFixedTime(new Date()) // a slow machine would swipe too slowly
  await page.goto('/')
  // Both points are at the same height. Dragging from x = 300 to 120 turns forwards, and the
  // reverse turns back.
  const [left, right] = [120, 300].map((x) => ({ x, y: 400 }))

  await expect(heading(page, '真实展会社区')).toBeVisible()
  await expect(page.getByRole('img', { name: '柏舟集', exact: true })).toBeHidden() // the splash screen would receive the swipe
  await drag(page, right, left)
  await expect(heading(page, '发现好展会')).toBeVisible()
  // Repeats the swipe until the first page is back. The short timeout inside leaves time for
  // further attempts.
  await expect(async () => {
    await page.clock.setFixedTime(new Date()) // if the clock stood still, the second swipe would count as a double tap
    await drag(page, left, right) // ignored right after the page has turned
    await expect(heading(page, '真实展会社区')).toBeVisible({ timeout: 500 })
  }).toPass()
})

test('users who only browse can read posts, and are asked for consent before they like one', async ({
  page,
}) => {
  const sent = watchServer(page)
  await page.goto('/')
  await tap(page, '暂不同意')
  await tap(page, '仅浏览')
  await readGuide(page)

  await posts(page).first().getByRole('button', { name: '点赞' }).tap()
  await tap(page, '去同意')
  await expect(heading(page, '欢迎使用柏舟')).toBeVisible()
  // Browsing may read from the server, but neither the attempted like nor anything else may be
  // sent before consent.
  expect(sent.filter((request) => !request.startsWith('GET'))).toEqual([])

  await tap(page, '同意并继续')
  await expect(posts(page).first()).toBeVisible()
})

test('on an iPhone, where an app cannot close itself, the exit button shows an explanation', async ({
  browser,
}) => {
  // A page made from `browser` gets a context of its own, so the iPhone user agent applies to this
  // test alone.
  const page = await browser.newPage({ userAgent: devices['iPhone 15'].userAgent })
  await page.goto('/')
  await tap(page, '暂不同意')
  await tap(page, '退出柏舟')
  await tap(page, '我知道了')
  await expect(heading(page, '欢迎使用柏舟')).toBeVisible()
})

test('withdrawing consent logs the user out, also on the server', async ({ page }) => {
  const { headers } = await logIn(page, '13800000014')
  await page.goto('/#/pages/privacy/manage')
  await expect(page.getByText('已同意《服务协议》《隐私政策》')).toBeVisible()

  // Listens before the taps, because the request may go out before the consent page is visible.
  const logout = page.waitForResponse('**/open/auth/logout')
  await tap(page, '撤回隐私政策授权')
  await tap(page, '确认撤回')
  await expect(heading(page, '欢迎使用柏舟')).toBeVisible()
  // The session can be checked only after the server has handled the logout; otherwise the next
  // request might overtake it.
  await logout
  // Uses the headers from the login again. Empty data shows that the server itself no longer
  // accepts them, not just that the app forgot them.
  const user = await page.request.get('/open/mine/userinfo', { headers })
  expect((await user.json()).data).toBeFalsy()
})

test('a shared link opens its page after the steps of the first start, and at once on the next visit', async ({
  page,
}) => {
  await page.goto('/info/txt/?id=2001')
  await expect(heading(page, '欢迎使用柏舟')).toBeVisible()
  await tap(page, '暂不同意')
  await tap(page, '仅浏览')
  await readGuide(page)
  const comment = page.getByRole('button', { name: '说点什么吧!' })
  await expect(comment).toBeVisible()

  // Leaves the app, so that the next `goto` starts it anew with what the browser has stored.
  await page.goto('about:blank')
  await page.goto('/info/txt/?id=2001')
  await expect(comment).toBeVisible()
})

test('links open their page on top of the home page, at the start and while the app is running', async ({
  page,
}) => {
  await skipOnboarding(page)
  await page.goto('/#/pages/login/fuwu')
  await expect(heading(page, '柏舟集用户服务协议')).toBeVisible()
  await tap(page, '返回')
  await expect(posts(page).first()).toBeVisible()

  // Changing the hash doesn't reload the page, so the running app has to react to it.
  const openAddress = (path: string) => page.evaluate((hash) => void (location.hash = hash), path)
  // None of these addresses may leave a page behind. At the end a single tap on 返回 must lead from
  // the agreement to the posts, which would fail if one of them were still open underneath.
  for (const path of ['/pages/update/force-update', '/pages/login/qrconfirm?token=1', '//other.example/'])
    await openAddress(path)
  await openAddress('/pages/login/yinsi')
  await expect(heading(page, '柏舟集隐私政策')).toBeVisible()

  // The page closes before the browser reports the new address.
  await page.getByRole('button', { name: '返回' }).evaluate((back: HTMLElement) => {
    location.hash = '/pages/login/fuwu'
    back.click()
  })
  await expect(heading(page, '柏舟集用户服务协议')).toBeVisible()
  await tap(page, '返回')
  await expect(posts(page).first()).toBeVisible()
})

test('an external web page loads only after the user has confirmed it', async ({ page }) => {
  await skipOnboarding(page)
  // Counts each request to the outside host, which the route answers itself, so the test needs no
  // network.
  let loads = 0
  await page.route('https://fair.example/**', async (route) => {
    loads += 1
    await route.fulfill({ contentType: 'text/html', body: '<h1>Hall 3</h1>' })
  })
  // Encoding keeps `?day=1` inside the `url` parameter instead of letting it end up in the app's
  // own query.
  await page.goto(`/#/pages/common/webview?url=${encodeURIComponent('https://fair.example/halls?day=1')}`)
  await expect(page.getByText('（fair.example）')).toBeVisible()
  expect(loads).toBe(0)

  await tap(page, '继续打开')
  await expect(page.frameLocator('iframe').getByText('Hall 3')).toBeVisible()
})

test('the app contains the licences of its packages and icons', async ({ request }) => {
  // With the `m` flag `^` matches at any line start, and `.` doesn't cross lines, so the licence
  // must stand in the heading of the package.
  expect(await (await request.get('/licenses.txt')).text()).toMatch(/^## @vue\/runtime-core .*MIT/m)
  expect(await (await request.get('/static/icon-license.txt')).text()).toContain('Lucide')
})

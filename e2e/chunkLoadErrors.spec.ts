/*
 * Playwright tests that abort, delay or replace the app's scripts, styles and pictures, then check
 * what the user sees and how they get on from there. A route has to be in place before the
 * navigation or tap that requests the file, since a file that has already loaded would no longer
 * fail. Tests of a recovery then lift the block, through the function from `blockScripts` or with
 * `unrouteAll`, before they repeat the step that failed.
 */
import { expect, type Page, test } from '@playwright/test'
import { waitForFieldToSettle } from './support/keyboard'
import { skipOnboarding, logIn, readGuide } from './support/login'
import { expectToast } from './support/toast'

/** Blocks all scripts except for those in `index.html`, until the returned function is called. */
async function blockScripts(page: Page): Promise<() => void> {
  // Looking up script names in the served HTML means that the names of built files need not be
  // known here.
  const startPage = await (await page.request.get('/')).text()
  let isBlocked = true
  await page.route('**/assets/*.js', async (route) => {
    // A script passes if its path occurs in the start page. One that is only imported later does
    // not occur there, so it is aborted.
    const isOnStartPage = startPage.includes(new URL(route.request().url()).pathname)
    // `isBlocked` is read for each request, so the route stays registered after the release and
    // just lets everything through.
    await (isBlocked && !isOnStartPage ? route.abort() : route.continue())
  })
  return () => (isBlocked = false)
}

const exhibitions = (page: Page) => page.getByRole('button', { name: '展会', exact: true })

test('if the first page fails to load, the user can retry, and the requested link opens', async ({
  page,
}) => {
  // Without `skipOnboarding`, the user still has to agree and read the guide after the retry, and
  // the link opened below must survive both.
  const restore = await blockScripts(page)
  await page.goto('/info/txt/?id=2001')
  const retry = page.getByRole('button', { name: '重试' })
  await expect(retry).toBeVisible()
  restore()
  await retry.tap()
  await page.getByRole('button', { name: '同意并继续' }).tap()
  await readGuide(page)
  await expect(page.getByRole('button', { name: '说点什么吧!' })).toBeVisible()
})

test('if the page of a link fails to load, the home page opens with a message', async ({ page }) => {
  await skipOnboarding(page)
  // The block is never lifted here, so the home page has to open from the scripts that the start
  // page itself names.
  await blockScripts(page)
  await page.goto('/info/txt/?id=2001')
  await expectToast(page, '打开失败，请稍后重试')
  await expect(exhibitions(page)).toBeVisible()
})

for (const file of ['index-*.js', 'index-*.css'])
  test(`if ${file} fails to load, the static start page offers a retry`, async ({ page }) => {
    await skipOnboarding(page)
    // This also stops files named in the start page, which `blockScripts` would let through.
    await page.route(`**/assets/${file}`, (route) => route.abort())
    await page.goto('/info/txt/?id=2001')
    const retry = page.getByRole('link', { name: '重试' })
    await expect(retry).toBeHidden()
    // An animation reveals the link. Moving all animations to 15 s saves the test that wait.
    await page.evaluate(() =>
      document.getAnimations().forEach((animation) => (animation.currentTime = 15_000)),
    )
    await expect(retry).toBeVisible()
    // The route must be gone before the tap, which requests the file again.
    await page.unrouteAll()
    await retry.tap()
    await expect(page.getByRole('button', { name: '说点什么吧!' })).toBeVisible()
    await expect(retry).toBeHidden()
  })

test('if the first script runs before its styles have loaded, as in Safari, the app waits for them', async ({
  page,
}) => {
  await skipOnboarding(page)
  await page.route('/', async (route) => {
    const startPage = await (await route.fetch()).text()
    // The browser does not load a stylesheet whose link is disabled, so the script runs first,
    // without styles.
    const body = startPage.replace('<link rel="stylesheet"', '<link disabled rel="stylesheet"')
    await route.fulfill({ contentType: 'text/html', body })
  })
  await page.goto('/')
  // Without this wait, the check for an empty app could pass before the script has even run.
  await page.waitForLoadState('networkidle')
  await expect(page.locator('#app')).toBeEmpty()

  await page.locator('link[disabled]').evaluate((link: HTMLLinkElement) => (link.disabled = false))
  await expect(exhibitions(page)).toBeVisible()
  await expect(page.locator('#splash')).toBeHidden()
})

test('if the editor of a form fails to load, the user can retry', async ({ page }) => {
  await logIn(page, '13800000001')
  // Only the editor's script is aborted, so the form opens and offers the retry in the editor's
  // place.
  await page.route('**/assets/RichEditor-*.js', (route) => route.abort())
  await page.goto('/#/pages/post/post_wenda1?content=1')
  const retry = page.getByRole('button', { name: '加载失败，点击重试' })
  await expect(retry).toBeVisible()
  await page.unrouteAll()
  await retry.tap()
  await expect(page.locator('.content-editor').getByRole('textbox')).toBeVisible()
  await expect(retry).toBeHidden()
})

test('if the page of a tab fails to load, a message says so, and the next tap opens it', async ({ page }) => {
  await logIn(page, '13800000001')
  const restore = await blockScripts(page)
  await page.goto('/')
  await exhibitions(page).tap()
  await expectToast(page, '打开失败，请稍后重试')
  restore()
  // This tap must request the script anew. A remembered failure would leave the URL unchanged.
  await exhibitions(page).tap()
  await expect(page).toHaveURL(/zhan_today/)
})

test('a page overrides the styles of a shared component, even if those load late', async ({ page }) => {
  await skipOnboarding(page)
  await page.route('**/assets/common-*.css', (route) => route.abort())
  await page.goto('/')
  await exhibitions(page).tap()
  await expectToast(page, '打开失败，请稍后重试')
  // The shared styles can only load from here on, after the first attempt at the page. Among rules
  // of equal specificity the later one wins, which would put the page's own at a disadvantage.
  await page.unrouteAll()
  await exhibitions(page).tap()
  // On this page the tabs overlay the list. On others, they take up space above it.
  await expect(page.locator('.strip').filter({ hasText: '同城' })).toHaveCSS('height', '0px')
})

test("if a new build has replaced the app's files, the user is asked to reopen the app", async ({ page }) => {
  await logIn(page, '13800000001')
  await blockScripts(page)
  await page.goto('/')
  // From now on the start page names a different script, as after a deployment. The route comes
  // after `goto`, so the app itself still starts from the real page.
  await page.route('/', (route) => route.fulfill({ body: '<script src="/assets/later.js">' }))
  await exhibitions(page).tap()
  await expect(page.getByRole('alertdialog')).toContainText('应用已更新')
  // This removes both the script block and the replaced start page, so reopening loads the real
  // app.
  await page.unrouteAll()
  await page.getByRole('button', { name: '重新打开' }).tap()
  await exhibitions(page).tap()
  await expect(page).toHaveURL(/zhan_today/)
})

test('a sheet that failed to load opens at the next tap', async ({ page }) => {
  await logIn(page, '13800000001')
  await page.goto('/#/pages/info/info?id=2014')
  const comment = page.getByRole('button', { name: '说点什么吧!' }).first()
  await expect(comment).toBeVisible()
  // Whatever the page loads by itself has to arrive before the block starts, so that only the
  // sheet is missing.
  await page.waitForLoadState('networkidle')

  const restore = await blockScripts(page)
  await comment.tap()
  await waitForFieldToSettle(page)
  const picture = page.locator('.cmt-panel').getByRole('button', { name: '图片', exact: true })
  await picture.tap()
  await expectToast(page, '打开失败，请稍后重试')
  restore()
  await picture.tap()
  await expect(page.getByRole('button', { name: '用系统相册选择' })).toBeVisible()
})

test('pictures that fail to load keep their space and are loaded again when the network is back', async ({
  page,
}) => {
  await logIn(page, '13800000001')
  let isBlocked = true
  await page.route('**/files/**', (route) => (isBlocked ? route.abort() : route.continue()))
  await page.goto('/#/pages/durad/zhan_today')
  const cover = page.locator('section', { hasText: '正在进行' }).locator('img').first()
  const sizeOf = () => cover.evaluate((img: HTMLElement) => [img.offsetWidth, img.offsetHeight])
  await expect(cover).toHaveCSS('content', /svg/) // replaces the browser's icon for broken images
  const sizeBefore = await sizeOf()

  // Going offline and back gives the page the browser's `online` event. Clearing `isBlocked`
  // meanwhile lets the requests that follow succeed.
  await page.context().setOffline(true)
  isBlocked = false
  await page.context().setOffline(false)
  await expect(page.locator('img[data-lost]')).toHaveCount(0)
  await expect(cover).toHaveCSS('content', 'normal')
  expect(await sizeOf()).toEqual(sizeBefore)
})

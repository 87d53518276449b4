import { expect, type Page, test } from '@playwright/test'
import { fieldHasSunk } from './support/keyboard'
import { skipOnboarding, logIn, readGuide } from './support/login'
import { expectToast } from './support/toast'

/** Lets the page have the scripts of its start alone, until the returned function is called. */
async function loseScripts(page: Page): Promise<() => void> {
  const start = await (await page.request.get('/')).text()
  let isDown = true
  await page.route('**/assets/*.js', async (route) => {
    const comesWithStart = start.includes(new URL(route.request().url()).pathname)
    await (isDown && !comesWithStart ? route.abort() : route.continue())
  })
  return () => (isDown = false)
}

const exhibitions = (page: Page) => page.getByRole('button', { name: '展会', exact: true })

test('a network that fails before the first page gets another try, and the link that led here opens', async ({
  page,
}) => {
  const restore = await loseScripts(page)
  await page.goto('/info/txt/?id=2001')
  const retry = page.getByRole('button', { name: '重试' })
  await expect(retry).toBeVisible()
  restore()
  await retry.tap()
  await page.getByRole('button', { name: '同意并继续' }).tap()
  await readGuide(page)
  await expect(page.getByRole('button', { name: '说点什么吧!' })).toBeVisible()
})

test('a link whose page is lost says so above the first page', async ({ page }) => {
  await skipOnboarding(page)
  await loseScripts(page)
  await page.goto('/info/txt/?id=2001')
  await expectToast(page, '打开失败，请稍后重试')
  await expect(exhibitions(page)).toBeVisible()
})

for (const lost of ['index-*.js', 'index-*.css'])
  test(`without ${lost} the start page itself says so, and offers another try`, async ({ page }) => {
    await skipOnboarding(page)
    await page.route(`**/assets/${lost}`, (route) => route.abort())
    await page.goto('/info/txt/?id=2001')
    const retry = page.getByRole('link', { name: '重试' })
    await expect(retry).toBeHidden()
    await page.evaluate(() => document.getAnimations().forEach((moving) => (moving.currentTime = 15_000)))
    await expect(retry).toBeVisible()
    await page.unrouteAll()
    await retry.tap()
    await expect(page.getByRole('button', { name: '说点什么吧!' })).toBeVisible()
    await expect(retry).toBeHidden()
  })

test('where the first script runs before its styles are there, as in Safari, the app waits for them', async ({
  page,
}) => {
  await skipOnboarding(page)
  await page.route('/', async (route) => {
    const start = await (await route.fetch()).text()
    const body = start.replace('<link rel="stylesheet"', '<link disabled rel="stylesheet"')
    await route.fulfill({ contentType: 'text/html', body })
  })
  await page.goto('/')
  await page.waitForLoadState('networkidle')
  await expect(page.locator('#app')).toBeEmpty()

  await page.locator('link[disabled]').evaluate((link: HTMLLinkElement) => (link.disabled = false))
  await expect(exhibitions(page)).toBeVisible()
  await expect(page.locator('#splash')).toBeHidden()
})

test('a form whose editor is lost says so, and gets it by another try', async ({ page }) => {
  await logIn(page, '13800000001')
  await page.route('**/assets/RichEditor-*.js', (route) => route.abort())
  await page.goto('/#/pages/post/post_wenda1?content=1')
  const retry = page.getByRole('button', { name: '加载失败，点击重试' })
  await expect(retry).toBeVisible()
  await page.unrouteAll()
  await retry.tap()
  await expect(page.locator('.content-editor').getByRole('textbox')).toBeVisible()
  await expect(retry).toBeHidden()
})

test('a tab whose page is lost says so, and opens it at the next tap', async ({ page }) => {
  await logIn(page, '13800000001')
  const restore = await loseScripts(page)
  await page.goto('/')
  await exhibitions(page).tap()
  await expectToast(page, '打开失败，请稍后重试')
  restore()
  await exhibitions(page).tap()
  await expect(page).toHaveURL(/zhan_today/)
})

test('a page gives a shared part its own look, also when its styles came late', async ({ page }) => {
  await skipOnboarding(page)
  await page.route('**/assets/common-*.css', (route) => route.abort())
  await page.goto('/')
  await exhibitions(page).tap()
  await expectToast(page, '打开失败，请稍后重试')
  await page.unrouteAll()
  await exhibitions(page).tap()
  // Its tabs lie over the list; elsewhere they take room of their own.
  await expect(page.locator('.strip').filter({ hasText: '同城' })).toHaveCSS('height', '0px')
})

test('after a new build, the files of the old one are gone: the app opens anew', async ({ page }) => {
  await logIn(page, '13800000001')
  await loseScripts(page)
  await page.goto('/')
  await page.route('/', (route) => route.fulfill({ body: '<script src="/assets/later.js">' }))
  await exhibitions(page).tap()
  await expect(page.getByRole('alertdialog')).toContainText('应用已更新')
  await page.unrouteAll()
  await page.getByRole('button', { name: '重新打开' }).tap()
  await exhibitions(page).tap()
  await expect(page).toHaveURL(/zhan_today/)
})

test('a layer that could not be loaded comes at the next tap', async ({ page }) => {
  await logIn(page, '13800000001')
  await page.goto('/#/pages/info/info?id=2014')
  const comment = page.getByRole('button', { name: '说点什么吧!' }).first()
  await expect(comment).toBeVisible()
  await page.waitForLoadState('networkidle')

  const restore = await loseScripts(page)
  await comment.tap()
  await fieldHasSunk(page)
  const picture = page.locator('.cmt-panel').getByRole('button', { name: '图片', exact: true })
  await picture.tap()
  await expectToast(page, '打开失败，请稍后重试')
  restore()
  await picture.tap()
  await expect(page.getByRole('button', { name: '用系统相册选择' })).toBeVisible()
})

test('pictures that are lost leave their place as it is, and come when the network is back', async ({
  page,
}) => {
  await logIn(page, '13800000001')
  let isDown = true
  await page.route('**/files/**', (route) => (isDown ? route.abort() : route.continue()))
  await page.goto('/#/pages/durad/zhan_today')
  const cover = page.locator('section', { hasText: '正在进行' }).locator('img').first()
  const sizeOf = () => cover.evaluate((img: HTMLElement) => [img.offsetWidth, img.offsetHeight])
  await expect(cover).toHaveCSS('content', /svg/) // instead of the browser's torn icon
  const place = await sizeOf()

  await page.context().setOffline(true)
  isDown = false
  await page.context().setOffline(false)
  await expect(page.locator('img[data-lost]')).toHaveCount(0)
  await expect(cover).toHaveCSS('content', 'normal')
  expect(await sizeOf()).toEqual(place)
})

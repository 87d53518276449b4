import { expect, type Page, test } from '@playwright/test'
import { addContent } from '../server/db/seed/insert'
import { KIND } from '../server/services/content/kinds'
import { skipOnboarding, logIn } from './support/login'
import { logInAsNewUser, test as testAlone } from './support/ownServer'

/**
 * Where the buttons in `bars` leave the window's width or lie over each other, by name. Rows that a list has not
 * measured yet lie over each other, too, but unseen.
 */
const clashes = (page: Page, bars: string): Promise<string[]> =>
  page.evaluate((selector) => {
    const buttons = [...document.querySelectorAll<HTMLElement>(`:is(${selector}) button`)]
      .filter((button) => button.checkVisibility({ visibilityProperty: true }))
      .map((button) => ({
        name: button.ariaLabel || button.innerText,
        ...button.getBoundingClientRect().toJSON(),
      }))
    const isCut = ({ left, right }: DOMRect) => left < 0 || right > innerWidth
    return buttons.flatMap((one, index) => [
      ...(isCut(one) ? [`${one.name} is cut`] : []),
      ...buttons
        .slice(index + 1)
        .filter((other) => one.left < other.right - 1 && other.left < one.right - 1)
        .filter((other) => one.top < other.bottom - 1 && other.top < one.bottom - 1)
        .map((other) => `${one.name} lies over ${other.name}`),
    ])
  }, bars)

test.describe('with large letters, which leave a phone 300 px', () => {
  test.use({ viewport: { width: 300, height: 640 } })

  for (const { route, bars, last } of [
    { route: 'pages/index/index', bars: 'header, nav', last: '关注' },
    { route: 'pages/durad/zhan_today', bars: 'header, nav, .filters', last: '行业' },
    { route: 'pages/info/info?id=2001', bars: 'header, footer', last: '评论' },
  ])
    test(`no button of the bars is cut or covered on ${route}`, async ({ page }) => {
      await logIn(page, '13800000001')
      await page.goto(`/#/${route}`)
      await expect(page.locator(`:is(${bars})`).getByRole('button', { name: last }).first()).toBeVisible()
      expect(await clashes(page, bars)).toEqual([])
    })
})

test.describe('on its side', () => {
  test.use({ viewport: { width: 844, height: 390 } })

  test('a phone keeps its column, and a video takes the whole width', async ({ page }) => {
    await skipOnboarding(page)
    await page.goto('/#/pages/index/index_video')
    const width = () => page.locator('#app').evaluate((app) => app.clientWidth)
    await expect(page.locator('[aria-current]', { hasText: '视频' })).toBeVisible()
    const video = page.getByRole('article').getByRole('button').first()
    expect(await width()).toBe(430)

    await video.tap()
    await expect.poll(width).toBe(844)
    await page.goBack()
    await expect.poll(width).toBe(430)
  })
})

testAlone.describe('with large letters and the longest title', () => {
  testAlone.use({ viewport: { width: 300, height: 640 } })

  testAlone('the pictures of an exhibition leave room for the way back', async ({ page, server }) => {
    const user_id = await logInAsNewUser(page, server, '安娜')
    const data = { title2: 'World Exhibition' }
    const id = addContent(server.context, { kind: KIND.exhibition, user_id, title: '展'.repeat(40), data })
    await page.goto(`/#/pages/info/zhan?id=${id}`)
    const back = page.getByRole('button', { name: '返回' })
    await expect(page.getByText('World Exhibition')).toBeVisible()
    const [{ y, height }, words] = [
      (await back.boundingBox())!,
      (await page.getByText('World').boundingBox())!,
    ]
    expect(words.y).toBeGreaterThanOrEqual(y + height)
  })
})

testAlone.describe('with the longest name', () => {
  testAlone.use({ viewport: { width: 360, height: 640 } })
  const name = '欧阳诸葛慕容上官司马夏侯端木公孙令狐轩辕'

  for (const route of [
    'pages/mine/mine',
    'pages/mine/edit',
    'pages/create/create',
    'pages/post/card_yu_mingpian',
  ] as const)
    testAlone(`nothing leaves the screen on ${route}`, async ({ page, server }) => {
      await logInAsNewUser(page, server, name)
      await page.goto(`/#/${route}`)
      const shown = page.locator('.one-line:visible, .two-lines:visible', { hasText: name }).last()
      await expect(shown).toBeVisible()
      expect(await shown.evaluate((text) => text.getBoundingClientRect().right)).toBeLessThan(360)
    })

  testAlone('what somebody does with others keeps the name on its card', async ({ page, server }) => {
    const user_id = await logInAsNewUser(page, server, name)
    addContent(server.context, { kind: KIND.activity, user_id })
    await page.goto('/#/pages/mine/mine?tab=active')
    const person = page.locator('div:has(> b)', { hasText: '0人和你玩过' })
    await expect(person).toContainText(name)
    const [words, shown] = [await person.boundingBox(), await person.locator('b').boundingBox()]
    expect(shown!.width).toBeLessThanOrEqual(words!.width)
  })
})

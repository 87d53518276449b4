/*
 * Opens pages in narrow, landscape and large-font viewports and measures whether their content
 * still fits. Larger fonts are simulated by a smaller viewport, as both leave fewer CSS pixels for
 * the same text. Tests on the common server log in with a fixed account or skip the onboarding,
 * while those that need an extreme name or title create it on a server of their own. Sizes are
 * read once unless the code polls, so each measurement follows a wait for visible content.
 */
import { expect, type Page, test } from '@playwright/test'
import { addContent } from '../server/db/seed/insert'
import { KIND } from '../server/services/content/kinds'
import { skipOnboarding, logIn } from './support/login'
import { logInAsNewUser, test as testOnOwnServer } from './support/ownServer'

/**
 * Buttons in `bars` that are cut off or cover each other. Invisible ones are skipped: a virtual list renders new rows
 * on top of each other until it has measured them.
 */
const layoutFaults = (page: Page, bars: string): Promise<string[]> =>
  page.evaluate((selector) => {
    // `toJSON()` is needed because the coordinates of a `DOMRect` are getters on its prototype,
    // which a spread would not copy. The name falls back to the visible text when there is no
    // label, so that a failure can say which button is meant.
    const buttons = [...document.querySelectorAll<HTMLElement>(`:is(${selector}) button`)]
      .filter((button) => button.checkVisibility({ visibilityProperty: true }))
      .map((button) => ({
        name: button.ariaLabel || button.innerText,
        ...button.getBoundingClientRect().toJSON(),
      }))
    const isCutOff = ({ left, right }: DOMRect) => left < 0 || right > innerWidth
    // Each pair is compared once, as a button is checked only against those after it. Two buttons
    // must overlap by more than 1 px in both directions to be reported: with a right edge at 100,
    // a neighbour starting at 99 passes and one starting at 98 does not, if they also share their
    // height.
    return buttons.flatMap((a, index) => [
      ...(isCutOff(a) ? [`${a.name} is cut`] : []),
      ...buttons
        .slice(index + 1)
        .filter((b) => a.left < b.right - 1 && b.left < a.right - 1)
        .filter((b) => a.top < b.bottom - 1 && b.top < a.bottom - 1)
        .map((b) => `${a.name} lies over ${b.name}`),
    ])
  }, bars)

test.describe('with a large font, which leaves a phone 300 px', () => {
  test.use({ viewport: { width: 300, height: 640 } })

  for (const { route, bars, last } of [
    { route: 'pages/index/index', bars: 'header, nav', last: '关注' },
    { route: 'pages/durad/zhan_today', bars: 'header, nav, .filters', last: '行业' },
    { route: 'pages/info/info?id=2001', bars: 'header, footer', last: '评论' },
  ])
    test(`no button in the bars is cut off or covered on ${route}`, async ({ page }) => {
      await logIn(page, '13800000001')
      await page.goto(`/#/${route}`)
      // `layoutFaults` measures a single time and would return an empty list for bars that have no
      // buttons yet. Waiting for a button that is known to belong there rules out such an empty
      // success.
      await expect(page.locator(`:is(${bars})`).getByRole('button', { name: last }).first()).toBeVisible()
      expect(await layoutFaults(page, bars)).toEqual([])
    })
})

test.describe('with a font twice as large, which leaves a phone 195 px', () => {
  test.use({ viewport: { width: 195, height: 422 } })

  for (const { route, text } of [
    { route: 'pages/create/orderlist', text: '法兰克福消费品展' },
    { route: 'pages/durad/activeinfo?id=7001', text: '已报名' },
    { route: 'pages/messages/info?userId=5', text: '按住说话' },
    { route: 'pages/mine/mine', text: '编辑资料' },
    { route: 'pages/mine/piaojia', text: '一杯' },
  ])
    test(`"${text}" can be read`, async ({ page }) => {
      await logIn(page, '13800000001')
      await page.goto(`/#/${route}`)
      // The same text may also be in hidden elements, which have no useful size, so just the
      // visible ones are considered.
      const words = page.getByText(text).filter({ visible: true }).first()
      // Repeated, since a list may replace its cached rows meanwhile.
      await expect(async () => {
        const [lineWidth, isInside] = await words.evaluate((element) => {
          const range = document.createRange()
          range.selectNodeContents(element)
          // The range gives the box of the text itself, the element that of its container.
          // Comparing them reveals text that runs out of the container at the top or on the right,
          // which the element's own box would not show.
          const [inner, outer] = [range.getBoundingClientRect(), element.getBoundingClientRect()]
          return [inner.width, inner.top >= outer.top && inner.right <= outer.right + 1]
        })
        // A line must hold more than two characters' width, since text squeezed into a column of
        // single characters would still lie inside its box.
        expect(lineWidth).toBeGreaterThan(27) // two characters
        expect(isInside).toBe(true)
      }).toPass()
    })
})

test.describe('in landscape', () => {
  test.use({ viewport: { width: 844, height: 390 } })

  test('pages keep the width of a column, and a video takes the whole screen', async ({ page }) => {
    await skipOnboarding(page)
    await page.goto('/#/pages/index/index_video')
    // Reads the width of the app rather than the window, which stays at 844 throughout.
    const width = () => page.locator('#app').evaluate((app) => app.clientWidth)
    await expect(page.locator('[aria-current]', { hasText: '视频' })).toBeVisible()
    const video = page.getByRole('article').getByRole('button').first()
    expect(await width()).toBe(430)

    await video.tap()
    // Polled, because the width changes only as the video page opens, and again when it closes.
    await expect.poll(width).toBe(844)
    await page.goBack()
    await expect.poll(width).toBe(430)
  })
})

testOnOwnServer.describe('with a large font and the longest title', () => {
  testOnOwnServer.use({ viewport: { width: 300, height: 640 } })

  testOnOwnServer('the title of an exhibition does not cover the back button', async ({ page, server }) => {
    const user_id = await logInAsNewUser(page, server, '安娜')
    const data = { title2: 'World Exhibition' }
    // Forty wide characters cannot fit on one line of 300 px, so the title has to wrap and grow in
    // height.
    const id = addContent(server.context, { kind: KIND.exhibition, user_id, title: '展'.repeat(40), data })
    await page.goto(`/#/pages/info/zhan?id=${id}`)
    const back = page.getByRole('button', { name: '返回' })
    await expect(page.getByText('World Exhibition')).toBeVisible()
    const [{ y, height }, titleBox] = [
      (await back.boundingBox())!,
      (await page.getByText('World').boundingBox())!,
    ]
    // `y + height` is the lower edge of the button. The text may touch it but not begin above it.
    expect(titleBox.y).toBeGreaterThanOrEqual(y + height)
  })
})

testOnOwnServer.describe('with the longest name', () => {
  testOnOwnServer.use({ viewport: { width: 360, height: 640 } })
  // Twenty wide characters without a space, so there is no word break at which the name could be
  // split.
  const name = '欧阳诸葛慕容上官司马夏侯端木公孙令狐轩辕'

  for (const route of [
    'pages/mine/mine',
    'pages/mine/edit',
    'pages/create/create',
    'pages/post/card_yu_mingpian',
  ] as const)
    testOnOwnServer(`the name fits on the screen on ${route}`, async ({ page, server }) => {
      await logInAsNewUser(page, server, name)
      await page.goto(`/#/${route}`)
      // The name may occur several times on a page; the last visible element that is limited to
      // one or two lines is measured.
      const shown = page.locator('.one-line:visible, .two-lines:visible', { hasText: name }).last()
      await expect(shown).toBeVisible()
      // 360 is the width of the viewport set above, so the two have to be changed together.
      expect(await shown.evaluate((text) => text.getBoundingClientRect().right)).toBeLessThan(360)
    })

  testOnOwnServer('the name fits into the card of shared activities', async ({ page, server }) => {
    const user_id = await logInAsNewUser(page, server, name)
    addContent(server.context, { kind: KIND.activity, user_id })
    await page.goto('/#/pages/mine/mine?tab=active')
    // Picks the `div` that has the `b` as its direct child, since the outer ones contain the same
    // text and would match too.
    const person = page.locator('div:has(> b)', { hasText: '0人和你玩过' })
    await expect(person).toContainText(name)
    const [cardBox, nameBox] = [await person.boundingBox(), await person.locator('b').boundingBox()]
    // Compares the name with its card and not with the screen, as it could leave the card and
    // still be on the screen.
    expect(nameBox!.width).toBeLessThanOrEqual(cardBox!.width)
  })
})

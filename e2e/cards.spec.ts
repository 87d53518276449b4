/*
 * Runs the card pages in a browser: matching, exchanging cards, the user's own card without
 * network, and the match settings. The users come from phoneOf, and server.context lets a test
 * change the database behind the pages. Lost, slow or failed requests are staged with page.route,
 * and the outcome is read from what the page shows. Locators look their element up again at each
 * use, so one constant stays valid across tabs and reloads.
 */
import { expect, type Page } from '@playwright/test'
import { addEvent } from '../server/services/content/marks'
import { test } from './support/ownServer'
import { phoneOf, typeAndSend } from './support/phones'
import { expectToast } from './support/toast'
import { centreOf, drag } from './support/touch'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const heading = (page: Page, name: string) => page.getByRole('heading', { name })

async function openCardRain(page: Page): Promise<void> {
  await page.goto('/#/pages/post/card_yu')
  await button(page, '暂不').tap() // declines location access
  await expect(page.getByRole('dialog')).toHaveCount(0)
}

test('two users are matched, exchange business cards and chat', async ({ browser, server }) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  // There is no WHERE, so both users must exist by now. Giving them the same city is what lets the
  // 同城 label be expected after the match.
  server.context.db.run("UPDATE users SET seen_at = 1, city = '杭州市', company = '禾木家居'")

  await openCardRain(anna.page)
  await button(anna.page, '立即匹配').tap()
  await expect(heading(anna.page, '匹配成功')).toBeVisible()
  await expect(anna.page.getByText('同城')).toBeVisible()
  await anna.page.reload() // the match is kept
  await expect(heading(anna.page, '本')).toBeVisible()
  await button(anna.page, '递出名片').tap()
  await expectToast(anna.page, '名片已发送')
  await expect(button(anna.page, '已递出名片')).toBeDisabled()
  await anna.page.goBack()
  await button(anna.page, '已递出名片').tap() // opens the status of the request
  await expect(anna.page.getByText('等待对方同意交换名片')).toBeVisible()

  await ben.page.goto('/#/pages/post/card_yu_pipei_log')
  await ben.page.getByRole('tab', { name: '收到名片' }).tap()
  const request = ben.page.locator('.card-record').filter({ hasText: '安娜' })
  const { x, y } = await centreOf(request)
  // Only x changes: a record centred at x = 195 is dragged to x = 75. The accept button is tapped
  // after this sideways drag.
  await drag(ben.page, { x, y }, { x: x - 120, y })
  await button(ben.page, '接受').tap()
  await expectToast(ben.page, '已同意交换名片')
  await expect(ben.page.getByText('暂无待确认的名片请求')).toBeVisible()
  await ben.page.getByRole('tab', { name: '互换名片' }).tap()
  await expect(request).toBeVisible()

  await anna.page.goto('/#/pages/post/card_yu_pipei_log')
  await anna.page.locator('.card-record').filter({ hasText: '本' }).tap()
  await expect(heading(anna.page, '用户名片')).toBeVisible()
  await button(anna.page, '发消息').tap()
  await typeAndSend(anna, '展位上见')
  await expect(anna.page.getByText('展位上见')).toBeVisible()
})

test('offline, users see their own card and its QR code, and the card rain loads when the network is back', async ({
  browser,
  server,
}) => {
  const { page } = await phoneOf(browser, server, '安娜')
  await phoneOf(browser, server, '本')
  server.context.db.run('UPDATE users SET lat = 31, lng = 121')
  const apiCalls = /\/open\//
  // Aborts the calls under /open/ before the card page opens, so the name and the QR code have to
  // appear without an answer from them.
  await page.route(apiCalls, (route) => route.abort())
  await page.goto('/#/pages/post/card_yu_mingpian')
  await expect(heading(page, '安娜')).toBeVisible()
  await button(page, '分享名片').tap()
  await expect(page.getByAltText('我的名片二维码')).toBeVisible()

  await page.goto('/#/pages/post/card_yu')
  await expect(heading(page, '加载失败')).toBeVisible()
  await page.unroute(apiCalls)
  // Only routes were aborted, so the browser never went offline and fires no online event of its
  // own.
  await page.evaluate(() => window.dispatchEvent(new Event('online'))) // the app then retries by itself
  await expect(page.getByText('当前 2 人参与中')).toBeVisible()
})

test('a match counts once even if its reply is lost, back leaves it in one step, and the eleventh is refused', async ({
  browser,
  server,
}) => {
  const { page, userId } = await phoneOf(browser, server, '安娜')
  await phoneOf(browser, server, '本')
  server.context.db.run('UPDATE users SET seen_at = 1')
  await openCardRain(page)

  let attempts = 0
  // route.fetch lets the server handle the request before the page hears anything. The first time,
  // attempts++ yields 0 and the reply is dropped; later calls are fetched and then continued, so
  // the server gets those twice as well.
  await page.route('**/card/match/list*', async (route) => {
    await route.fetch()
    if (attempts++) await route.continue()
    else await route.abort()
  })
  await button(page, '立即匹配').tap()
  await expect(heading(page, '匹配成功')).toBeVisible()
  await button(page, '重新匹配').tap()
  await expect(heading(page, '正在匹配')).toBeVisible()
  await expect(heading(page, '匹配成功')).toBeVisible()
  await button(page, '返回').tap()
  // Ten a day minus two matches leaves 8, although the server received more requests than that.
  // Counting requests instead of matches would give a lower number.
  await expect(page.getByText('今日剩余匹配机会： 8')).toBeVisible()

  // The avatars move all the time: clicks one as soon as it is rendered.
  const tapped = page.waitForFunction(() => {
    const face = document.querySelector<HTMLElement>('.slot[aria-label="本"]')
    face?.click()
    return face
  })
  await button(page, '立即匹配').tap()
  await tapped
  await expect(heading(page, '匹配成功')).toBeVisible()
  // Two matches from above, the one made through the avatar and these seven make ten, so the next
  // attempt is the eleventh.
  for (let i = 0; i < 7; i++) addEvent(server.context, { kind: 'match', user_id: userId })
  await button(page, '重新匹配').tap()
  await expectToast(page, '今日匹配次数已用完')
  await page.goto('/#/pages/post/card_yu_pipei')
  await expect(page.getByRole('dialog', { name: '今日匹配次数已用完' })).toBeVisible()
})

test('quick changes of the match settings are all saved on a slow network, and a failed one is undone', async ({
  browser,
  server,
}) => {
  const { page } = await phoneOf(browser, server, '安娜')
  await page.goto('/#/pages/post/card_yu_set')
  const range = (name: string) => page.getByRole('radio', { name })
  const buyer = page.getByRole('checkbox', { name: '采购商', exact: true })
  // A trial click waits until the radio is ready but does not press it, so the three taps below
  // can follow each other without a pause for loading.
  await range('3km内').click({ trial: true })
  await page.route('**/match/setting', async (route) => {
    // Holds each save for 600 ms, so that later taps can come while an earlier save is still under
    // way.
    await new Promise((resolve) => setTimeout(resolve, 600))
    await route.continue()
  })
  await range('3km内').tap()
  await buyer.tap()
  await page.getByRole('switch', { name: '优先同行业' }).tap()
  await expectToast(page, '已保存')

  await page.reload()
  await expect(range('3km内')).toBeChecked()
  await expect(buyer).toBeChecked()
  await expect(page.getByRole('switch', { name: '优先同行业' })).toBeChecked()

  // Playwright asks the route added last first, so this one replaces the slow one. The choice of
  // 500m must then fall back to the saved 3km.
  await page.route('**/match/setting', (route) => route.abort())
  await range('500m内').tap()
  await expectToast(page, '保存失败，请重试')
  await expect(range('3km内')).toBeChecked()
})

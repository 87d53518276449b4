/*
 * Drives the exhibition pages by touch: filters by region, industry and date, the search nearby,
 * and the ranking. Each test calls `skipOnboarding` before its first `goto`, then acts through the
 * dialogs and compares the visible cards with patterns. Two tests intercept the requests for
 * exhibitions, one to hold back a reply and one to record the queries, but pass them on to the
 * server. The tests share only the helpers below, so their order doesn't matter.
 */
import { expect, type Page, test } from '@playwright/test'
import { skipOnboarding } from './support/login'
import { setLocationPermission } from './support/position'
import { expectToast } from './support/toast'

const SHANGHAI = { latitude: 31.2304, longitude: 121.4737 }

/**
 * Recognises a card by the words 人正在关注 in its accessible name, so other buttons in the main area
 * don't count. The locator is evaluated anew at each use and therefore follows a reloaded list.
 */
const exhibitions = (page: Page) => page.getByRole('main').getByRole('button', { name: /人正在关注/ })
const chip = (page: Page, name: string) => page.getByRole('button', { name: `取消筛选 ${name}` })

/**
 * Taps the options in the order given, so list a region from the outside in, such as 欧洲, 意大利, 米兰.
 * The match is exact because one name can be part of another, as 非洲 is of 非洲（全部）. Waiting for the
 * sheet to hide keeps the caller's next tap from meeting it.
 */
async function choose(page: Page, filter: string, ...names: string[]): Promise<void> {
  await page.getByRole('button', { name: filter, exact: true }).tap()
  const sheet = page.getByRole('dialog', { name: filter })
  for (const name of names) await sheet.getByRole('option', { name, exact: true }).tap()
  await sheet.getByRole('button', { name: '确定' }).tap()
  await expect(sheet).toBeHidden()
}

test('a user finds an exhibition by region and industry, and the filters are kept on the way back', async ({
  page,
}) => {
  await skipOnboarding(page)
  await page.goto('/')
  await page.getByRole('button', { name: '展会', exact: true }).tap()
  await expect(page.getByRole('heading', { name: '正在进行' })).toBeVisible()

  await choose(page, '地区', '欧洲', '意大利', '米兰')
  // An array checks the number and order of the cards too: exactly these two, no third.
  await expect(exhibitions(page)).toHaveText([/软装/, /香氛/])
  await choose(page, '行业', '消费品', '化妆品')
  await expect(exhibitions(page)).toHaveText([/米兰香氛与护肤展/])
  // Removing the city must leave the industry in force: a second cosmetics card joins the list,
  // but 软装 doesn't come back.
  await chip(page, '米兰').tap()
  await expect(exhibitions(page)).toHaveText([/美妆供应链/, /香氛/])

  await exhibitions(page).last().tap()
  await expect(page).toHaveURL(/info\/zhan\?id=\d+$/)
  await page.goBack()
  await expect(chip(page, '化妆品')).toBeVisible()
})

test('a filter that is applied while the list is loading is not overwritten by the earlier reply', async ({
  page,
}) => {
  await skipOnboarding(page)
  let release = () => {}
  // The promise callback runs at once, so `release` is the real resolver before any request can
  // arrive.
  const released = new Promise<void>((resolve) => (release = resolve))
  // Holds only the unfiltered first page. The pattern ends after `pageSize=20`, so a query with
  // further parameters isn't delayed.
  await page.route('**/durad/zhan/list?page=1&pageSize=20', async (route) => {
    await released
    await route.continue()
  })
  await page.goto('/#/pages/durad/zhan_all?open=region')
  const sheet = page.getByRole('dialog', { name: '地区' })
  await sheet.getByRole('option', { name: '非洲' }).tap()
  await sheet.getByRole('option', { name: '非洲（全部）' }).tap()
  await sheet.getByRole('button', { name: '确定' }).tap()
  await expect(exhibitions(page)).toHaveText([/尼罗河/])

  // Starts to listen before the release; otherwise the reply could pass unnoticed. `finished()`
  // then waits for its whole body, so the late list has arrived before the cards are checked
  // again.
  const first = page.waitForResponse('**/durad/zhan/list?page=1&pageSize=20')
  release()
  await (await first).finished()
  await expect(exhibitions(page)).toHaveText([/尼罗河/])
})

test('the date filter refuses an end date before the start date, and then filters the list', async ({
  page,
}) => {
  await skipOnboarding(page)
  await page.goto('/#/pages/durad/zhan_shijian')
  const wheel = (name: string) => page.getByRole('spinbutton', { name })
  // Waits until the wheel reports the new row, so that a following tap on a button doesn't submit
  // the old value.
  const turnTo = async (name: string, row: string) => {
    await wheel(name).getByText(row, { exact: true }).tap()
    await expect(wheel(name)).toHaveAttribute('aria-valuetext', row)
  }
  const next = page.getByRole('dialog', { name: '开始日期' }).getByRole('button', { name: '下一步' })
  await next.tap({ trial: true }) // Playwright would scroll a wheel that is still covered
  // `parseInt` stops at 年: "2025年" gives 2025, so the start becomes 2026. The end is then first
  // set to 2025, which is refused, and afterwards to 2026.
  const year = parseInt((await wheel('年').getAttribute('aria-valuetext'))!) + 1
  await turnTo('年', `${year}年`)
  await next.tap()

  const end = page.getByRole('dialog', { name: '结束日期' })
  await turnTo('年', `${year - 1}年`)
  await end.getByRole('button', { name: '确定' }).tap()
  await expectToast(page, '结束日期不能早于开始日期')
  await turnTo('年', `${year}年`)
  await end.getByRole('button', { name: '确定' }).tap()
  await expect(end).toBeHidden()
  await expect(page.getByText('暂无找到符合条件的展会')).toBeVisible()
})

test('nearby exhibitions load as soon as the user allows location access', async ({ page, context }) => {
  await context.setGeolocation(SHANGHAI)
  await setLocationPermission(page, 'denied')
  await skipOnboarding(page)
  await page.goto('/#/pages/durad/zhan_city')
  await page.getByRole('button', { name: '去开启权限' }).tap()
  await expect(page.getByText('请在浏览器的网站设置中允许定位，然后重试')).toBeVisible()
  // Nothing is tapped or reloaded after this, so the page has to notice the new permission by
  // itself.
  await setLocationPermission(page, 'granted')
  await expect(exhibitions(page).first()).toContainText(/上海 · \d+km/)
})

test('if no exhibition is near, the search widens to the province, and then to everywhere', async ({
  page,
  context,
}) => {
  await context.grantPermissions(['geolocation'])
  await context.setGeolocation({ latitude: 29.65, longitude: 91.14 })
  await skipOnboarding(page)
  const queries: string[][] = []
  await page.route('**/durad/zhan/city?*', async (route) => {
    // Keeps the names of the parameters, without the first two, since only the ones after them
    // tell how wide the search is.
    queries.push([...new URL(route.request().url()).searchParams.keys()].slice(2))
    await route.continue()
  })
  await page.goto('/#/pages/durad/zhan_city')
  await expect(exhibitions(page).first()).toBeVisible()
  // The card awaited above proves that the widening has ended. Later requests are cut off, as only
  // the first three steps matter.
  expect(queries.slice(0, 3)).toEqual([['province', 'city', 'latitude', 'longitude'], ['province'], []])
})

test('the ranking starts with the exhibitions of its preview, and its title stays visible while scrolling', async ({
  page,
}) => {
  await skipOnboarding(page)
  await page.goto('/#/pages/durad/zhan')
  // Matches cards whose text starts with a rank from 1 to 3. The `\D` excludes ranks such as 12.
  const strip = exhibitions(page).filter({ hasText: /^[1-3]\D/ })
  await expect(strip).toHaveCount(3)
  // Drops the rank and keeps four characters of the name, which are then looked for in the row at
  // the same position of the full ranking.
  const names = (await strip.allTextContents()).map((text) => text.slice(1, 5))
  await page.getByRole('button', { name: '更多' }).tap()
  for (const [index, name] of names.entries())
    await expect(page.getByRole('button', { name: '查看详情' }).nth(index)).toContainText(name)

  await page.getByRole('button', { name: '查看详情' }).nth(9).scrollIntoViewIfNeeded()
  await expect(
    page.getByRole('banner').getByRole('heading', { name: '热门展会排行榜' }).first(),
  ).toBeInViewport()
  await page.getByRole('button', { name: '返回' }).first().tap()
  await expect(page.getByRole('heading', { name: '排行榜' })).toBeVisible()
})

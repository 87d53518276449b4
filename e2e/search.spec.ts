/*
 * Searches through the app's own pages, including a reply that comes late, one that fails and the
 * list of recent searches. The small helpers build their locators from the page at each call, so
 * they work in whichever view is open. The first test types its words as a user would, while the
 * others open the results by URL, with the keyword encoded because it is part of the address.
 */
import { expect, type Page, test } from '@playwright/test'
import { skipOnboarding, logIn } from './support/login'
import { expectToast } from './support/toast'

const POST = '把一杯茶端到一万公里外'

const field = (page: Page) => page.getByRole('searchbox', { name: '搜索' })
const results = (page: Page) => page.getByRole('main').getByRole('button')
const found = (page: Page, name: string | RegExp) => results(page).filter({ hasText: name })

async function search(page: Page, word: string): Promise<void> {
  // `fill` replaces the previous word, so searches made in a row don't run together.
  await field(page).fill(word)
  await field(page).press('Enter')
}

test('the search finds posts and exhibitions, says if there are no results, and lists recent searches', async ({
  page,
}) => {
  await logIn(page, '13800000005')
  await page.goto('/')
  await page.getByRole('button', { name: '搜索' }).tap()
  await expect(field(page)).toBeVisible() // the home page also has a button with that name
  await expect(page.getByRole('heading', { name: '最近搜索' })).toBeHidden()
  // The field is still empty here. The tap must bring up a hint, and the list of recent searches
  // below has no entry for it.
  await page.getByRole('button', { name: '搜索', exact: true }).tap()
  await expectToast(page, '请输入关键词')

  await search(page, '一杯茶')
  await expect(found(page, POST)).toBeVisible()
  await search(page, '照明')
  await page.getByRole('tab', { name: '展会' }).tap()
  // Several exhibitions may match, and a tap needs a single target.
  await found(page, /照明.*人正在关注/)
    .first()
    .tap()
  await expect(page).toHaveURL(/info\/zhan\?id=\d+$/)
  await page.goBack()
  // Going back must restore the chosen tab, not just the results page.
  await expect(page.getByRole('tab', { name: '展会' })).toHaveAttribute('aria-selected', 'true')
  await search(page, '德国签证')
  await page.getByRole('tab', { name: '综合' }).tap()
  await page.getByRole('button', { name: '签证', exact: true }).tap()
  await expect(found(page, '德国商务签证')).toBeVisible()
  await search(page, '不在这里的词')
  await expect(page.getByText('未找到相关结果')).toBeVisible()

  await page.getByRole('button', { name: '返回' }).tap()
  const recent = page.locator('.recent .chip')
  // The newest word comes first. An array checks the order and the number of entries as well as
  // their text.
  await expect(recent).toHaveText(['不在这里的词', '德国签证', '照明', '一杯茶'])
  await page.getByRole('button', { name: '管理最近搜索' }).tap()
  await page.getByRole('button', { name: '删除 照明' }).tap()
  await expect(recent).toHaveText(['不在这里的词', '德国签证', '一杯茶'])
  // The server still has the deleted word, which must not come back.
  await page.reload()
  await expect(recent).toHaveText(['不在这里的词', '德国签证', '一杯茶'])
  await page.getByRole('button', { name: '管理最近搜索' }).tap()
  await page.getByRole('button', { name: '全部删除' }).tap()
  await expectToast(page, '已清空')
  await expect(recent).toHaveCount(0)
})

test('the results match the current keyword and tab, even if an earlier reply arrives late', async ({
  page,
}) => {
  await skipOnboarding(page)
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  // Matches the search of type 0 alone. The request for the other tab has to pass, as its results
  // are expected while this one is still held back.
  const isFirst = (url: URL) => url.pathname === '/open/api/search' && url.searchParams.get('type') === '0'
  await page.route(isFirst, async (route) => {
    await released
    await route.continue()
  })
  await page.goto(`/#/pages/index/search_list?keyword=${encodeURIComponent('展')}&type=topic`)
  await field(page).fill('别的词')
  await page.getByRole('tab', { name: '问答' }).tap()
  // The other word was typed but never submitted, so changing the tab brings back the keyword that
  // the results belong to.
  await expect(field(page)).toHaveValue('展')
  await expect(found(page, '展台要不要放价格？')).toBeVisible()
  const shown = await results(page).allTextContents()

  const lateReply = page.waitForResponse((reply) => isFirst(new URL(reply.url())))
  release()
  // Waits for the whole body of the late reply. Comparing earlier could pass before the page had
  // received it.
  await (await lateReply).finished()
  expect(await results(page).allTextContents()).toEqual(shown)
})

test('a failed search can be retried', async ({ page }) => {
  await skipOnboarding(page)
  // The HTTP status is still 200; the failure is in the `code` of the body.
  await page.route('**/open/api/search?*', (route) => route.fulfill({ json: { code: 500, msg: '稍后再试' } }))
  await page.goto(`/#/pages/index/search_list?keyword=${encodeURIComponent('茶')}`)
  await expect(page.getByText('加载失败')).toBeVisible()
  // A failure must not look like a search without results.
  await expect(page.getByText('未找到相关结果')).toBeHidden()
  // With the route gone, the retry reaches the server.
  await page.unroute('**/open/api/search?*')
  await page.getByRole('button', { name: /重试/ }).tap()
  await expect(found(page, POST)).toBeVisible()
})

test('a tap on the author of a result opens their homepage, not the post', async ({ page }) => {
  await skipOnboarding(page)
  await page.goto(`/#/pages/index/search_list?keyword=${encodeURIComponent('一杯茶')}`)
  // The button is looked up inside the post's own article, so the URL afterwards tells whether the
  // author or the post was opened.
  await page
    .getByRole('article')
    .filter({ hasText: POST })
    .getByRole('button', { name: /的主页$/ })
    .tap()
  await expect(page).toHaveURL(/user\/user\?userId=\d+$/)
})

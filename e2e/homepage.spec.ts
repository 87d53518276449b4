/*
 * Checks user homepages against a server whose database the test can write to directly: long lists
 * of works, switching tabs, following, blocking, late replies and failed loads. A test prepares
 * rows through server.context, opens one or two phones with phoneOf and then acts through their
 * pages, so that what one user does can be seen on the other's phone. The locators are tied to the
 * homepage layout, because other pages may be in the document at the same time. Rows that a page
 * shows must be written before it loads them, or followed by a reload.
 */
import { expect, type Page } from '@playwright/test'
import { MINUTE_MS } from '#shared/durations'
import { addContent, addMark, addUser } from '../server/db/seed/insert'
import { KIND } from '../server/services/content/kinds'
import { routeNext } from './support/network'
import { test } from './support/ownServer'
import { phoneOf } from './support/phones'
import { expectToast } from './support/toast'

const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })
/** The buttons at the bottom of another user's homepage. */
const bar = (page: Page) => page.locator('.user-bar')
const cards = (page: Page) => page.locator('.homepage-layout .post-card')
/**
 * The child selector takes the scroll area of the layout itself and leaves out areas nested
 * deeper.
 */
const area = (page: Page) => page.locator('.homepage-layout > .scroll-area')

/** Space that the tabs keep free below their content, in px. */
const roomBelowWorks = (page: Page): Promise<number> =>
  page
    .locator('.homepage-layout .panes')
    .evaluate(
      (panes: HTMLElement) => panes.offsetHeight - (panes.firstElementChild as HTMLElement).offsetHeight,
    )

/** Only on the homepage: the home feed behind it may contain the same work. */
const title = (page: Page, text: string) => page.locator('.homepage-layout').getByText(text, { exact: true })

/**
 * Scrolls down until the text is in the document, then brings it into view. It doesn't scroll up,
 * so a text that is above and not drawn, or doesn't exist, keeps it looping until the test times
 * out.
 */
async function scrollTo(page: Page, text: string): Promise<void> {
  const wanted = title(page, text)
  while (!(await wanted.isVisible())) {
    await area(page).evaluate((element) => element.scrollBy(0, 1500))
    // Lets the app draw the cards for the new position before the next check.
    await page.evaluate(() => new Promise(requestAnimationFrame))
    expect(await cards(page).count()).toBeLessThanOrEqual(60)
  }
  // A visible element can still lie outside the viewport, so the loop may end before the work is
  // on screen.
  await wanted.scrollIntoViewIfNeeded()
}

test('a homepage with 300 works renders few cards, and each tab keeps its scroll position', async ({
  browser,
  server,
}) => {
  const { page, userId } = await phoneOf(browser, server, '安娜')
  // Each work is a minute older than the one before: 作品1 is one minute old and 作品300, the oldest,
  // five hours.
  for (let i = 1; i <= 300; i++)
    addContent(server.context, {
      kind: KIND.picturePost,
      user_id: userId,
      title: `作品${i}`,
      published_at: server.context.now() - i * MINUTE_MS,
    })
  addContent(server.context, { kind: KIND.exhibition, user_id: userId, title: '木作展' })

  await page.goto('/#/pages/mine/mine')
  await scrollTo(page, '作品300')
  const scrollTop = await area(page).evaluate((element) => element.scrollTop)

  await tab(page, '展会').tap()
  await expect(page.getByText('展位预定')).toBeInViewport()
  // The tabs must stay within reach even though the list was scrolled far down before the switch.
  await expect(tab(page, '作品')).toBeInViewport()
  expect(await cards(page).count()).toBe(0)
  await expect(tab(page, '商品')).toHaveCount(0) // the user has no products

  await tab(page, '作品').tap()
  await expect(title(page, '作品300')).toBeInViewport()
  // A precision of -1 allows a difference of less than 5 px, so small layout changes don't fail
  // the test.
  expect(await area(page).evaluate((element) => element.scrollTop)).toBeCloseTo(scrollTop, -1)

  const ben = await phoneOf(browser, server, '本') // another user's homepage has a bar at the bottom
  await ben.page.goto(`/#/pages/user/user?userId=${userId}`)
  // Runs on both kinds of homepage, as the bar at the bottom of another user's page takes up space
  // that the user's own page doesn't lose.
  for (const reader of [page, ben.page]) {
    await scrollTo(reader, '作品300')
    // The very end is the hardest place: a tab with little content could make the area shorter and
    // so move the tabs.
    await area(reader).evaluate((element) => element.scrollTo(0, element.scrollHeight))
    const below = await roomBelowWorks(reader)
    const tabs = await tab(reader, '作品').boundingBox()
    await tab(reader, '资料').tap()
    await expect(reader.getByRole('heading', { name: '关于我' })).toBeInViewport()
    expect(await tab(reader, '作品').boundingBox()).toEqual(tabs)
    await tab(reader, '作品').tap()
    await expect(title(reader, '作品300')).toBeInViewport()
    // Polled, because the space may be corrected shortly after the tab has changed.
    await expect.poll(() => roomBelowWorks(reader)).toBe(below)
  }
})

test('following, blocking and unblocking take effect on both phones, and hidden profile fields stay hidden', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const expo = addContent(server.context, { kind: KIND.exhibition, user_id: anna.userId, title: '木作展' })
  // Gives Ben an exhibition in his history, so there is something to hide under 'expos'.
  addMark(server.context, ben.userId, 'view', expo)
  // City and exhibitions are hidden but the industry isn't, so the profile must show 家居 without 杭州
  // and 木作展.
  server.context.db.run(
    `UPDATE users SET city = '杭州', industry = '家居', hidden = '["city","expos"]' WHERE id = ?`,
    ben.userId,
  )

  await anna.page.goto(`/#/pages/user/user?userId=${ben.userId}`)
  await bar(anna.page).getByRole('button', { name: '关注' }).tap()
  await expectToast(anna.page, '关注成功')
  await expect(bar(anna.page).getByRole('button', { name: '私信' })).toBeVisible()
  await expect(anna.page.getByRole('button', { name: '1 粉丝' })).toBeVisible()
  await tab(anna.page, '资料').tap()
  await expect(anna.page.getByText('家居')).toBeVisible()
  // A count of 0 also passes on a profile that hasn't loaded; the wait for 家居 above rules that
  // out. The label 居住城市 is checked too, so an empty row would fail.
  await expect(anna.page.locator('.homepage-layout').getByText(/杭州|木作展|居住城市/)).toHaveCount(0)

  await ben.page.goto('/#/pages/mine/mine')
  await ben.page.getByRole('button', { name: '1 粉丝' }).tap()
  await ben.page.locator('.user-row').getByText('安娜').tap()
  await expect(ben.page.getByRole('heading', { name: '安娜' })).toBeVisible()
  await ben.page.getByRole('button', { name: '更多' }).tap()
  await ben.page.getByRole('button', { name: '拉黑该用户' }).tap()
  await ben.page.getByRole('alertdialog').getByRole('button', { name: '确认' }).tap()
  await expectToast(ben.page, '已拉黑该用户')

  // After the reload the button offers 关注 again, which shows that the block has ended the follow.
  // The new attempt is then refused.
  await anna.page.reload()
  await bar(anna.page).getByRole('button', { name: '关注' }).tap()
  await expectToast(anna.page, '无权关注该用户')
  await anna.page.goto('/#/pages/messages/tongxunlv_guanzhu')
  await expect(anna.page.getByText('暂无关注')).toBeVisible()

  // A question is only asked for a deleted account, since its user may return.
  const closed = addUser(server.context, { nickname: '已注销用户', deleted_at: Date.now() })
  addMark(server.context, ben.userId, 'block', closed)
  await ben.page.goto('/#/pages/create/list_set_yinsi_hei')
  const entries = ben.page.locator('.user-row', { hasText: '移出黑名单' })
  // Taps the last button in the row with that name. The locator is evaluated at the tap, so it
  // works on the list as it then is.
  const remove = (name: string) => entries.filter({ hasText: name }).getByRole('button').last().tap()
  await remove('已注销用户')
  await ben.page.getByRole('alertdialog', { name: '移出黑名单' }).getByRole('button', { name: '取消' }).tap()
  await remove('安娜')
  await expectToast(ben.page, '已移出黑名单')
  // The array stands for the whole list: Anna's row is gone, and the deleted account stays because
  // its question was cancelled.
  await expect(entries).toHaveText([/已注销用户/])
  // Unblocking permits a follow but doesn't bring the old one back, so Anna has to tap again
  // before Ben has a follower.
  await anna.page.goto(`/#/pages/user/user?userId=${ben.userId}`)
  await bar(anna.page).getByRole('button', { name: '关注' }).tap()
  await expectToast(anna.page, '关注成功')
  await ben.page.goto('/#/pages/mine/mine')
  await expect(ben.page.getByRole('button', { name: '1 粉丝' })).toBeVisible()
})

test('a reply to a request from before the tap does not undo a follow', async ({ browser, server }) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  let [onRequest, release] = [() => {}, () => {}]
  const requested = new Promise<void>((resolve) => (onRequest = resolve))
  const released = new Promise<void>((resolve) => (release = resolve))
  await anna.page.goto(`/#/pages/user/user?userId=${ben.userId}`)
  await anna.page.getByRole('button', { name: '粉丝' }).tap()
  await expect(anna.page).toHaveURL(/tongxunlv_fensi/)
  // The reply is fetched first and then held, so it describes the time before the follow. Holding
  // the request instead would let the server answer with the new state.
  await anna.page.route('**/open/user/info?*', async (route) => {
    const response = await route.fetch()
    onRequest()
    await released
    await route.fulfill({ response })
  })
  // Returning from the list of followers makes the app ask for Ben's data again, which is the
  // request held above.
  await anna.page.goBack()
  await requested
  await bar(anna.page).getByRole('button', { name: '关注' }).tap()
  await expectToast(anna.page, '关注成功')
  // The old reply, in which Anna doesn't follow Ben, arrives after the follow has succeeded. The
  // button 私信 must stay.
  release()
  await expect(anna.page.getByRole('heading', { name: '本' })).toBeVisible()
  await expect(bar(anna.page).getByRole('button', { name: '私信' })).toBeVisible()
})

test('a homepage that failed to load can be retried, and a deleted account is shown as deleted', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  // With this follow in the database, 私信 after the retry shows that the state came from the
  // server.
  addMark(server.context, anna.userId, 'follow', ben.userId)
  await routeNext(anna.page, '**/open/user/info?*', (route) => route.fulfill({ status: 500 }))
  await anna.page.goto(`/#/pages/user/user?userId=${ben.userId}`)
  const retry = anna.page.getByRole('button', { name: '点击重试' })
  await expect(retry).toBeVisible()
  await expect(bar(anna.page).getByRole('button')).toHaveCount(0) // the app doesn't know yet whether Anna follows Ben
  await retry.tap()
  await expect(anna.page.getByRole('heading', { name: '本' })).toBeVisible()
  await expect(bar(anna.page).getByRole('button', { name: '私信' })).toBeVisible()

  // Changes the database while Anna has the homepage open, so her page learns of it through the
  // reload.
  server.context.db.run('UPDATE users SET deleted_at = 1 WHERE id = ?', ben.userId)
  await anna.page.reload()
  await expect(anna.page.getByRole('heading', { name: '该用户已注销' })).toBeVisible()
  await anna.page.getByRole('button', { name: '返回' }).last().tap()
  await expect(anna.page.getByRole('heading', { name: '该用户已注销' })).toHaveCount(0)
})

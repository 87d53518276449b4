/*
 * Tests the user's own lists of favourites, history, drafts and planned exhibitions, mainly where
 * the list and the server disagree. addFavourites writes entries with falling times straight into
 * the database, and the tests then work through the page. Several tests change the database again
 * while the list is open, as another phone would. Since the lists render only part of their cards,
 * tests either scroll in a repeated step or use expectCards, which enlarges the viewport.
 */
import { readFileSync } from 'node:fs'
import { expect, type Locator, type Page } from '@playwright/test'
import { strFromU8, unzipSync } from 'fflate'
import { addContent, addMark, addUser } from '../server/db/seed/insert'
import { KIND, type Kind } from '../server/services/content/kinds'
import { hideAndShowPage } from './support/hideAndShowPage'
import { cutNetwork } from './support/network'
import { logInAsNewUser, type OwnServer, test } from './support/ownServer'
import { expectToast } from './support/toast'

/**
 * Names must match exactly, because "收藏 1" is also the beginning of "收藏 10".
 */
const button = (page: Page, name: string): Locator => page.getByRole('button', { name, exact: true })

/** Adds favourites, the first title on top. */
function addFavourites(
  { context }: OwnServer,
  userId: number,
  titles: string[],
  kind: Kind = KIND.picturePost,
) {
  const author = addUser(context, { nickname: '安娜' })
  // All rows go into one transaction, which matters for a thousand entries. The ids come back in
  // the order of the titles, so ids[149] belongs to "收藏 150".
  return context.db.transaction(() =>
    titles.map((title, i) => {
      const id = addContent(context, { kind, user_id: author, title })
      // Each entry is a second older than the one before it, which puts the first title on top.
      addMark(context, userId, 'collect', id, Date.now() - i * 1000)
      return id
    }),
  )
}

const numbered = (count: number) => Array.from({ length: count }, (_, i) => `收藏 ${i + 1}`)

/** Compares all cards. The viewport is high enough for the virtual list to render each of them. */
async function expectCards(page: Page, titles: string[]): Promise<void> {
  await page.setViewportSize({ width: 390, height: 12_000 })
  const names = page.locator('.own-tile .name')
  // This check waits until the list is complete. The names are read only once afterwards, so it
  // has to come first.
  await expect(names).toHaveCount(titles.length)
  // Sorting both sides ignores the order but still reveals a missing or repeated card.
  expect((await names.allTextContents()).sort()).toEqual([...titles].sort())
}

test('deleting 5 of 45 favourites keeps each of the others once, even if another phone has deleted one of the 5', async ({
  page,
  server,
}) => {
  const me = await logInAsNewUser(page, server, '本')
  const ids = addFavourites(server, me, numbered(45))
  await page.goto('/#/pages/create/list_shoucang')
  await button(page, '管理').tap()
  const selected = [2, 3, 5, 8, 13]
  for (const number of selected) await button(page, `收藏 ${number}`).tap()
  await expect(page.getByRole('heading', { name: '已选择5个' })).toBeVisible()

  // ids[2] is favourite 3, one of the five selected. The deletion must succeed although one of its
  // rows is already gone.
  server.context.db.run('DELETE FROM marks WHERE target_id = ?', ids[2])
  await button(page, '删除 (5)').tap()
  // The second click arrives while the deletion may be running and must not disturb it.
  await button(page, '确定').dblclick()
  await expectToast(page, '删除成功')
  await expect(page.getByRole('heading', { name: '我的收藏' })).toBeVisible()

  const remaining = numbered(45).filter((_, i) => !selected.includes(i + 1))
  await expectCards(page, remaining)
  // 45 − 5 = 40 marks remain, so neither the missing row nor the double click has cost another
  // favourite.
  expect(server.context.db.value("SELECT count(*) FROM marks WHERE kind = 'collect'")).toBe(40)
})

test('a list of 1,000 favourites renders few cards, and "select all" selects all that are loaded', async ({
  page,
  server,
}) => {
  addFavourites(server, await logInAsNewUser(page, server, '本'), numbered(1000))
  await page.goto('/#/pages/create/list_shoucang')
  const cards = page.locator('.own-tile')
  for (const number of [20, 40, 60, 80, 100, 120, 140, 160]) {
    const last = button(page, `收藏 ${number}`)
    // Scrolling to the last rendered card makes the list render or load more. The short timeout
    // lets the step repeat quickly until the wanted number appears.
    await expect(async () => {
      await cards.last().scrollIntoViewIfNeeded()
      await expect(last).toBeVisible({ timeout: 100 })
    }).toPass()
    // The number of cards in the page stays below 40 even when 160 have been passed, so cards out
    // of view are removed.
    expect(await cards.count()).toBeLessThan(40)
  }
  await button(page, '管理').tap()
  await expect(async () => {
    const all = button(page, '全选') // the button reappears when another page has loaded
    if (await all.isVisible()) await all.tap({ timeout: 1000 })
    await expect(button(page, '取消全选')).toBeVisible({ timeout: 1000 })
  }).toPass()
  // Exactly three digits fit the pattern, so the selection holds between 100 and 999 entries and
  // not the whole list of 1,000.
  await expect(page.getByRole('heading', { name: /已选择\d\d\d个/ })).toBeVisible()
})

test('returning from a post far down the history keeps the scroll position and requests few pages @iphone', async ({
  page,
  server,
}) => {
  const me = await logInAsNewUser(page, server, '本')
  const ids = addFavourites(server, me, numbered(200))
  // Turns the favourites into history entries with the same times, so the order stays as it was.
  server.context.db.run("UPDATE marks SET kind = 'view'")
  await page.goto('/#/pages/create/list_view')
  const card = button(page, '收藏 150')
  await expect(async () => {
    await page.locator('.own-tile').last().scrollIntoViewIfNeeded()
    await expect(card).toBeVisible({ timeout: 100 })
  }).toPass()
  await card.scrollIntoViewIfNeeded()
  // A trial tap waits until the card is in view and no longer moves, but does not press it. The
  // positions measured next are therefore final.
  await card.tap({ trial: true })
  const cards = [147, 148, 149, 150, 151, 152].map((number) => button(page, `收藏 ${number}`))
  const positions = () => Promise.all(cards.map((card) => card.boundingBox()))
  const before = await positions()

  await card.tap()
  await expect(page).toHaveURL(/info\/info\?id=/)
  const newest = "SELECT target_id FROM marks WHERE kind = 'view' ORDER BY at DESC"
  // Opening the post makes it the newest entry on the server. The test waits for this, so that the
  // list returns while the server's order already differs from the one on the page.
  await expect.poll(() => server.context.db.value(newest)).toBe(ids[149])
  const requests: string[] = []
  // The listener is added only now, so the requests of the first scroll are not counted.
  page.on('requestfinished', (request) => {
    if (request.url().includes('/mine/browse')) requests.push(request.url())
  })
  await page.goBack()
  await expect.poll(() => requests.length).toBeGreaterThan(1)
  // All six neighbouring cards must be back at the same pixels, although entry 150 has moved to
  // the top on the server.
  await expect.poll(positions).toEqual(before)
  // Together with the earlier check this allows two or three requests.
  expect(requests.length).toBeLessThan(4)
})

test('offline, a tab shows its loaded cards or a retry button, but never that it is empty', async ({
  page,
  server,
}) => {
  const me = await logInAsNewUser(page, server, '本')
  addFavourites(server, me, ['茶与器'])
  addFavourites(server, me, ['机床展'], KIND.exhibition)
  await page.goto('/#/pages/create/list_shoucang')
  await expect(button(page, '茶与器')).toBeVisible()

  // Only the first tab has loaded its cards by now. The exhibitions are requested for the first
  // time without a network.
  const reconnect = await cutNetwork(page)
  await page.getByRole('tab', { name: '展会' }).tap()
  const retry = page.getByRole('button', { name: '加载失败，点击重试' })
  await expect(retry).toBeVisible()
  await page.getByRole('tab', { name: '作品' }).tap()
  await expect(button(page, '茶与器')).toBeVisible()
  await page.getByRole('tab', { name: '展会' }).tap()
  // An empty list and a failed request must look different, since this tab does have an entry.
  await expect(page.getByText('暂无')).toHaveCount(0)
  await reconnect()
  // The button is tapped only if it is still there, because the list may also recover without it.
  // A failed attempt is repeated.
  await expect(async () => {
    if (await retry.isVisible()) await retry.tap()
    await expect(button(page, '机床展')).toBeVisible({ timeout: 2000 })
  }).toPass()
  await button(page, '机床展').tap()
  await expect(page).toHaveURL(/info\/zhan\?id=/)
})

test('a draft opens in its form, and deleting unpublished changes keeps the published post', async ({
  page,
  server,
}) => {
  const me = await logInAsNewUser(page, server, '本')
  const { context } = server
  const draft = addContent(context, { kind: KIND.picturePost, user_id: me, status: 0, title: '写到一半' })
  const post = addContent(context, { kind: KIND.picturePost, user_id: me, title: '第一天' })
  // The post stays published under its old title while this later edit waits beside it. The list
  // of drafts shows the edit's title.
  context.db.insert('edits', {
    content_id: post,
    user_id: me,
    row: { title: '第二天' },
    at: Date.now() + 1000,
  })
  await page.goto('/#/pages/create/list_caogao')
  await button(page, '写到一半').tap()
  await expect(page.getByPlaceholder('添加标题')).toHaveValue('写到一半')
  await page.goBack()

  await button(page, '管理').tap()
  await page.getByRole('button', { name: '第二天' }).tap()
  await button(page, '删除').tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).tap()
  await expectToast(page, '删除成功')
  await expectCards(page, ['写到一半'])
  // Only the edit was deleted. The post itself must still be public.
  expect(context.db.value('SELECT public FROM content WHERE id = ?', post)).toBe(1)

  await button(page, '管理').tap()
  await button(page, '写到一半').tap()
  // The status changes between the selection and the deletion. The server must refuse, and the
  // list must then drop the entry because it is no longer a draft.
  context.db.run('UPDATE content SET status = 5 WHERE id = ?', draft) // published on another phone
  await button(page, '删除').tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).tap()
  await expectToast(page, '删除失败，请重试')
  await expect(page.getByText('暂无草稿')).toBeVisible()
})

test('the selected exhibitions of a plan are exported as a spreadsheet', async ({ page, server }) => {
  const me = await logInAsNewUser(page, server, '本')
  addFavourites(server, me, ['机床展', '茶与器'], KIND.exhibition)
  addFavourites(server, me, ['=1+1', '没选的展'], KIND.exhibition)
  await page.goto('/#/pages/create/list_plan')
  await button(page, '生成计划表').tap()
  await button(page, '请选择展会').tap()
  await expectToast(page, '请先选择展会')
  await button(page, '全选').tap()
  await page.getByRole('checkbox', { name: '没选的展' }).tap()
  await expect(page.getByRole('heading', { name: '已选择3个' })).toBeVisible()

  // Both waits begin before the tap, as the request and the download could otherwise be missed.
  const exported = page.waitForRequest(/plan\/export/)
  const saved = page.waitForEvent('download')
  await button(page, '生成计划表').tap()
  // The session token travels in a header and must not show up in the address.
  expect((await exported).url()).not.toContain((await exported).headers().authorization)
  const file = await saved
  expect(file.suggestedFilename()).toBe('展会计划表.xlsx')
  // An xlsx file is a zip archive that keeps its texts in this entry. Finding "=1+1" there means
  // it was written as text and not as a formula.
  const texts = strFromU8(unzipSync(readFileSync(await file.path()))['xl/sharedStrings.xml'])
  expect(['机床展', '茶与器', '=1+1', '没选的展'].map((title) => texts.includes(title))).toEqual([
    true,
    true,
    true,
    false,
  ])
  await expectToast(page, '保存成功')
})

test('a selection in the history is kept when another phone adds an entry above it', async ({
  page,
  server,
}) => {
  const me = await logInAsNewUser(page, server, '本')
  const { context } = server
  // Only the first two exhibitions enter the history, one and two seconds ago. The third waits
  // until the selection has been made.
  const [, machines, light] = ['茶与器', '机床展', '照明展'].map((title, i) => {
    const id = addContent(context, { kind: KIND.exhibition, user_id: addUser(context), title })
    if (i < 2) addMark(context, me, 'view', id, Date.now() - 1000 * (i + 1))
    return id
  })
  await page.goto('/#/pages/create/list_view')
  await expect(page.getByText('暂无浏览记录')).toBeVisible()
  await button(page, '展会').tap()
  await button(page, '管理').tap()
  await button(page, '茶与器').tap()

  addMark(context, me, 'view', light)
  // Returning to the page makes the list fetch the new entry.
  await hideAndShowPage(page)
  await expect(page.locator('.own-tile .name').first()).toHaveText('照明展')
  // 茶与器 has moved from the first place to the second. The selection must follow the entry and not
  // its position, or the wrong one would be deleted.
  await expect(page.locator('.own-tile[aria-pressed=true]')).toHaveText('茶与器')
  await button(page, '删除').tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).tap()
  await expect(button(page, '茶与器')).toHaveCount(0)
  const remaining = context.db.column("SELECT target_id FROM marks WHERE kind = 'view' ORDER BY target_id")
  expect(remaining).toEqual([machines, light])
})

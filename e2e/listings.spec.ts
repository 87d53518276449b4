/*
 * Takes a merchant's tours and activities through their statuses, using the swipe actions of the
 * list pages. The content is written straight to the database as a draft, and the test plays the
 * reviewer by calling the server's code or changing the status with SQL. A `row` is a locator that
 * is looked up again at each use, so the same one serves on each tab and after each change of
 * status.
 */
import { expect, type Locator, type Page } from '@playwright/test'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import { addContent } from '../server/db/seed/insert'
import { KIND } from '../server/services/content/kinds'
import { rejectProduct } from '../server/services/products/publishing'
import { logInAsNewUser, test } from './support/ownServer'
import { centreOf, drag } from './support/touch'

/**
 * Swipes the row 180 px to the left to reach its actions, then taps one and confirms it. The two
 * labels can differ: 撤回审核 is confirmed with 撤回. The filter skips buttons of the same name that are
 * not shown.
 */
async function swipeAndConfirm(page: Page, row: Locator, action: string, confirm: string): Promise<void> {
  const { x, y } = await centreOf(row)
  await drag(page, { x, y }, { x: x - 180, y })
  await page.getByRole('button', { name: action }).filter({ visible: true }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: confirm, exact: true }).tap()
}

test('a merchant submits a tour for review, withdraws it, and takes it offline after its approval', async ({
  page,
  server,
}) => {
  const { context } = server
  const me = await logInAsNewUser(page, server, '衡木会展')
  const id = addContent(context, { kind: KIND.groupTour, status: 0, user_id: me, title: '柏林七日' })
  // Prices are in hundredths of a yuan: 99_900 appears as ¥999 in the list below.
  context.db.insert('skus', { content_id: id, price: 99_900, stock: 5, name: '上海' })

  await page.goto('/#/pages/create/qiyehao_list_fabu1')
  await page.getByRole('tab', { name: '商品' }).tap()
  // Matches the start of the name only, because the text after the title changes with the status.
  const row = page.getByRole('button', { name: /^柏林七日 / })
  await expect(row).toContainText('草稿')
  await swipeAndConfirm(page, row, '提交审核', '提交审核')
  await expect(row).toContainText('待审核')
  await swipeAndConfirm(page, row, '撤回审核', '撤回')
  await expect(row).toContainText('草稿')
  await swipeAndConfirm(page, row, '提交审核', '提交审核')
  await expect(row).toContainText('待审核')

  await page.goto(`/#/pages/post/post_group?id=${id}`)
  await expect(page.getByRole('button', { name: '撤回审核' })).toBeVisible()
  // The rejection comes while the product's page is open, and the reason has to appear there
  // without a reload.
  rejectProduct(context, id, '请补充行程')
  await expect(page.getByText('审核未通过：请补充行程')).toBeVisible()
  await page.goBack()
  await swipeAndConfirm(page, row, '重新提交', '提交审核')
  await expect(row).toContainText('待审核')

  context.db.run('UPDATE content SET status = 2 WHERE id = ?', id) // the list on the phone is now outdated
  // The row still offers to withdraw a tour that the server has approved by now. It must leave
  // this tab instead of turning back into a draft, and is then found under 上架中.
  await swipeAndConfirm(page, row, '撤回审核', '撤回')
  await expect(row).toHaveCount(0)

  await page.getByRole('tab', { name: '上架中' }).tap()
  await swipeAndConfirm(page, row, '下架', '下架')
  await expect(row).toHaveCount(0)
  await page.getByRole('tab', { name: '已下架' }).tap()
  await expect(row).toContainText('¥999')
  await row.tap()
  await expect(page.getByText('展团已下架，此页面为预览，仅自己可见')).toBeVisible()
})

test('publishing a draft from the list keeps all fields of the activity', async ({ page, server }) => {
  const { context } = server
  const me = await logInAsNewUser(page, server, '衡木会展')
  // Rounds up to a whole minute and adds a day: at 10:00:30 today, the activity starts at 10:01
  // tomorrow.
  const start_at = Math.ceil(context.now() / MINUTE_MS) * MINUTE_MS + DAY_MS
  addContent(context, {
    ...{ kind: KIND.activity, status: 0, user_id: me, title: '早餐会', body: '<p>带上你的样品</p>' },
    ...{ start_at, end_at: start_at + HOUR_MS, price: 5000, place: '三号馆', address: '崧泽大道 333 号' },
    data: { maxPeople: 12, tagNames: '早餐', cancelPolicy: '可随时取消' },
  })
  await page.goto('/#/pages/create/qiyehao_list_fabu?status=draft')
  await page.getByRole('tab', { name: '活动' }).tap()
  const row = page.getByRole('button', { name: /^早餐会 / })
  // The status is left out, as publishing changes it. The query names no id, so it relies on the
  // activity being the only content in this database.
  const savedFields = `SELECT title, body, start_at, end_at, price, place, address, data ->> 'maxPeople' AS seats,
    data ->> 'tagNames' AS tag, data ->> 'cancelPolicy' AS terms FROM content`
  await expect(row).toBeVisible()
  const before = context.db.get(savedFields)
  await swipeAndConfirm(page, row, '发布', '发布')
  await expect(row).toHaveCount(0)
  expect(context.db.get(savedFields)).toEqual(before)
  await page.getByRole('tab', { name: '上架中' }).tap()
  await expect(row).toContainText('报名 0 人 · 上限 12 人')
})

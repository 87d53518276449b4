/*
 * Follows orders between a buyer and a seller, who each have a phone of their own on the same test
 * server. The tour is written straight into that server's database, and the pages of both people
 * are then watched while the order changes. The first test takes an order through payment, a
 * refused refund and a granted one. The second reviews a finished order although the session ends
 * halfway.
 */
import { expect, type Page } from '@playwright/test'
import { DAY_MS } from '#shared/durations'
import { addContent } from '../server/db/seed/insert'
import { endSessions } from '../server/services/accounts/sessions'
import { KIND } from '../server/services/content/kinds'
import { hashPassword } from '../server/services/secrets'
import { orderTour, swipeAndTap } from './support/buying'
import { logInOnPage } from './support/login'
import { loseReply } from './support/network'
import { runAdminCommand, type OwnServer, test } from './support/ownServer'
import { phoneOf } from './support/phones'
import { photo } from './support/photos'
import { expectToast } from './support/toast'

function addTour({ context }: OwnServer, sellerId: number): number {
  // Counted from the server's own clock, so the tour starts 30 days ahead whatever time that clock
  // shows.
  const start_at = context.now() + 30 * DAY_MS
  const tour = { kind: KIND.groupTour, user_id: sellerId, title: '柏林照明展七日', start_at }
  const id = addContent(context, { ...tour, data: { groupchuxingtime: '下月初' } })
  context.db.insert('skus', { content_id: id, price: 19_990, stock: 9, name: '上海', item: '双床房' })
  return id
}

/**
 * The search is limited to the dialog because the page behind it can have a button of the same
 * name: `申请退款` is both the action in the row and the answer to confirm.
 */
const confirm = (page: Page, answer: string) =>
  page.getByRole('alertdialog').getByRole('button', { name: answer }).tap()

test('buyer and seller see each step of an order, from the payment to the refund', async ({
  browser,
  server,
}) => {
  const seller = await phoneOf(browser, server, '海棠商旅')
  const buyer = await phoneOf(browser, server, '林小舟')
  const id = addTour(server, seller.userId)

  await buyer.page.goto(`/#/pages/durad/pro_groupinfo?id=${id}`)
  await orderTour(buyer.page)
  await buyer.page.getByRole('button', { name: '查看订单' }).tap()
  const buyerStatus = buyer.page.getByRole('heading', { level: 1 })
  await expect(buyerStatus).toHaveText('待支付')

  await seller.page.goto('/#/pages/create/qiyehao_list_maichu')
  const sold = seller.page.getByRole('article').filter({ hasText: '柏林照明展七日' })
  await expect(sold).toContainText('待支付')
  // The query has no condition, so it relies on the order placed above being the only one in the
  // database.
  const orderId = server.context.db.value<number>('SELECT id FROM orders')!
  runAdminCommand(server, 'pay', orderId)
  // Neither page is reloaded after the payment, so the new status has to reach both by itself.
  await expect(buyerStatus).toHaveText('待出行')
  await expect(sold).toContainText('待出行')

  await buyer.page.goto('/#/pages/create/orderlist')
  const row = buyer.page.getByRole('article').filter({ hasText: '柏林照明展七日' })
  await seller.page.goto('/#/pages/create/qiyehao_list_shouhou')
  const claim = seller.page.getByRole('article').filter({ hasText: '柏林照明展七日' })
  // Both rounds use the same order. The refusal puts it back to `待出行`, from where the buyer can
  // ask again, and the second request is granted.
  for (const [request, question, answer, toast, sellerReads, buyerReads] of [
    ['取消', '确认取消', '拒绝退款', '已拒绝退款', '已拒绝退款', '待出行'],
    ['申请退款', '申请退款', '确认退款', '退款成功', '已退款', '已退款'],
  ] as const) {
    await swipeAndTap(buyer.page, row, request)
    await confirm(buyer.page, question)
    await expect(row).toContainText('退款审核中')
    await expect(claim).toContainText('买家申请退款')
    await seller.page.goto(`/#/pages/create/orderinfo?orderId=${orderId}`)
    await expect(seller.page.getByRole('heading', { level: 1, name: '买家申请退款' })).toBeVisible()
    // This button has to lead to a page where `claim` matches again, since the seller's answer is
    // tapped inside that row.
    await seller.page.getByRole('button', { name: '处理退款申请' }).tap()

    await loseReply(seller.page, '**/aftersale/*') // if the app showed an error, a second tap could refund the next order
    await claim.getByRole('button', { name: answer }).tap()
    await confirm(seller.page, '确定')
    await expectToast(seller.page, toast)
    await expect(claim).toContainText(sellerReads)
    await expect(row).toContainText(buyerReads)
  }
  // The same number that `addTour` set. If the refused request returned stock as well as the
  // granted one, the result would be above 9.
  expect(server.context.db.value('SELECT stock FROM skus')).toBe(9)
})

test('a review with a picture is kept when the session expires, and can be sent once', async ({
  browser,
  server,
}) => {
  const seller = await phoneOf(browser, server, '海棠商旅')
  const { page, userId } = await phoneOf(browser, server, '林小舟')
  const id = addTour(server, seller.userId)
  const order = { buyer_id: userId, seller_id: seller.userId, content_id: id, title: '柏林照明展七日' }
  // Inserted with the status `done`, so the order can be reviewed without being paid for first.
  server.context.db.insert('orders', {
    ...order,
    no: '1',
    kind: 'product',
    qty: 1,
    status: 'done',
    created_at: 1,
  })
  const [phone, password] = ['13800000001', 'harbour-7']
  // The values follow the three placeholders of the query. The user needs a known phone number and
  // password because the test later logs in through the form, and the database gets the hash of
  // the password.
  const account = [phone, await hashPassword(password), userId]
  server.context.db.run('UPDATE users SET phone = ?, password = ? WHERE id = ?', ...account)

  await page.goto('/#/pages/create/orderlist')
  await swipeAndTap(page, page.getByRole('article'), '评论')
  const sheet = page.getByRole('dialog', { name: '评价' })
  await sheet.getByRole('radio', { name: '4 星' }).tap()
  await sheet.getByLabel('评价内容').fill('酒店离展馆很近')
  const chooser = page.waitForEvent('filechooser')
  await sheet.getByRole('button', { name: '添加图片' }).tap()
  await (await chooser).setFiles(await photo(40, 30))
  // The picture has to be in the form before the session ends, so that the expiry affects sending
  // the review and not adding the picture.
  await expect(sheet.getByRole('button', { name: '第1张图片', exact: true })).toBeVisible()
  endSessions(server.context, userId)
  await sheet.getByRole('button', { name: '评价', exact: true }).tap()
  await page.getByRole('button', { name: '去登录' }).tap()
  await logInOnPage(page, phone, password)
  // Nothing is filled in again after the login: the stars, the text and the picture must have
  // survived it.
  await sheet.getByRole('button', { name: '评价', exact: true }).tap()
  await expectToast(page, '评价成功')
  await expect(sheet).toBeHidden()
  await expect(page.getByText('评论', { exact: true })).toHaveCount(0)

  await page.goto(`/#/pages/durad/pro_groupinfo?id=${id}`)
  await expect(page.getByText('酒店离展馆很近')).toBeVisible()
  // One file name of 32 hexadecimal digits and an extension. The anchors rule out a path or a
  // second name.
  expect(server.context.db.get('SELECT score, imgs FROM comments')).toEqual({
    score: 4,
    imgs: expect.stringMatching(/^[0-9a-f]{32}\.\w+$/),
  })
})

/*
 * Walks through three long stories that cross several parts of the app, with two users on separate
 * phones and a server of the test's own. Each step builds on the one before: what one user
 * publishes, the other finds, buys or answers. Work done outside the app, such as approvals and
 * payments, is carried out with runAdminCommand between the steps, and ids are read from the
 * database. Some pages are left open on purpose, to see whether they change without a reload.
 */
import { expect, type Page } from '@playwright/test'
import { addChoices } from '../server/db/seed/choices'
import { fillVisitor, orderTour, scanPhoto, signUp, swipeAndTap } from './support/buying'
import { waitForFieldToSettle } from './support/keyboard'
import { readGuide, dragSliderCheck } from './support/login'
import { runAdminCommand, test } from './support/ownServer'
import { phoneOf, typeAndSend } from './support/phones'
import { pickPhotos } from './support/photos'
import { addPhoto, tapAndConfirm, EXHIBITION_TEXT, paste, publishActivity } from './support/publishing'
import { expectToast } from './support/toast'
import { choosePhoto, chooseValidity, submitApplication } from './support/verification'

/**
 * Takes the first visible match, since hidden elements with the same name may be in the document.
 * Exact matching applies to strings; a regular expression ignores it.
 */
const tap = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).first().tap()

test('a new user logs in and publishes a post, and another user comments on it, follows the author and starts a chat', async ({
  browser,
  server,
}) => {
  // A new context has no stored data, so Anna meets the consent and the guide as on a first start.
  const anna = await (await browser.newContext()).newPage()
  await anna.goto('/')
  await tap(anna, '同意并继续')
  await readGuide(anna)
  await tap(anna, '我的')
  await tap(anna, '去登录')
  await anna.getByRole('tab', { name: '验证码登录' }).tap()
  // Waits for the switch, because the phone number field below is chosen by being visible and
  // could otherwise belong to the other tab.
  await expect(anna.getByRole('tab', { name: '验证码登录', selected: true })).toBeVisible()
  await anna.getByLabel('手机号', { exact: true }).filter({ visible: true }).fill('13800138000')
  // A tap lands in the middle of an element by default; the position moves it to the top left
  // corner of the text.
  await anna
    .getByText('我已阅读并同意')
    .filter({ visible: true })
    .tap({ position: { x: 4, y: 4 } })
  await tap(anna, '获取验证码')
  await dragSliderCheck(anna)
  await expectToast(anna, '验证码已发送')
  // The test server keeps the codes it sends, and this is the first one requested.
  await anna.getByLabel('验证码', { exact: true }).fill(server.codes[0])
  await anna.getByRole('button', { name: /^登录/ }).tap()
  await expectToast(anna, '登录成功')
  await expect(anna.getByRole('button', { name: '编辑资料' })).toBeVisible()
  await tap(anna, '编辑资料')
  await anna.locator('.menu-row').filter({ hasText: '昵称', visible: true }).tap()
  await anna.getByRole('textbox').filter({ visible: true }).fill('安娜')
  await tap(anna, '确认')
  await expectToast(anna, '保存成功')
  // Saving leads back to this page. Tapping 返回 before it shows could leave the wrong one.
  await expect(anna.getByRole('heading', { name: '编辑资料' })).toBeVisible()
  await tap(anna, '返回')
  await expect(anna.getByRole('heading', { name: '安娜' })).toBeVisible()
  await tap(anna, '发布')
  await tap(anna, /从相册选择/)
  await pickPhotos(anna, [400, 300])
  await anna.getByPlaceholder('添加标题').fill('第一次参展')
  await anna.locator('[contenteditable=true]').fill('带什么好？')
  await tap(anna, '发布')
  await expect(anna).toHaveURL(/publishSuccess/)

  const ben = await phoneOf(browser, server, '本')
  await ben.page.goto('/')
  const post = ben.page.getByRole('main').getByRole('article').filter({ hasText: '第一次参展' })
  await post.getByRole('button').first().tap()
  await tap(ben.page, '说点什么吧!')
  await ben.page.getByRole('textbox').fill('名片和好鞋')
  await waitForFieldToSettle(ben.page)
  await tap(ben.page, '发送')
  await expect(ben.page.getByRole('dialog', { name: '评论' }).getByText('名片和好鞋')).toBeVisible()
  // Closes the comments, so that the author's name in the banner can be tapped.
  await ben.page.goBack()
  await ben.page.getByRole('banner').getByRole('button', { name: '安娜' }).tap()
  const bar = ben.page.locator('.user-bar')
  await bar.getByRole('button', { name: '关注' }).tap()
  await expectToast(ben.page, '关注成功')
  // This button takes the place of 关注 once the follow has succeeded.
  await bar.getByRole('button', { name: '私信' }).tap()
  await typeAndSend(ben, '展位上见？')
  await expect(ben.page.getByText('展位上见？')).toBeVisible()

  await anna.goto('/')
  // The exact name includes the badge: Ben's comment, follow and message make three.
  await tap(anna, '消息 3')
  await anna.getByText('展位上见？').tap()
  // Anna's phone was set up by hand, so just its page is passed on.
  await typeAndSend({ page: anna }, '三号馆')
  // Ben's chat has stayed open, so the answer must arrive there without a reload.
  await expect(ben.page.getByText('三号馆', { exact: true })).toBeVisible()
  await tap(anna, '返回')
  // The row in the list begins with the other user's name and ends with the latest message.
  await expect(anna.getByRole('button', { name: /^本 .*三号馆$/ })).toBeVisible()
  await tap(anna, /^互动消息/)
  await expect(anna.getByRole('button', { name: /^本 关注了你/ })).toBeVisible()
  await tap(anna, '评论和@ 1')
  await anna.getByText('名片和好鞋').tap()
  await expect(anna.getByRole('heading', { name: '第一次参展' })).toBeVisible()
})

test('a merchant sells and refunds a tour, as the dashboard shows, and then edits it and takes it offline', async ({
  browser,
  server,
}) => {
  // The form below picks from lists such as the regions, so these are filled before it opens.
  addChoices(server.context)
  const [seller, buyer] = [await phoneOf(browser, server, '海棠商旅'), await phoneOf(browser, server, '小舟')]
  const { page } = seller
  await page.goto('/#/pages/post/post_group')
  await addPhoto(page)
  await page.getByPlaceholder('添加展团标题').fill('柏林照明展七日')
  await page.locator('[contenteditable=true]').fill('七天六晚，住在展馆旁')
  await tap(page, '完成')
  await page.getByLabel('展团可报名人数').fill('20')
  await page.getByLabel('展团可补位人数').fill('4')
  await page.getByRole('button', { name: /展团地区|区域\/国家/ }).tap()
  await page.getByRole('option', { name: '欧洲' }).tap()
  await page.getByRole('option', { name: '德国' }).tap()
  await tap(page, '确定')
  await page.getByLabel('供应商', { exact: true }).fill('海棠商旅')
  await page.getByLabel('供应商联系方式').fill('13800000002')
  await page.getByRole('button', { name: /展团日期/ }).tap()
  await page.getByRole('spinbutton', { name: '年' }).press('ArrowDown')
  await tap(page, '下一步')
  await tap(page, '确定')
  await page.getByLabel('出发地').fill('上海')
  await page.getByLabel('房间类型').fill('双床房')
  await page.getByLabel('商品价格').fill('9990')
  await page.getByLabel('商品数量').fill('5')
  await page.getByLabel('费用包含').fill('机票、酒店')
  await page.getByLabel('费用不包含').fill('签证')
  // The tour is saved as a draft and then submitted from the same form, so both ways of saving are
  // covered.
  await tap(page, '存草稿')
  await tap(page, '继续编辑')
  await tapAndConfirm(page, '提交审核')
  await expect(page.getByRole('dialog', { name: '保存成功' })).toBeVisible()

  // No condition is needed, as the tour is the first content in this test's database. The order
  // below is read in the same way.
  const id = server.context.db.value<number>('SELECT id FROM content')!
  runAdminCommand(server, 'products') // only what was listed can be approved
  runAdminCommand(server, 'approve', id)
  await buyer.page.goto('/#/pages/durad/pro')
  await buyer.page.getByRole('button', { name: /柏林照明展七日/ }).tap()
  await orderTour(buyer.page)
  await expect(buyer.page.getByRole('dialog', { name: '下单成功' })).toContainText('¥9990')
  const orderId = server.context.db.value<number>('SELECT id FROM orders')!
  // The payment is recorded by the command; the buyer doesn't pay in the app.
  runAdminCommand(server, 'pay', orderId)
  await buyer.page.goto('/#/pages/create/orderlist')
  const bought = buyer.page.getByRole('article').filter({ hasText: '柏林照明展七日' })
  await expect(bought).toContainText('待出行')
  await page.goto('/#/pages/create/qiyehao')
  // The seller's dashboard counts the sale, with the same 9990 that the buyer was shown.
  await expect(page.getByText('9990')).toBeVisible()

  await swipeAndTap(buyer.page, bought, '取消')
  await buyer.page.getByRole('alertdialog').getByRole('button', { name: '确认取消' }).tap()
  await tap(page, '售后订单')
  await tap(page, '确认退款')
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).tap()
  // The buyer's list has been open since the cancellation, so the refund must appear there by
  // itself.
  await expect(bought).toContainText('已退款')
  await page.goBack()
  // After the refund the amount has to leave the dashboard again.
  await expect(page.getByText('9990')).toBeHidden()

  // The two addresses differ only after the '#', and such a change doesn't reload the document.
  // Passing through a blank page makes the app start afresh.
  await page.goto('about:blank')
  await page.goto(`/#/pages/post/post_group?id=${id}`)
  await expect(page.getByText('该展团已上架，暂不可编辑。如需修改请先下架。')).toBeVisible()
  // A listed tour can't be edited, so it is taken offline before the price changes from 9990 to
  // 8880.
  await tapAndConfirm(page, '下架')
  await page.getByLabel('商品价格').fill('8880')
  await tapAndConfirm(page, '提交审核')
  await expect(page.getByRole('dialog', { name: '保存成功' })).toBeVisible()
  runAdminCommand(server, 'products') // only what was listed can be approved
  // The edited tour is approved a second time before the buyer looks for the new price.
  runAdminCommand(server, 'approve', id)
  await buyer.page.goto(`/#/pages/durad/pro_groupinfo?id=${id}`)
  await expect(buyer.page.getByText('8880').first()).toBeVisible()

  await page.goto('about:blank')
  await page.goto(`/#/pages/post/post_group?id=${id}`)
  await tapAndConfirm(page, '下架')
  await expectToast(page, '已下架')
  // The buyer still has the tour open, and the reload fetches its new state.
  await buyer.page.reload()
  await expect(buyer.page.getByRole('heading', { name: /下架/ })).toBeVisible()
})

test('an organiser is verified and publishes an exhibition and an activity, and a visitor books both, checks in and writes a review', async ({
  browser,
  server,
}) => {
  addChoices(server.context)
  // The category that publishActivity is given further down; it has to exist before that form is
  // opened.
  server.context.db.insert('dics', { type: 8, parent_id: 0, name: '同行饭局' })
  const [host, guest] = [await phoneOf(browser, server, '衡木会展'), await phoneOf(browser, server, '本')]
  const { page } = host
  await page.goto('/#/pages/renzheng/geren2')
  // The two sides get different colours, so the pictures can be told apart.
  await choosePhoto(page, '正面', '#c33')
  await choosePhoto(page, '反面', '#33c')
  await page.getByRole('textbox', { name: '姓名' }).fill('林小舟')
  await page.getByRole('textbox', { name: '身份证号码' }).fill('31010119900307451x')
  await chooseValidity(page)
  await submitApplication(page, '确认并提交')
  // Here the command takes the word 'verification' before the id, unlike the approval of a tour.
  runAdminCommand(
    server,
    'approve',
    'verification',
    server.context.db.value<number>('SELECT id FROM applications')!,
  )

  await page.goto('/#/pages/post/post_zhan')
  // The fields are filled from the pasted description, so the test adds nothing but a photo before
  // publishing.
  await paste(page, EXHIBITION_TEXT)
  await expect(page.getByRole('heading', { name: /已根据描述填入/ })).toBeVisible()
  await addPhoto(page)
  await tap(page, '发布')
  await expect(page.getByRole('dialog', { name: '发布成功' })).toBeVisible()
  await page.evaluate(() => localStorage.removeItem('app:album_prefers_chooser')) // the app asks again which album to use
  // Forces a full load, so that the app reads the storage again; a change after the '#' would
  // leave the running app as it was.
  await page.goto('about:blank')
  await page.goto('/#/pages/post/post_activity')
  await publishActivity(page, '馆外的晚饭', '同行饭局')

  const visitor = guest.page
  await visitor.goto('/#/pages/index/search')
  // Expects the search page to be open. That is why the test goes back after the first result
  // before it searches again.
  const find = async (word: string, tab: string) => {
    await visitor.getByRole('searchbox', { name: '搜索' }).fill(word)
    await visitor.getByRole('searchbox', { name: '搜索' }).press('Enter')
    await visitor.getByRole('tab', { name: tab }).tap()
    await visitor.getByRole('main').getByRole('button').filter({ hasText: word }).first().tap()
  }
  await find('家具博览会', '展会')
  await expect(visitor.getByRole('heading', { name: /家具博览会/ })).toBeVisible()
  await visitor.goBack()
  await find('晚饭', '活动')
  await expect(visitor.getByRole('heading', { name: '馆外的晚饭' })).toBeVisible()

  // The query is behind the '#', where URL doesn't read parameters. Without '#/',
  // '/#/pages/x?id=2' becomes '/pages/x?id=2' and the id is 2.
  await signUp(visitor, Number(new URL(visitor.url().replace('#/', '')).searchParams.get('id')))
  await visitor.goto('/#/pages/mine/piaojia')
  await visitor.getByRole('button', { name: /^馆外的晚饭 / }).tap()
  // Starts waiting before the tap, so a quick download isn't missed.
  const saving = visitor.waitForEvent('download')
  await tap(visitor, '保存图片到手机')
  // Moves the start to the server's present time, so that the ticket is scanned as the activity
  // begins, whatever date the form was given.
  server.context.db.run("UPDATE content SET start_at = ? WHERE title = '馆外的晚饭'", server.context.now())
  await page.goto('/#/pages/mine/scan_native')
  // The host scans the very picture that the visitor saved, so the code has to survive the way
  // through an image file.
  await scanPhoto(page, await (await saving).path())
  await expectToast(page, '验票成功')

  // The exhibition was the first content published on this server, hence the id 1.
  await visitor.goto('/#/pages/info/zhan?id=1')
  await tap(visitor, '门票预订')
  const form = visitor.getByRole('group', { name: '观展人1' })
  await fillVisitor(form, '本')
  await tap(visitor, '立即提交')
  await expectToast(visitor, '预订成功')

  await visitor.goto('/#/pages/create/orderlist')
  await visitor.getByRole('tab', { name: '预定门票' }).tap()
  await swipeAndTap(visitor, visitor.getByRole('article'), '评论')
  const sheet = visitor.getByRole('dialog', { name: '评价' })
  await sheet.getByRole('radio', { name: '5 星' }).tap()
  await sheet.getByLabel('评价内容').fill('值得再来')
  await sheet.getByRole('button', { name: '评价', exact: true }).tap()
  await expectToast(visitor, '评价成功')
  // The host opens the exhibition to see the review, which shows that it is visible to others
  // besides its writer.
  await page.goto('/#/pages/info/zhan?id=1')
  await expect(page.getByText('值得再来')).toBeVisible()
})

/*
 * Follows a tour order from the choice of a departure to the stored row, including lost replies,
 * restarts, changed prices, sold-out places and expired sessions. openTour fills the server's
 * database and opens the tour as a logged-in buyer, then choose and fillForm lead to a form that
 * is ready to submit. The tests change the database directly while the page is open, so the page
 * holds outdated data, and they read the orders table to check that nothing was ordered twice or
 * too early.
 */
import { expect, type Locator, type Page } from '@playwright/test'
import { addContent, addUser } from '../server/db/seed/insert'
import { endSessions, startSession } from '../server/services/accounts/sessions'
import { KIND } from '../server/services/content/kinds'
import { hashPassword } from '../server/services/secrets'
import { PRODUCT_STATE } from '#shared/states'
import { addKeyboard } from './support/keyboard'
import { skipOnboarding, logInOnPage } from './support/login'
import { loseReply } from './support/network'
import { type OwnServer, test } from './support/ownServer'
import { expectToast } from './support/toast'

/** Logs a buyer in and opens a tour with two departures, which offer different room types. */
async function openTour(page: Page, { context }: OwnServer, stock = 9) {
  const [seller, buyer] = [addUser(context, { nickname: '海棠商旅' }), addUser(context)]
  const id = addContent(context, { kind: KIND.groupTour, user_id: seller, title: '柏林照明展七日' })
  // The departures and room types form only two valid pairs, Shanghai with twin beds and Guangzhou
  // with a double bed. Prices are in hundredths of a yuan, so 19,990 is ¥199.90. Only the id of
  // the first pair is kept.
  const [first] = [
    { name: '上海', item: '双床房' },
    { name: '广州', item: '大床房' },
  ].map((sku) => context.db.insert('skus', { content_id: id, price: 19_990, stock, ...sku }))
  const user = { userId: buyer, nickname: '小舟' }
  // The token and user data are handed over before the page loads, so the tests need no login
  // form.
  await skipOnboarding(page, 'agreed', {
    token: startSession(context, buyer),
    user_info: JSON.stringify(user),
  })
  await page.goto('/#/pages/durad/pro')
  await page.getByRole('button', { name: /柏林照明展七日/ }).tap()
  // orders is a function because each call must read the current rows.
  return { buyer, first, orders: () => context.db.all('SELECT qty, unit, total, sku_name FROM orders') }
}

/**
 * Picks no option, so the preselected pair, Shanghai with twin beds, is ordered. The quantity
 * starts at 1, hence three people need two taps.
 */
async function choose(page: Page, people: number): Promise<void> {
  await page.getByRole('button', { name: '立即购买' }).tap()
  for (let more = 1; more < people; more++) await page.getByRole('button', { name: '增加' }).tap()
  await page.getByRole('button', { name: '确定' }).tap()
  await expect(page.getByRole('heading', { name: '订单确认' })).toBeVisible()
}

/**
 * Fills in every traveler and the contact but leaves the remark empty. The number must match the
 * quantity given to choose, because the form has one group per person.
 */
async function fillForm(page: Page, people: number): Promise<void> {
  for (let number = 1; number <= people; number++) {
    const traveler = page.getByRole('group', { name: `出行人${number}` })
    await traveler.getByLabel('中文姓名').fill(`旅客${number}`)
    await traveler.getByLabel('证件号码').fill(`E000${number}`)
    await traveler.getByLabel('联系电话').fill('13800000001')
  }
  // Without exact, this label would also match the travelers' 中文姓名 fields, which contain the same
  // characters.
  await page.getByLabel('姓名', { exact: true }).fill('林小舟')
  await page.getByLabel('手机').fill('13800000001')
}

/** Loses the replies to the order and to its automatic retry. */
async function loseOrderReply(page: Page): Promise<void> {
  for (const _try of [1, 2]) await loseReply(page, '**/order/create')
}

const submit = (page: Page) => page.getByRole('button', { name: '提交订单' }).tap()
const success = (page: Page) => page.getByRole('dialog', { name: '下单成功' })

test('the price stays the same from the tour to its order', async ({ page, server }) => {
  const { orders } = await openTour(page, server)
  await choose(page, 3)
  await expect(page.getByText('总价 ¥599.7')).toBeVisible()
  // Submitting the empty form must name the first missing field and place no order.
  await submit(page)
  await expectToast(page, '请填写出行人1姓名')

  await fillForm(page, 3)
  await submit(page)
  await expect(success(page)).toContainText('订单金额 ¥599.7')
  // 3 × 19,990 = 59,970, which the page shows as ¥599.7. Page, dialog and database must agree.
  expect(orders()).toEqual([{ qty: 3, unit: 19_990, total: 59_970, sku_name: '上海 · 双床房' }])

  // Going back from the finished order leads to the tour, not to the form that was just sent.
  await page.goBack()
  await expect(page.getByRole('button', { name: '立即购买' })).toBeVisible()
})

test("an unpaid order says how to pay, and leads to the merchant's chat with its number", async ({
  page,
  server,
}) => {
  const { buyer } = await openTour(page, server)
  const pay = page.getByRole('button', { name: '去支付' })
  const message = page.getByRole('textbox', { name: '发送消息' })
  // The number is read when needed, since the order does not exist yet at this point.
  const numbers = () => server.context.db.column<string>('SELECT no FROM orders WHERE buyer_id = ?', buyer)
  await choose(page, 1)
  await fillForm(page, 1)
  await submit(page)
  await success(page).getByRole('button', { name: '查看订单' }).tap()
  await expect(page.getByText(/^请在\d\d-\d\d \d\d:\d\d前向商家付款并告知订单号/)).toBeVisible()
  await pay.tap()
  await expect(page.getByRole('heading', { name: '海棠商旅' })).toBeVisible()
  await expect(message).toHaveValue(`您好，我要支付订单${numbers()[0]}，共¥199.90，请问如何付款？`)

  // The user's own text must survive leaving the chat, so the second tap on the pay button may not
  // put the standard sentence back.
  await message.fill(`靠窗可以吗？订单${numbers()[0]}`)
  await page.goBack()
  await pay.tap()
  await expect(message).toHaveValue(`靠窗可以吗？订单${numbers()[0]}`)
})

test.describe('on a small phone', () => {
  test.use({ viewport: { width: 360, height: 640 } })

  test('the first missing field and the last field are visible above the keyboard', async ({
    page,
    server,
  }) => {
    await openTour(page, server)
    await choose(page, 2)
    await addKeyboard(page, 270)
    const name = page.getByRole('group', { name: '出行人1' }).getByLabel('中文姓名')
    const remark = page.getByLabel('备注信息')
    // A field is in sight if it lies below the top 44 pixels and above the order bar, and if the
    // bar itself ends above the keyboard. With an inner height of 640 and a keyboard of 270, the
    // bar must end at 370 or higher.
    const isInSight = (field: Locator) =>
      field.evaluate((element) => {
        const { top, bottom } = element.getBoundingClientRect()
        const end = document.querySelector('.order-bar')!.getBoundingClientRect()
        return top > 44 && bottom < end.top && end.bottom <= innerHeight - 270
      })

    await submit(page)
    await expect(name).toBeFocused()
    await expect.poll(() => isInSight(name)).toBe(true)

    await name.press('Enter')
    // Aligning the field with the lower end of its scroll area gives it an unfavourable starting
    // place before the tap.
    await remark.evaluate((element) => element.scrollIntoView({ block: 'end' }))
    await remark.tap()
    await expect.poll(() => isInSight(remark)).toBe(true)
  })
})

test('a room type that a departure does not offer cannot be ordered', async ({ page, server }) => {
  await openTour(page, server)
  await page.getByRole('button', { name: '立即购买' }).tap()
  // Only the departure changes here. Twin beds stay selected, and Guangzhou does not offer them,
  // until the double bed is chosen below.
  await page.getByRole('radio', { name: '广州' }).tap()
  await page.getByRole('button', { name: '确定' }).tap()
  await expectToast(page, '没有这个组合，请换一个规格')
  await page.getByRole('radio', { name: '大床房' }).tap()
  await page.getByRole('button', { name: '确定' }).tap()
  await expect(page.getByRole('definition').filter({ hasText: '大床房' })).toBeVisible()
})

test('if the reply is lost, submitting again finds the first order, even with another remark', async ({
  page,
  server,
}) => {
  const { orders } = await openTour(page, server)
  await choose(page, 1)
  await fillForm(page, 1)
  await loseOrderReply(page)
  await submit(page)
  // The order reaches the database although the page never receives the reply.
  await expect.poll(() => orders().length).toBe(1)
  // While this text is visible the automatic retry may still be running, and the next submission
  // has to be a separate one with a reply.
  await expect(page.getByText('提交中...')).toBeHidden()
  await page.getByLabel('备注信息').fill('靠窗')
  await submit(page)
  await expectToast(page, '您已提交过，以首次提交的内容为准')
  await expect(success(page)).toBeVisible()
  expect(orders()).toHaveLength(1)
})

test('after a restart the form is restored, and an order that was placed is shown instead of repeated', async ({
  page,
  server,
}) => {
  const { orders } = await openTour(page, server)
  // Leaves the form, reloads and opens it again. The reload clears the page's memory, so whatever
  // the form shows afterwards has been stored. Waiting for the heading ensures that the reload
  // happens on the page with the options.
  const restart = async () => {
    await page.goBack()
    await expect(page.getByRole('heading', { name: '规格选择' })).toBeVisible()
    await page.reload()
    await page.getByRole('button', { name: '确定' }).tap()
  }
  const number = page.getByRole('group', { name: '出行人1' }).getByLabel('证件号码')
  await choose(page, 1)
  await fillForm(page, 1)
  await restart()
  await expect(number).toHaveValue('E0001')

  await loseOrderReply(page)
  await submit(page)
  await expect.poll(() => orders().length).toBe(1)
  await expect(page.getByText('提交中...')).toBeHidden()
  // The page was never told of its success, so the app has to find out about the order after the
  // restart.
  await restart()
  const question = page.getByRole('alertdialog', { name: '上次提交已成功' })
  await question.getByRole('button', { name: '去查看' }).tap()
  await expect(page.getByRole('article')).toContainText('柏林照明展七日')
  await page.goBack()
  await page.getByRole('button', { name: '确定' }).tap()
  // Once the user has seen the placed order, the form starts empty and a further order would be a
  // new one.
  await expect(number).toHaveValue('')
  expect(orders()).toHaveLength(1)
})

test('if the price has changed, the user sees the new one before ordering', async ({ page, server }) => {
  const { orders } = await openTour(page, server)
  await choose(page, 2)
  await fillForm(page, 2)
  // The page still shows the old price. The first submission must be refused without storing an
  // order, and only the second, after the new total of 2 × 25,000 = 50,000 is visible, may
  // succeed.
  server.context.db.run('UPDATE skus SET price = 25000')
  await submit(page)
  await expectToast(page, '价格已变为¥500，请确认后重新提交')
  await expect(page.getByText('总价 ¥500')).toBeVisible()
  expect(orders()).toEqual([])

  await submit(page)
  await expect(success(page)).toContainText('订单金额 ¥500')
  expect(orders()).toMatchObject([{ qty: 2, total: 50_000 }])
})

test('users who leave the form while the order is being sent are told that it was placed', async ({
  page,
  server,
}) => {
  const { orders } = await openTour(page, server)
  await choose(page, 1)
  await fillForm(page, 1)
  let release = (): void => {}
  // A promise runs its function at once, so release is already the real resolver when the route is
  // set up.
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route('**/order/create', async (route) => {
    // Holds the request until the test has left the form, which makes the order of the two events
    // certain.
    await released
    await route.continue()
  })
  await submit(page)
  await expect(page.getByText('提交中...')).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('heading', { name: '规格选择' })).toBeVisible()
  release()
  await expectToast(page, '下单成功')
  expect(orders()).toHaveLength(1)
})

test('if the last place has been sold, the user sees the reason and keeps the entered data', async ({
  page,
  server,
}) => {
  const { first, orders } = await openTour(page, server, 1)
  await choose(page, 1)
  await fillForm(page, 1)
  // The stock of 1 drops to 0 after the form has been filled in, as if another buyer had been
  // faster.
  server.context.db.run('UPDATE skus SET stock = 0 WHERE id = ?', first)
  await submit(page)
  await expectToast(page, '该规格已售罄，请选择其他规格')
  await expect(page.getByLabel('中文姓名')).toHaveValue('旅客1')
  expect(orders()).toEqual([])

  // The next message begins with the same words, so the old one must be gone or it would satisfy
  // the later check.
  await expect(page.getByRole('alert').filter({ hasText: '售罄' })).toHaveCount(0)
  // The wait starts before going back, otherwise a quick response could be missed. Its body must
  // have arrived too, so that the button acts on the new stock.
  const reloaded = page.waitForResponse(/sku\/list/)
  await page.goBack()
  await (await reloaded).finished()
  await page.getByRole('button', { name: '确定' }).tap()
  await expectToast(page, '该规格已售罄')
  server.context.db.run('UPDATE content SET status = ?', PRODUCT_STATE.offline)
  await page.goBack()
  await expect(page.getByRole('heading', { name: '内容已下架' })).toBeVisible()
})

test('after an expired session and a new login the order form is still filled in', async ({
  page,
  server,
}) => {
  const { buyer, orders } = await openTour(page, server)
  const [phone, password] = ['13800000001', 'harbour-7']
  // The values follow the order of the placeholders in the statement below. The password is stored
  // as a hash, while the login form receives the plain text.
  const account = [phone, await hashPassword(password), buyer]
  server.context.db.run('UPDATE users SET phone = ?, password = ? WHERE id = ?', ...account)
  await choose(page, 2)
  await fillForm(page, 2)
  // Ends the session on the server only. The page keeps its token and learns of the change when it
  // submits.
  endSessions(server.context, buyer)
  await submit(page)
  await page.getByRole('button', { name: '去登录' }).tap()
  await logInOnPage(page, phone, password)
  await expect(page.getByRole('group', { name: '出行人2' }).getByLabel('证件号码')).toHaveValue('E0002')
  await submit(page)
  await expect(success(page)).toBeVisible()
  expect(orders()).toHaveLength(1)
})

/*
 * Drives the account pages in a browser and checks the outcome on the screen, in the requests and
 * in the server's database. `twoPhones` seeds one user with two sessions, so that a change made on
 * one phone can be observed on the other. The tests then lose replies or cut the connection at
 * chosen moments and expect the app to end in the same state as the server. Codes are read from
 * `server.codes` in the order they were sent, so each step relies on the number of codes sent
 * before it.
 */
import { expect, type Page } from '@playwright/test'
import { addContent, addUser } from '../server/db/seed/insert'
import { startSession } from '../server/services/accounts/sessions'
import { KIND } from '../server/services/content/kinds'
import { hashPassword } from '../server/services/secrets'
import { skipOnboarding } from './support/login'
import { cutNetwork, loseFirstReplies, loseReply } from './support/network'
import { type OwnServer, test } from './support/ownServer'
import { expectToast } from './support/toast'

const [OLD_PHONE, NEW_PHONE] = ['13800000001', '13800000002']

const row = (page: Page, name: string) => page.getByRole('button', { name }).filter({ visible: true })
/**
 * The exact match is needed because '输入新密码' is also part of '再次输入新密码', and `fill` fails if two
 * fields match.
 */
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true }).filter({ visible: true })
const confirm = (page: Page) => row(page, '确定').tap()

/** Logs the same user in on two phones, and returns the second one. */
async function twoPhones(page: Page, { context }: OwnServer): Promise<Page> {
  const userId = addUser(context, {
    phone: OLD_PHONE,
    nickname: '安娜',
    password: await hashPassword('harbour-7'),
  })
  // A new browser context has its own storage, so the second phone keeps its own token instead of
  // sharing the first one's.
  const other = await (await page.context().browser()!.newContext()).newPage()
  for (const phone of [page, other])
    await skipOnboarding(phone, 'agreed', {
      token: startSession(context, userId),
      user_info: JSON.stringify({ userId, nickname: '安娜', phone: OLD_PHONE }),
    })
  return other
}

test('a new password logs out the other phone, and a new phone number shows at once, even if replies get lost', async ({
  page,
  server,
}) => {
  const other = await twoPhones(page, server)
  // The other phone loads its page while its session is still valid. Its next request comes only
  // after the password change.
  await other.goto('/#/pages/create/list_set_xiaoxi')
  await expect(other.getByRole('switch', { name: '系统消息', checked: true })).toBeVisible()

  await loseFirstReplies(page, '**/open/mine/{password,phone}/*')
  await page.goto('/#/pages/mine/more')
  await row(page, '账号与密码').tap()
  await row(page, '密码 更换').tap()
  // The double tap must send a single code. A second one would also shift the index of the code
  // for the phone number below.
  await row(page, '获取验证码').dblclick()
  await expectToast(page, '验证码已发送')
  expect(server.codes).toHaveLength(1)
  await field(page, '输入验证码').fill(server.codes[0])
  await field(page, '输入新密码').fill('lighthouse-8')
  await field(page, '再次输入新密码').fill('lighthouse-9')
  await confirm(page)
  await expectToast(page, '两次输入的密码不一致')
  // The spaces around the password are dropped: the login below succeeds with 'lighthouse-8'
  // alone.
  await field(page, '再次输入新密码').fill(' lighthouse-8 ')
  await confirm(page)
  await expectToast(page, '密码修改成功')

  await other.getByRole('switch', { name: '系统消息' }).tap()
  await expect(other.getByText('您还没有登录，请先登录')).toBeVisible()
  const login = (password: string) =>
    page.request
      .post('/open/auth/login', { form: { phone: OLD_PHONE, password } })
      .then((reply) => reply.json())
  // These are codes in the JSON reply, not HTTP statuses: 400 refuses the old password, 0 accepts
  // the new one.
  expect((await login('harbour-7')).code).toBe(400)
  expect((await login('lighthouse-8')).code).toBe(0)

  await row(page, '绑定手机 更换').tap()
  await expect(page.getByText('138****0001')).toBeVisible()
  // The prefix and the space must not reach the database, where the last line expects the bare 11
  // digits.
  await field(page, '请输入新手机号').fill(`+86 ${NEW_PHONE}`)
  await row(page, '验证码').tap()
  await expectToast(page, '验证码已发送')
  await field(page, '验证码').fill(server.codes[1])
  await confirm(page)
  await expectToast(page, '手机号更换成功')
  await expect(page.getByText(NEW_PHONE)).toBeVisible()
  expect(server.context.db.all('SELECT phone FROM users')).toEqual([{ phone: NEW_PHONE }])
})

test("a switch moves back if saving fails, and a saved change shows on the user's other phone", async ({
  page,
  server,
}) => {
  const other = await twoPhones(page, server)
  await page.goto('/#/pages/create/list_set_yinsi')
  const reminders = (phone: Page) => phone.getByRole('switch', { name: '开启通知提醒' })
  await expect(reminders(page)).toBeChecked()

  const reconnect = await cutNetwork(page)
  await reminders(page).tap()
  await expect(reminders(page)).toBeChecked()
  await reconnect()
  await reminders(page).tap()
  await expect(reminders(page)).not.toBeChecked()
  await other.goto('/#/pages/create/list_set_yinsi')
  // While the switch is busy, its position may not yet be the saved one, so the test waits before
  // reading it.
  await expect(reminders(other)).toHaveAttribute('aria-busy', 'false')
  await expect(reminders(other)).not.toBeChecked()
})

test('deleting the account logs the phone out, even if the reply is lost', async ({ page, server }) => {
  await twoPhones(page, server)
  // On a slow machine the app may poll the unread count of the deleted account, and would then ask for a login.
  await page.route('**/unread', (route) => route.fulfill({ json: { code: 0, msg: '', data: {} } }))
  const { context } = server
  // The buyer's id must be read before `addUser` adds the seller. Array elements are evaluated in
  // order, and the query has no condition that tells the two users apart.
  const [buyer_id, seller_id] = [context.db.value<number>('SELECT id FROM users')!, addUser(context)]
  const tour = { user_id: seller_id, title: '柏林七日' }
  const content_id = addContent(context, { ...tour, kind: KIND.groupTour })
  context.db.insert('orders', {
    ...{ no: '1', kind: 'product', buyer_id, seller_id, content_id, title: tour.title },
    ...{ qty: 1, unit: 99_000, total: 99_000, status: 'open', people: [], contact: {}, created_at: 0 },
  })
  await page.goto('/#/pages/mine/zhuxiao')
  await row(page, '1个已付款的展团订单 去申请退款').tap()
  await expect(page.getByText('柏林七日')).toBeVisible()
  await page.getByRole('button', { name: '申请退款' }).tap()
  // Cancelling leaves the order open, so the dialog before the deletion still has a reason to warn
  // about refunds.
  await page.getByRole('alertdialog').getByRole('button', { name: '取消', exact: true }).tap()
  await page.goBack()
  // Limited to the page's footer, because the dialog that opens later has a button with the same
  // name.
  const deleteButton = page.getByRole('contentinfo').getByRole('button', { name: '确认注销' })
  await deleteButton.tap()
  await expectToast(page, '请先勾选确认项')
  await page.getByRole('checkbox').tap()
  await page.getByRole('radio', { name: '删除我发布的全部内容' }).tap()

  await loseReply(page, '**/open/auth/deleteAccount')
  // Starts listening before the tap and is awaited only afterwards. Awaiting it here would block
  // the test, as nothing has been sent yet.
  const sent = page.waitForRequest('**/open/auth/deleteAccount')
  await deleteButton.tap()
  await expect(page.getByRole('alertdialog')).toContainText('注销后无法再申请退款')
  await page.getByRole('alertdialog').getByRole('button', { name: '确认注销' }).tap()
  await expectToast(page, '账号已注销')
  expect((await sent).postDataJSON()).toEqual({ keepContent: false })
  await expect(page).toHaveURL(/pages\/index\/index/)
  expect(await page.evaluate(() => localStorage.getItem('app:token'))).toBeNull()
})

/*
 * Checks that what one user leaves on a phone does not reach the next user who logs in there. Both
 * tests add the same two users to the test's own server, log in as the first and fill in a form.
 * Then the session ends, by a logout in another window or by expiry on the server, and the second
 * user logs in on the same storage.
 */
import { expect, type Page } from '@playwright/test'
import { addContent, addUser } from '../server/db/seed/insert'
import { endSessions } from '../server/services/accounts/sessions'
import { KIND } from '../server/services/content/kinds'
import { hashPassword } from '../server/services/secrets'
import { skipOnboarding, logInOnPage } from './support/login'
import { type OwnServer, test } from './support/ownServer'
import { waitForServiceWorker } from './support/platform'
import { choosePhoto } from './support/verification'

const [ANNA, BEN] = ['13800000001', '13800000002']
const PASSWORD = 'harbour-7'
const FORM = '/#/pages/renzheng/geren2'

async function addUsers({ context }: OwnServer): Promise<void> {
  const password = await hashPassword(PASSWORD)
  // The nickname equals the phone number, so a test can recognise the user by the heading of the
  // profile page.
  for (const phone of [ANNA, BEN]) addUser(context, { phone, nickname: phone, password })
}

const expectHome = (page: Page) => expect(page).toHaveURL(/index\/index$/)

const logInAs = (page: Page, phone: string) => logInOnPage(page, phone, PASSWORD)

/** Opens a window without the script of `skipOnboarding`, which would overwrite the app's storage at each load. */
async function openWindow(page: Page): Promise<Page> {
  // The first load puts the onboarding values into the storage that all windows of this context
  // share, so the second window finds them without running the script.
  await skipOnboarding(page)
  await page.goto('/')
  const next = await page.context().newPage()
  await page.close()
  return next
}

/** The user's own photos and texts that are stored on the phone. */
const personalData = (page: Page) =>
  page.evaluate(async () => {
    // `caches.open` creates a missing cache, so a phone without documents gives an empty list
    // instead of an error.
    const documents = await (await caches.open('documents')).keys()
    const paths = documents.map(({ url }) => new URL(url).pathname).filter((path) => path.includes('/tmp/'))
    return [...paths, ...Object.keys(localStorage).filter((key) => key.includes('draft'))]
  })

test.describe('with local files', () => {
  test.use({ serviceWorkers: 'allow' })

  test('a logout deletes photos of identity documents, and leaves private pages in all windows', async ({
    page: blank,
    server,
  }) => {
    await addUsers(server)
    const page = await openWindow(blank)
    await page.goto('/#/pages/login/login')
    await logInAs(page, ANNA)
    await expectHome(page)
    await waitForServiceWorker(page)
    await page.goto(FORM)
    await choosePhoto(page, '正面', '#c33')
    await page.getByRole('textbox', { name: '姓名' }).fill('林小舟')
    // Waits until everything is written; otherwise the empty list after the logout could merely
    // mean that nothing had been stored yet.
    await expect.poll(async () => (await personalData(page)).length).toBeGreaterThan(2) // the photo, its compressed copy and the draft

    const other = await page.context().newPage()
    await other.goto('/#/pages/mine/more')
    await other.getByRole('button', { name: '退出登录' }).tap()
    const dialog = other.getByRole('alertdialog')
    await expect(dialog).toContainText('未提交的内容只保存在本机，退出后将被删除。')
    await dialog.getByRole('button', { name: '退出登录' }).tap()
    // Nothing was tapped in this window: the logout in the other one has to move it off the
    // private form.
    await expectHome(page)
    await expectHome(other)
    await expect.poll(() => personalData(other)).toEqual([])

    await other.goto('/#/pages/mine/mine')
    await other.getByRole('button', { name: '去登录' }).tap()
    await logInAs(other, BEN)
    await expect(other).toHaveURL(/mine\/mine$/)
    await expect(other.getByRole('heading', { name: BEN })).toBeVisible()
  })
})

test('an unfinished order of a user whose session has expired is not shown to the next user', async ({
  page: blank,
  server,
}) => {
  await addUsers(server)
  const user_id = addUser(server.context)
  const id = addContent(server.context, { kind: KIND.groupTour, user_id, title: '柏林照明展' })
  const sku = server.context.db.insert('skus', { content_id: id, price: 19_990, stock: 9, name: '上海' })
  const page = await openWindow(blank)
  await page.goto('/#/pages/login/login')
  await logInAs(page, ANNA)
  await expectHome(page)

  await page.goto(`/#/pages/durad/pro_group_buy?id=${id}&skuId=${sku}`)
  const number = page.getByLabel('证件号码')
  await number.fill('E0001')
  const anna = server.context.db.value('SELECT id FROM users WHERE phone = ?', ANNA)
  // Ends the session on the server while the form is half filled, so the page still holds its
  // token when the order is sent.
  endSessions(server.context, Number(anna))
  await page.getByLabel('中文姓名').fill('林小舟')
  await page.getByLabel('联系电话').fill('13800000001')
  await page.getByLabel('姓名', { exact: true }).fill('林小舟')
  await page.getByLabel('手机').fill('13800000001')
  const order = page.getByRole('button', { name: '提交订单' })
  await order.tap()
  await expect(page.getByRole('button', { name: '去登录' })).toBeVisible()

  await page.reload()
  // Expiry alone must not delete the input: until someone else logs in, the first user can still
  // continue.
  await expect(number).toHaveValue('E0001')
  await order.tap()
  await page.getByRole('button', { name: '去登录' }).tap()
  await logInAs(page, BEN)
  await expect(page).toHaveURL(/pro_group_buy/)
  // The login leads back to the same order form, which is where leftover input would appear.
  await expect(number).toHaveValue('')
})

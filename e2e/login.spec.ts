/*
 * Logs in on a phone with a password or a verification code, and confirms a computer's login by QR
 * code. A login fills the fields, accepts the terms, submits and then passes a slider check; small
 * helpers do one step each, so that a test can leave out, repeat or disturb a step. The tests for
 * existing users call `addAccount` first, while the one for verification codes starts without an
 * account. Expiry is tested by setting the server's clock ahead instead of waiting.
 */
import { expect, type Page } from '@playwright/test'
import { MINUTE_MS } from '#shared/durations'
import { addContent, addUser } from '../server/db/seed/insert'
import { KIND } from '../server/services/content/kinds'
import { hashPassword, sha256 } from '../server/services/secrets'
import { skipOnboarding, logIn, dragSliderCheck } from './support/login'
import { cutNetwork, loseReply } from './support/network'
import { type OwnServer, test } from './support/ownServer'
import { expectToast } from './support/toast'

const PHONE = '13800138000'
const PASSWORD = 'demo-login-1'

/**
 * The database gets the hash, while the tests type the plain `PASSWORD`. Resolves to the user's
 * id, which some tests need as the owner of a post or to compare it with a stored one.
 */
const addAccount = async ({ context }: OwnServer) =>
  addUser(context, { phone: PHONE, password: await hashPassword(PASSWORD) })

/**
 * The filter picks the field on the selected tab if the page also holds a hidden one with the same
 * label.
 */
const field = (page: Page, label: string) => page.getByLabel(label, { exact: true }).filter({ visible: true })

async function fillIn(page: Page, phone: string, password: string): Promise<void> {
  await field(page, '手机号').fill(phone)
  await field(page, '密码').fill(password)
}

/**
 * Waits until the tab is marked as selected, because `field` goes by what is visible at that
 * moment.
 */
async function switchTab(page: Page, name: string): Promise<void> {
  await page.getByRole('tab', { name }).tap()
  await expect(page.getByRole('tab', { name, selected: true })).toBeVisible()
}

/**
 * Taps 4 px from the top left corner of the text, not at its centre, where Playwright taps by
 * default.
 */
const agree = (page: Page) =>
  page
    .getByText('我已阅读并同意')
    .filter({ visible: true })
    .tap({ position: { x: 4, y: 4 } })
const submit = (page: Page) => page.getByRole('button', { name: /^登录/ }).tap()

test('a page that needs a login opens after the login, with the requested address', async ({
  page,
  server,
}) => {
  await addAccount(server)
  await skipOnboarding(page)
  // The name decodes to `A&B 100%`. If the login decoded or encoded the address once too often,
  // the comparison at the end would fail.
  const address = '#/pages/messages/info?name=A%26B%20100%25&id=7'
  await page.goto(`/${address}`)
  await page.getByRole('button', { name: '去登录' }).tap()

  await submit(page)
  await expectToast(page, '请输入手机号')
  // The same number as `PHONE`, with country code and spaces. It passes the check of the phone
  // field, so the next message is about the terms.
  await fillIn(page, '+86 138 0013 8000', 'a guess')
  await submit(page)
  await expectToast(page, '请先同意服务协议和隐私政策')
  await agree(page)

  await submit(page)
  // Stops short of the end: the slider goes back to 0, and the same check can be tried again.
  await dragSliderCheck(page, 0.9)
  await expect(page.getByRole('slider')).toHaveAttribute('aria-valuenow', '0')
  await dragSliderCheck(page)
  await expectToast(page, '手机号或密码错误')

  await fillIn(page, PHONE, PASSWORD)
  await submit(page) // the slider check is valid for the whole visit
  await expectToast(page, '登录成功')
  await expect(page).toHaveURL((url) => url.hash === address)
  await expect(page.getByRole('alertdialog')).toBeHidden()
})

test('after a login from a post the user is back on the post, with the feed below it', async ({
  page,
  server,
}) => {
  const user_id = await addAccount(server)
  const id = addContent(server.context, { kind: KIND.picturePost, user_id, title: '看展笔记' })
  await skipOnboarding(page)
  await page.goto('/')
  const card = page.getByRole('main').getByRole('article')
  await card.getByRole('button').first().tap()
  await page.getByRole('contentinfo').getByRole('button', { name: '点赞' }).tap()
  await page.getByRole('button', { name: '去登录' }).tap()
  // Changing tabs twice must leave no extra step in the history, since a single `goBack()` from
  // the post has to reach the feed after the login.
  await switchTab(page, '验证码登录')
  await switchTab(page, '密码登录')
  await fillIn(page, PHONE, PASSWORD)
  await agree(page)
  await submit(page)
  await dragSliderCheck(page)
  await expect(page).toHaveURL((url) => url.hash === `#/pages/info/info?id=${id}`)
  await page.goBack()
  await expect(card).toBeInViewport()
})

test('a double tap on the login button does not close the slider check', async ({ page }) => {
  await skipOnboarding(page)
  await page.goto('/#/pages/login/login')
  await fillIn(page, PHONE, PASSWORD)
  await agree(page)

  // The second tap comes with the first frame of the slider check, even on a slow machine.
  const { x, y, height } = (await page.getByRole('button', { name: '登录', exact: true }).boundingBox())!
  await page.evaluate(
    ([x, y]) => {
      // Set up before the first tap, so that it sees the slider being added to the page.
      // Disconnecting at once limits it to a single click.
      new MutationObserver((_, observer) => {
        if (!document.querySelector('[role=slider]')) return
        observer.disconnect()
        // `elementFromPoint` returns whatever is on top at the button's place by then. If the
        // slider check already covers the button, the click lands on the check, as a quick second
        // tap would.
        requestAnimationFrame(() => (document.elementFromPoint(x, y) as HTMLElement).click())
      }).observe(document.body, { childList: true, subtree: true })
    },
    [x + 20, y + height - 4] as const,
  )
  await submit(page)
  // An element that is still on its way in or out does not match, so a closing check can't pass
  // for an open one.
  await page.locator('.slider-captcha:not(.backdrop-enter-active, .backdrop-leave-active)').waitFor() // fully open
})

test('an offline login shows an error, and works when the network is back', async ({ page, server }) => {
  await addAccount(server)
  await skipOnboarding(page)
  await page.goto('/#/pages/login/login?redirect=https%3A%2F%2Fexample.com%2F')
  await fillIn(page, PHONE, PASSWORD)
  await agree(page)
  // Cut only after the page has loaded and the form is filled, so after reconnecting another tap
  // on the button is enough.
  const reconnect = await cutNetwork(page)

  await page.keyboard.press('Enter')
  await page.keyboard.press('End') // completes the slider check, which has the focus
  await expectToast(page, '网络不太顺畅，请检查网络设置')
  await reconnect()
  await submit(page)
  await expectToast(page, '登录成功')
  await expect(page).toHaveURL(`${server.url}/#/pages/index/index`) // the foreign `redirect` is ignored
})

test('a verification code creates an account for a new phone number, unless the code has expired', async ({
  page,
  server,
}) => {
  await skipOnboarding(page)
  await page.goto('/#/pages/login/login')
  await switchTab(page, '验证码登录')
  await field(page, '手机号').fill(PHONE)
  await agree(page)

  const codeButton = page.getByRole('button', { name: '获取验证码' })
  await codeButton.tap()
  await dragSliderCheck(page)
  await expectToast(page, '验证码已发送')
  await expect(field(page, '验证码')).toBeFocused()
  await expect(codeButton).toBeHidden()

  const logInBy = async (code: string) => {
    await field(page, '验证码').fill(code)
    await submit(page)
  }
  // The wrong code must differ from the one sent: should that happen to be 000000, 111111 is used.
  await logInBy(server.codes[0] === '000000' ? '111111' : '000000')
  await expectToast(page, '验证码错误')
  // The right code is now too old and must be refused as expired, with another message than a
  // wrong one.
  server.clock.aheadMs = 5 * MINUTE_MS
  await logInBy(server.codes[0])
  await expectToast(page, '验证码已失效，请重新获取')

  // The button for a code is hidden once a code has been sent. Leaving the tab and coming back
  // makes it available again, but the phone number and the consent have to be entered anew.
  await switchTab(page, '密码登录')
  await switchTab(page, '验证码登录')
  await field(page, '手机号').fill(PHONE)
  await agree(page)
  await codeButton.tap()
  await dragSliderCheck(page)
  await expectToast(page, '验证码已发送')
  // Losing the reply leaves the app unsure whether the login went through. It must still succeed,
  // and the table must end up with one account, not two.
  await loseReply(page, '**/loginByCode')
  await logInBy(server.codes[1])
  await expectToast(page, '登录成功')
  expect(server.context.db.all('SELECT phone FROM users')).toEqual([{ phone: PHONE }])
})

test('scanning a QR code logs in a computer, unless the code has expired', async ({ page, server }) => {
  const me = await addAccount(server)
  const { context } = server
  const times = { created_at: context.now(), expires_at: context.now() + 5 * MINUTE_MS }
  // The table holds the hash of the token `a+b`. The address below writes it as `a%2Bb`, because a
  // bare plus sign in a query is commonly read as a space.
  context.db.insert('codes', { purpose: 'qr', target: sha256('a+b'), ...times })
  await logIn(page, PHONE)
  await page.goto('/')
  await expect(page.getByRole('button', { name: '消息' })).toBeVisible()

  // `openPage` is declared further down as a constant, which works because the test runs after the
  // whole module has been loaded.
  const confirm = async () => {
    await openPage(page, '/pages/login/qrconfirm?token=a%2Bb')
    await page.getByRole('button', { name: '确认登录' }).tap()
  }
  await confirm()
  await expectToast(page, '登录成功')
  // The row was inserted without a user; confirming the login is what ties it to one.
  expect(context.db.value("SELECT user_id FROM codes WHERE purpose = 'qr'")).toBe(me)

  await expect(page.getByRole('button', { name: '确认登录' })).toBeHidden()
  // Reaches the row's `expires_at`, which was set five minutes after its creation.
  server.clock.aheadMs = 5 * MINUTE_MS
  await confirm()
  await expectToast(page, '二维码已过期，请在电脑上刷新后重试')
  await page.getByRole('button', { name: '取消' }).tap()
  await expect(page.getByRole('button', { name: '消息' })).toBeVisible()
})

/** Opens a page that browser addresses can't open, as the scanner does. */
const openPage = (page: Page, url: string) =>
  page.evaluate((url) => (document.getElementById('app') as any)._vnode.component.proxy.openLink(url), url)

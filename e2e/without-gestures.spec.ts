/*
 * Uses the app without touches or swipes, through bare click events and keys, and checks where the
 * focus goes when a dialog, panel or button disappears. Tests put their data straight into the
 * server's database, open the page by its address and then act on visible controls by name. Where
 * the focus matters, controls get a real key press, because a dispatched click leaves the focus
 * where it was.
 */
import { expect, type Locator, type Page } from '@playwright/test'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { addComment, addContent, addMark, addUser } from '../server/db/seed/insert'
import { hashPassword } from '../server/services/secrets'
import { KIND } from '../server/services/content/kinds'
import { skipOnboarding } from './support/login'
import { logInAsNewUser, test } from './support/ownServer'
import { openChat, phoneOf, typeAndSend } from './support/phones'
import { expectToast } from './support/toast'
import { addVideos, openVideo, title } from './support/videos'

const PHONE = '13800138000'
const PASSWORD = 'correct horse'

/** A click as screen readers and switches send it: without a touch, and without a position. */
const press = (control: Locator) => control.dispatchEvent('click')

/**
 * Without `exact`, "登录" would also match "去登录". Hidden buttons of the same name are left out,
 * since Playwright refuses to act on a locator with several matches.
 */
const button = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true })

test('clicks alone are enough to log in, sign up for an activity and return the ticket', async ({
  page,
  server: { context },
}) => {
  addUser(context, { phone: PHONE, password: await hashPassword(PASSWORD), nickname: '林小舟' })
  // Taken from the server's clock, so for the server the activity starts in three days and ends an
  // hour later.
  const start_at = context.now() + 3 * DAY_MS
  const times = { start_at, end_at: start_at + HOUR_MS }
  const host = addUser(context)
  const id = addContent(context, { kind: KIND.activity, user_id: host, title: '手冲茶会', ...times })

  await skipOnboarding(page)
  await page.goto('/#/pages/mine/piaojia')
  await press(button(page, '去登录'))
  await expect(page.getByRole('group', { name: '登录' })).toBeFocused()
  await page.getByLabel('手机号', { exact: true }).fill(PHONE)
  await page.getByLabel('密码', { exact: true }).fill(PASSWORD)
  await press(page.getByText('我已阅读并同意').filter({ visible: true }))
  await press(button(page, '登录'))
  // One click has to be enough for the slider: the login only succeeds after it, and no drag
  // follows.
  await press(page.getByRole('slider'))
  await expectToast(page, '登录成功')
  // The login started from the ticket page, and has to lead back there.
  await expect(page).toHaveURL(/piaojia/)

  await page.goto(`/#/pages/durad/active_buy?id=${id}`)
  await page.getByPlaceholder('证件号码').fill('E12345678')
  await page.getByPlaceholder('联系电话').fill(PHONE)
  await press(button(page, '确认报名'))
  await expect(page.getByRole('dialog', { name: '报名成功' })).toBeFocused()

  await page.goto('/#/pages/mine/piaojia')
  await press(button(page, '手冲茶会：操作'))
  await press(page.getByRole('group', { name: '手冲茶会' }).getByRole('button', { name: '退票' }))
  const question = page.getByRole('alertdialog', { name: '申请退票：手冲茶会' })
  await press(question.getByRole('button', { name: '申请退票' }))
  await expectToast(page, '退票成功')
  // The whole column is compared, so this also shows that the clicks made exactly one order.
  expect(context.db.column('SELECT status FROM orders')).toEqual(['refunded'])
})

test('clicks alone lead to the next video and back, and closed panels return the focus', async ({
  page,
  server,
}) => {
  addVideos(server, 2)
  await skipOnboarding(page)
  await openVideo(page, 1)
  await press(button(page, '下一个视频'))
  await expect(title(page, 2)).toBeVisible()
  await press(button(page, '上一个视频'))
  await expect(title(page, 1)).toBeVisible()

  const share = page.getByRole('button', { name: /分享/ }).filter({ visible: true })
  // `press` of a locator focuses it before sending the key. That gives the app an element to
  // return the focus to, which the dispatched clicks above would not.
  await share.press('Enter')
  await button(page, '倍数').press('Enter')
  await expect(page.getByRole('dialog', { name: '倍数设置' })).toBeFocused()
  await page.keyboard.press('Escape')
  // The focus returns to the button that began the chain, not to "倍数", which was pressed in
  // between.
  await expect(share).toBeFocused()
})

test('a picture has a name and the focus while it is enlarged, covers the page, and closes by a click', async ({
  page,
  server: { context },
}) => {
  const user_id = addUser(context)
  const imgs = '/static/img/bg01.png'
  const id = addContent(context, { kind: KIND.picturePost, user_id, title: '一面墙', imgs })
  await skipOnboarding(page)
  await page.goto(`/#/pages/info/info?id=${id}`)
  const picture = button(page, '图片 1')
  await picture.press('Enter')
  const viewer = page.getByRole('dialog', { name: '查看图片' })
  await expect(viewer).toBeFocused()
  await picture.focus() // without effect
  await expect(viewer).toBeFocused()
  // This click doesn't move the focus itself, so finding it on the picture afterwards is the work
  // of the app.
  await press(viewer.getByRole('button', { name: '关闭' }))
  await expect(viewer).toBeHidden()
  await expect(picture).toBeFocused()
})

test('in a chat, the focus stays beside controls that disappear, and an answer is announced', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  await openChat(anna, ben)
  await button(anna.page, '更多功能').press('Enter')
  await button(anna.page, '名片').press('Enter') // in the panel, which closes
  await expect(anna.page.getByRole('dialog', { name: '分享名片' })).toBeFocused()
  await anna.page.keyboard.press('Escape')
  // "名片" went away with its panel, so the focus can't return to the button that opened the dialog.
  await expect(button(anna.page, '键盘')).toBeFocused()

  // Goes to whatever has the focus, so it relies on "键盘" having been focused just before.
  await anna.page.keyboard.press('Enter')
  await anna.page.getByPlaceholder('发送消息').fill('在吗？')
  await button(anna.page, '发送').press('Enter')
  await expect(button(anna.page, '更多功能')).toBeFocused()

  await button(anna.page, '表情').press('Enter')
  await anna.page.locator('.emoji').first().press('Enter')
  await button(anna.page, '发送').last().press('Enter') // in the panel, which closes
  await expect(button(anna.page, '更多功能')).toBeFocused()

  // Matches only direct children of a live region, not the same message in the chat itself.
  const announced = anna.page.locator('[aria-live] > p', { hasText: '本：在三号馆' })
  await openChat(ben, anna)
  // The same text is sent twice, as a repeated message must be announced again. Waiting for the
  // first announcement to go keeps it from being counted as the second.
  for (let times = 0; times < 2; times++) {
    await typeAndSend(ben, '在三号馆')
    await expect(announced).toHaveCount(1)
    await expect(announced).toHaveCount(0)
  }
})

test('comments can be read behind the field for a new one, which closes by a click', async ({
  page,
  server,
}) => {
  const user_id = await logInAsNewUser(page, server, '林小舟')
  const post = addContent(server.context, { kind: KIND.picturePost, user_id, title: '布展经验' })
  addComment(server.context, { content_id: post, user_id, body: '我先来' })
  await page.goto(`/#/pages/info/info?id=${post}`)
  await press(button(page, '说点什么吧!').first())
  const field = page.getByRole('dialog', { name: '说点什么吧!' })
  await expect(field).toBeVisible()
  const list = page.getByRole('dialog', { name: '评论' })
  // While the field is open, the list must not claim to be the only usable part, or screen readers
  // could skip the comments. It becomes modal again once the field has closed.
  await expect(list).toHaveAttribute('aria-modal', 'false')
  await expect(page.locator('[inert] :text("我先来"):visible')).toHaveCount(1) // in the page below the list
  await expect(list.getByText('我先来')).toBeVisible()
  await press(field.getByRole('button', { name: '关闭' }))
  await expect(field).toBeHidden()
  await expect(list).toHaveAttribute('aria-modal', 'true')
})

test('after the last control of a page has gone, the focus goes to the one before, except with a mouse', async ({
  page,
  server,
}) => {
  const me = await logInAsNewUser(page, server, '林小舟')
  // Two entries, so that one can be removed by mouse and the last one by keyboard.
  for (const nickname of ['本', '卡拉'])
    addMark(server.context, me, 'block', addUser(server.context, { nickname }))
  await page.goto('/#/pages/create/list_set_yinsi_hei')
  const remove = button(page, '移出黑名单')
  await remove.first().click()
  // Waits for the first entry to go, since `remove` can only be pressed below when it matches a
  // single button.
  await expect(remove).toHaveCount(1)
  // With nothing focused, `:focus` matches no element, not even the body.
  await expect(page.locator(':focus')).toHaveCount(0)
  await remove.press('Enter')
  await expect(button(page, '返回')).toBeFocused()
})

test('the focus stays in the list while its button waits for a reply', async ({ page, server }) => {
  const { context } = server
  const to_id = await logInAsNewUser(page, server, '林小舟')
  const from_id = addUser(context, { nickname: '本' })
  context.db.insert('cards', { from_id, to_id, created_at: context.now() })
  // Set before the button is pressed, so that the request is caught and the waiting state lasts
  // for the rest of the test.
  await page.route('**/card/handle', () => {}) // never answers
  await page.goto('/#/pages/messages/tongxunlv_dai')
  await button(page, '拒绝').press('Enter')
  await page.getByRole('alertdialog').getByRole('button', { name: '拒绝' }).press('Enter')
  // The focus is expected on the entry itself, a button whose name begins with the nickname of the
  // sender.
  await expect(page.getByRole('main').getByRole('button', { name: /^本/ })).toBeFocused()
})

test('by keyboard, a post is deleted after a question about it, and the focus goes to the next one', async ({
  page,
  server,
}) => {
  const user_id = await logInAsNewUser(page, server, '林小舟')
  for (const name of ['第一篇', '第二篇'])
    addContent(server.context, { kind: KIND.picturePost, user_id, title: name })
  await page.goto('/#/pages/create/data_zuopin')
  const actions = button(page, '第二篇：操作')
  await actions.press('Enter')
  // Checks the order of the Tab key too. The loop ends on "删除", which the next Enter then presses.
  for (const name of ['置顶', '编辑', '删除']) {
    await page.keyboard.press('Tab')
    await expect(button(page, name)).toBeFocused()
  }
  const question = page.getByRole('alertdialog', { name: '提示：第二篇' })
  await page.keyboard.press('Enter')
  await question.getByRole('button', { name: '取消' }).press('Enter')
  await expect(question).toBeHidden()
  await expect(actions).toBeFocused()

  // Cancelling has returned the focus to the actions button, so Enter opens the same actions
  // again.
  await page.keyboard.press('Enter')
  await button(page, '删除').press('Enter')
  // Searched within the question, because the button that opened it has the same name.
  await question.getByRole('button', { name: '删除' }).press('Enter')
  await expect(actions).toHaveCount(0)
  // The pattern also fits "第一篇：操作", the name of that post's actions button, hence `first`.
  await expect(page.getByRole('button', { name: /^第一篇/ }).first()).toBeFocused()
})

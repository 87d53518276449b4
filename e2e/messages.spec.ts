/*
 * Drives the message pages on real phones' pages against a server that belongs to the test, and
 * compares list rows, order and the badge count after each step. Events come either from a second
 * phone's page or straight from the server's services, which lets a test place them at an exact
 * moment. Most checks on a row match the end of its text, where the unread number follows the
 * preview, so one pattern covers both. Badge counts are polled, because they are read once per
 * call and may lag behind the page.
 */
import { expect, type Locator, type Page } from '@playwright/test'
import { addContent, addMark, addUser } from '../server/db/seed/insert'
import { openPrivateChat } from '../server/services/chats/chats'
import { sendMessage } from '../server/services/chats/messages'
import { KIND } from '../server/services/content/kinds'
import { follow, setLikeOrFavourite } from '../server/services/content/marks'
import { notifyReviewed } from '../server/services/notices'
import { type OwnServer, test } from './support/ownServer'
import { openChat, type Phone, phoneOf, typeAndSend } from './support/phones'
import { expectToast } from './support/toast'
import { centreOf, drag, hold } from './support/touch'
import { badgeCount } from './support/unread'

/**
 * Sends a text as `from` through the server's services, without using that user's page. The chat
 * is opened first, because its result is what `sendMessage` needs as the target.
 */
const say = ({ context }: OwnServer, from: Phone, to: Phone, content: string) =>
  sendMessage(context, from.userId, openPrivateChat(context, from.userId, to.userId), { type: 0, content })

const openTab = ({ page }: Phone) => page.goto('/#/pages/messages/messages')

/**
 * A string name matches any button whose name contains it, so a short one such as '本' can match
 * several; the first in the main area is taken.
 */
const row = ({ page }: Phone, name: string) => page.getByRole('main').getByRole('button', { name }).first()

/**
 * Drags 280 px to the left through the middle of the target, from 150 px right of its centre to
 * 130 px left of it. The target must therefore be wide enough for both points to lie on it.
 */
async function swipeOpen(page: Page, target: Locator): Promise<void> {
  const { x, y } = await centreOf(target)
  await drag(page, { x: x + 150, y }, { x: x - 130, y })
}

test('a new message shows in the list with an unread badge, and reading it clears all badges', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  await openTab(anna)
  await expect(anna.page.getByText('暂无会话')).toBeVisible()

  await openChat(ben, anna)
  for (const text of ['你好', '展位还有吗？']) await typeAndSend(ben, text)
  // The row has to end with the second message and then the number 2, so both the preview and the
  // unread count are checked.
  await expect(row(anna, '本')).toContainText(/展位还有吗？\s*2$/)
  await expect.poll(() => badgeCount(anna.page)).toBe(2)

  await row(anna, '本').tap()
  await expect(anna.page.locator('.message-bubble')).toHaveCount(2)
  // A gate for the send request: the promise hands its resolver to `release` at once, and the
  // route handler lets the request go on only after `release()` is called. Without it the reply
  // could reach the server before the list is checked.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await anna.page.route('**/open/chat/send', (route) => released.then(() => route.continue()))
  await typeAndSend(anna, '还有两个')
  await anna.page.getByRole('button', { name: '返回' }).tap()
  // While the request is held, the preview is still Ben's last message. The `$` directly after it
  // also proves that the number 2 is gone from the row.
  await expect(row(anna, '本')).toContainText(/展位还有吗？$/)
  await expect.poll(() => badgeCount(anna.page)).toBe(0)
  release()
  await expect(row(anna, '本')).toContainText(/还有两个$/)
})

test('messages stay unread if the user leaves the chat before they have loaded', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  say(server, ben, anna, '你好')
  const { page } = anna
  await openTab(anna)
  // The same kind of gate, this time around the request that loads the messages, so the chat can
  // be left while its content is still on the way.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route('**/open/chat/messages*', (route) => released.then(() => route.continue()))
  // The wait starts before the tap, since a request sent in between would otherwise be missed.
  // Going back only after it has been seen ensures that loading had really begun.
  const requested = page.waitForRequest('**/open/chat/messages*')
  await row(anna, '本').tap()
  await requested
  await page.getByRole('button', { name: '返回' }).tap()
  // Also set up before `release()`, so that the response cannot slip by. Once it has arrived, the
  // checks below show that a late reply does not clear the unread count of 1.
  const replied = page.waitForResponse('**/open/chat/messages*')
  release()
  await replied
  await expect(row(anna, '本')).toContainText(/你好\s*1$/)
  await expect.poll(() => badgeCount(page)).toBe(1)
})

test('chats are pinned, muted and deleted by a swipe or a long press', async ({ browser, server }) => {
  const [anna, ben, cara] = [
    await phoneOf(browser, server, '安娜'),
    await phoneOf(browser, server, '本'),
    await phoneOf(browser, server, '卡拉'),
  ]
  say(server, ben, anna, '早')
  say(server, cara, anna, '午安')
  const { page } = anna
  await openTab(anna)
  const order = page.locator('.swipe-cell .name')
  // Cara wrote last, so her chat is on top until Ben's is pinned.
  await expect(order).toHaveText(['卡拉', '本'])

  await swipeOpen(page, row(anna, '本'))
  await page.getByRole('button', { name: '置顶', exact: true }).tap()
  await expect(order).toHaveText(['本', '卡拉'])

  const mute = page.getByRole('button', { name: '免打扰', exact: true })
  await hold(page, row(anna, '本'), mute)
  await mute.tap()
  // The row now ends with the preview, without a number. The badge drops from 2 to 1, because a
  // muted chat's message no longer counts and only Cara's is left.
  await expect(row(anna, '本')).toContainText(/早$/)
  await expect.poll(() => badgeCount(page)).toBe(1)

  await swipeOpen(page, row(anna, '卡拉'))
  await row(anna, '本').tap() // only closes the open row
  // Had the tap opened Ben's chat, the list and its swipe buttons would be out of reach for the
  // next swipe, so this confirms that the row is merely closed.
  await expect(page.getByRole('button', { name: '删除', exact: true })).toHaveCount(0)
  await swipeOpen(page, row(anna, '卡拉'))
  await page.getByRole('button', { name: '删除', exact: true }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).tap()
  await expect(order).toHaveText(['本'])
  // Deleting Cara's chat takes its unread message out of the badge as well.
  await expect.poll(() => badgeCount(page)).toBe(0)

  // A new message brings the deleted chat back. It appears below Ben's although it is newer, since
  // his is still pinned.
  say(server, cara, anna, '还在吗')
  await expect(order).toHaveText(['本', '卡拉'])
})

test('opening notices marks them as read, a swipe deletes one, and a tap leads to its page', async ({
  browser,
  server,
}) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const question = addContent(context, { kind: KIND.question, user_id: anna.userId, title: '哪里有梯子？' })
  // Following through the service creates the notice that the badge count of 1 below depends on.
  follow(context, ben.userId, anna.userId)

  const { page } = anna
  await openTab(anna)
  await expect.poll(() => badgeCount(page)).toBe(1)
  await row(anna, '互动消息').tap()
  await expect(page.getByText('关注了你', { exact: true })).toBeVisible()
  await page.getByRole('banner').getByRole('button', { name: '更多' }).tap()
  await page.getByRole('button', { name: '清空消息' }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '清空' }).tap()
  await expect(page.getByText('暂无新增关注')).toBeVisible()
  // The like is given while the notices are open, so its arrival on the tab button, with the count
  // 1, needs no reload.
  setLikeOrFavourite(context, ben.userId, 'like', question, true)
  await page.getByRole('button', { name: '赞和收藏 1' }).tap()
  const like = page.getByRole('main').getByRole('button', { name: '赞了你的作品' }).first()
  await expect(like).toBeVisible()
  // A second notice about the same question. Only this one is swiped away, so the like that
  // remains shows that one notice is deleted and not all those of the question.
  setLikeOrFavourite(context, ben.userId, 'collect', question, true)

  await swipeOpen(page, page.getByRole('main').getByRole('button', { name: '收藏了你的作品' }).first())
  await page.getByRole('button', { name: '删除', exact: true }).tap()
  await expect(page.getByText('收藏了你的作品', { exact: true })).toHaveCount(0)
  await like.tap()
  await expect(page).toHaveURL(new RegExp(`pages/info/wenda\\?id=${question}`))
  await page.goBack()
  await expect(like).toBeVisible()
  await page.getByRole('button', { name: '返回' }).tap()
  await expect.poll(() => badgeCount(page)).toBe(0)
  // The preview names the like, as the later notice was deleted.
  await expect(row(anna, '互动消息')).toContainText('本赞了你的作品')

  await row(anna, '系统消息').tap()
  await expect(page.getByText('暂无系统消息')).toBeVisible()
  // Both notices arrive while their page is open, and each must be visible before the next is
  // sent. Hence the last one is the preview in the list, and the badge stays at 0.
  for (const content of ['商品审核未通过', '商品已上架']) {
    notifyReviewed(context, { user_id: anna.userId, content })
    await expect(page.getByText(content)).toBeVisible()
  }
  await page.getByRole('button', { name: '返回' }).tap()
  await expect(row(anna, '系统消息')).toContainText(/商品已上架$/)
  await expect.poll(() => badgeCount(page)).toBe(0)
})

test('users follow back, unfollow and decline card requests in their contacts', async ({
  browser,
  server,
}) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  addMark(context, ben.userId, 'follow', anna.userId)
  context.db.insert('cards', { from_id: ben.userId, to_id: anna.userId, created_at: context.now() })
  const { page } = anna
  await openTab(anna)
  await expect(page.getByRole('button', { name: '本的名片请求' })).toBeVisible()
  await page.getByRole('button', { name: '通讯录' }).tap()
  await expect(page.getByText('暂无好友')).toBeVisible()

  const tab = (name: string) => page.getByRole('navigation').getByRole('button', { name, exact: true })
  const main = page.getByRole('main')
  await tab('粉丝').tap()
  await main.getByRole('button', { name: '回关' }).tap()
  await expect(main.getByRole('button', { name: '私信' })).toBeVisible()

  await tab('待成为好友').tap()
  await main.getByRole('button', { name: '拒绝' }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '拒绝' }).tap()
  await expect(main.getByText('已拒绝')).toBeVisible()

  // With Ben's follow removed, only Anna's is left and the two no longer follow each other. Her
  // tab then offers the button for a one-sided follow.
  context.db.run("DELETE FROM marks WHERE kind = 'follow' AND user_id = ?", ben.userId)
  await tab('关注').tap()
  await main.getByRole('button', { name: '已关注' }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '取消关注' }).tap()
  await expect(page.getByText('暂无关注')).toBeVisible()

  await page.getByRole('button', { name: '返回' }).tap()
  await expect(row(anna, '互动消息')).toBeVisible()
  // The declined request must also be gone from the message list, not only be marked in the
  // contacts.
  await expect(page.getByText('新收到的名片')).toHaveCount(0)
})

test('a new group with selected friends opens at once', async ({ browser, server }) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  follow(context, ben.userId, anna.userId)
  follow(context, anna.userId, ben.userId)
  // Each friend is added one second later than the one before, up to 25 seconds ahead, so their
  // follows have distinct times after Ben's. This puts Ben at the far end of a list too long to
  // show at once.
  for (let i = 0; i < 25; i++) {
    server.clock.aheadMs += 1000
    const friend = addUser(context, { nickname: `好友${i}` })
    follow(context, friend, anna.userId)
    follow(context, anna.userId, friend)
  }
  const { page } = anna
  await openTab(anna)
  await page.getByRole('button', { name: '更多' }).tap()
  await page.getByRole('menuitem', { name: '发起群聊' }).tap()
  const popup = page.getByRole('dialog', { name: '发起群聊' })
  const create = popup.getByRole('button', { name: '发起群聊' })
  // Nobody is selected yet, so this only brings up the toast; the popup has to stay open for the
  // steps after it.
  await create.tap()
  await expectToast(page, '请选择好友')
  const last = popup.getByRole('button', { name: '本', exact: true })
  // Each round scrolls to the last friend rendered so far, which can bring in further rows, and
  // then looks for Ben. The short timeout of 200 ms lets a failed round give way quickly to the
  // next scroll.
  await expect(async () => {
    await popup.getByRole('button', { name: /^好友/ }).last().scrollIntoViewIfNeeded()
    await expect(last).toBeVisible({ timeout: 200 })
  }).toPass()
  await last.tap()
  await create.tap()
  // The two members are Anna, who creates the group, and Ben.
  await expect(page.locator('hgroup')).toHaveText('群聊2人')
  await openTab(ben)
  await expect(row(ben, '群聊')).toContainText('安娜创建了群聊')
})

/*
 * Covers the settings of group and private chats, the search inside a chat and across contacts,
 * and the answer to a card request. The tests build users, chats and messages by calling the
 * server's own services with server.context, then use the pages as one of the users. Results are
 * checked on the page, on the other user's phone or directly in the database. Database reads are
 * wrapped in functions, so that each call sees the current row.
 */
import { expect } from '@playwright/test'
import { addMark } from '../server/db/seed/insert'
import { openPrivateChat } from '../server/services/chats/chats'
import { createGroup, joinGroup } from '../server/services/chats/groups'
import { saveAnnouncement } from '../server/services/chats/groupSettings'
import { sendMessage } from '../server/services/chats/messages'
import { routeNext } from './support/network'
import { test } from './support/ownServer'
import { openChat, phoneOf } from './support/phones'
import { expectToast } from './support/toast'

test('a group owner renames the group, invites a user, and removes them after they have joined', async ({
  browser,
  server,
}) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  addMark(context, ben.userId, 'follow', anna.userId)
  const form = { name: '早餐会', intro: '', memberIds: [], isPublic: false, needFollow: false }
  // memberIds is empty, yet the chat page must show 1人, because the owner counts as a member.
  const group = createGroup(context, anna.userId, form)
  const { page } = anna
  await page.goto(`/#/pages/messages/group_chat?sessionId=${group}`)
  await expect(page.getByText('1人')).toBeVisible()
  const refusal = { json: { code: 500, msg: '稍后再试' } } // the settings page finds the owner among the members
  // Installed only after the chat page has shown its member count, so that the refusal is left for
  // the request of the settings page.
  await routeNext(page, '**/open/chat/group/members*', (route) => route.fulfill(refusal))
  await page.getByRole('button', { name: '聊天设置' }).tap()
  await expect(page.getByRole('button', { name: /重试/ })).toBeVisible()

  // The retry button is left alone: the owner must be able to reach the group management even
  // though loading the members has just failed.
  await page.getByRole('button', { name: '群管理' }).tap()
  await page.getByPlaceholder('请输入群名称').fill('晚餐会')
  await page.getByRole('button', { name: '保存所有修改' }).tap()
  await expect(page.getByRole('heading', { name: '晚餐会(1人)' })).toBeVisible()

  await page.getByRole('button', { name: '添加' }).tap()
  // A string name matches any part of a button's name by default, so exact keeps the single
  // character 本 from matching longer names.
  await page.getByRole('button', { name: '本', exact: true }).tap()
  await page.getByRole('button', { name: '发送邀请' }).tap()
  await expectToast(page, '入群邀请已发送')
  await openChat(ben, anna)
  // The invitation arrives in the private chat between the two and already carries the new group
  // name. Tapping it makes Ben the second member.
  await ben.page.getByText('晚餐会').tap()
  await expect(ben.page.getByText('2人')).toBeVisible()

  await page.getByRole('button', { name: '返回' }).tap()
  await expect(page.getByRole('heading', { name: '晚餐会' })).toBeVisible()
  // The settings were last open before Ben joined, so they are left and opened again before he is
  // picked for removal.
  await page.getByRole('button', { name: '聊天设置' }).tap()
  await page.getByRole('button', { name: '移除' }).tap()
  // The search is limited to the dialog because the settings page can show members as buttons with
  // the same name, and Playwright refuses to tap when a locator matches two elements.
  await page.getByRole('dialog').getByRole('button', { name: '本', exact: true }).tap()
  await page.getByRole('button', { name: '移除成员' }).tap()
  // 移除 is also part of 移除成员, so the confirmation is looked up inside the alertdialog.
  await page.getByRole('alertdialog').getByRole('button', { name: '移除' }).tap()
  await expect(page.getByRole('heading', { name: '晚餐会(1人)' })).toBeVisible()
  await ben.page.reload()
  await expect(ben.page.getByText('你已被移出群聊').first()).toBeVisible()

  await page.getByRole('button', { name: '退出群聊' }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '退出' }).tap()
  await expect(page).toHaveURL(/index\/index$/) // leaving the group also closes its chat
})

test('an announcement that is opened while its group is loading gets its text and can be edited', async ({
  browser,
  server,
}) => {
  const { context } = server
  const anna = await phoneOf(browser, server, '安娜')
  const form = { name: '早餐会', intro: '', memberIds: [], isPublic: false, needFollow: false }
  const group = createGroup(context, anna.userId, form)
  const savedText = () => context.db.value<string>('SELECT notice FROM chats WHERE id = ?', group)
  // Saved before the page opens, so the field has a text to receive once the held requests are let
  // through.
  saveAnnouncement(context, anna.userId, group, '周五八点')

  const { page } = anna
  let release = () => {}
  // The promise callback runs at once, so release already holds the real resolve function when it
  // is called below. Requests made after that pass without delay, since the promise stays
  // resolved.
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route('**/open/chat/group/m*', (route) => released.then(() => route.continue()))
  await page.goto(`/#/pages/messages/group_set?sessionId=${group}`)
  // Tapped while the group requests are still held. If the dialog copied the text only when it
  // opened, the field would stay empty after the release.
  await page.getByRole('button', { name: '群公告' }).tap()
  release()
  const field = page.getByRole('textbox', { name: '群公告' })
  await expect(field).toHaveValue('周五八点')
  await field.fill('周五九点')
  await page.getByRole('button', { name: '保存' }).tap()
  await expectToast(page, '公告已更新')
  // This reads the database once without retrying, so it has to come after the toast that reports
  // the save.
  expect(savedText()).toBe('周五九点')
})

test('an ordinary group member can read the announcement, but not change the group', async ({
  browser,
  server,
}) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const form = { name: '早餐会', intro: '', memberIds: [], isPublic: true, needFollow: false }
  const group = createGroup(context, anna.userId, form)
  joinGroup(context, ben.userId, group)

  const { page } = ben
  await page.goto(`/#/pages/messages/group_set?sessionId=${group}`)
  // Waits for the member list first: toBeHidden also passes on a page that has not loaded yet, so
  // the next check would prove nothing without this.
  await expect(page.getByRole('button', { name: '安娜' })).toBeVisible()
  await expect(page.getByRole('button', { name: '移除' })).toBeHidden()
  // The add button is there for ordinary members too; the refusal comes only when it is tapped.
  await page.getByRole('button', { name: '添加' }).tap()
  await expectToast(page, '只有群主/管理员可以添加成员')
  await page.getByRole('button', { name: '群公告' }).tap()
  await expect(page.getByRole('dialog').getByText('暂无公告')).toBeVisible()
  await expect(page.getByRole('button', { name: '保存' })).toBeHidden()
})

test('quickly tapped chat settings are all saved, and clearing the history empties the chat for one user only', async ({
  browser,
  server,
}) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const chat = openPrivateChat(context, anna.userId, ben.userId)
  sendMessage(context, ben.userId, chat, { type: 0, content: '你好' })
  const { page } = anna
  await openChat(anna, ben)
  await expect(page.getByText('你好')).toBeVisible()
  await page.getByRole('button', { name: '聊天设置' }).tap()
  await expect(page.getByText('去主页')).toBeVisible()

  // The second switch is tapped without waiting for the first to be saved. If a save sent old
  // values for the other setting, one of the two would be lost.
  for (const name of ['消息免打扰', '置顶聊天']) await page.getByRole('switch', { name }).tap()
  const saved = () =>
    context.db.get(
      'SELECT mute, top_at > 0 AS top, block FROM members WHERE chat_id = ? AND user_id = ?',
      chat,
      anna.userId,
    )
  // Polls because nothing on the page is awaited after the taps. Comparing the whole row also
  // shows that block was left alone, and top_at > 0 makes the check independent of the stored
  // number.
  await expect.poll(saved).toEqual({ mute: 1, top: 1, block: 0 })

  await page.getByRole('button', { name: '清空聊天记录' }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '清空' }).tap()
  await expectToast(page, '已清空')
  await page.getByRole('button', { name: '返回' }).tap()
  await expect(page.getByText('暂无消息，开始聊天吧~')).toBeVisible()
  // Ben opens the chat only after Anna has cleared it, so his copy of the message cannot be left
  // over from an earlier view.
  await openChat(ben, anna)
  await expect(ben.page.getByText('你好')).toBeVisible()
})

test('searching a chat finds an old message and opens the chat at it', async ({ browser, server }) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const chat = openPrivateChat(context, anna.userId, ben.userId)
  const say = (content: string) => sendMessage(context, ben.userId, chat, { type: 0, content })
  const { id } = say('定金付了吗？')
  // Sixty later messages, 第0条 to 第59条, push the first one far back, so that opening the chat at
  // its end would not show it.
  for (let i = 0; i < 60; i++) say(`第${i}条`)

  const { page } = anna
  await page.goto(`/#/pages/messages/set?userId=${ben.userId}`)
  await page.getByRole('button', { name: '查找聊天记录' }).tap()
  const field = page.getByRole('searchbox', { name: '搜索聊天记录' })
  await expect(field).toBeFocused()
  await field.fill('没说过')
  await field.press('Enter')
  await expect(page.getByText('未找到相关聊天记录')).toBeVisible()

  // No message contains this text with its space. The two parts must be found separately, which
  // fits all 60 numbered messages but not the one about the deposit.
  await field.fill('第 条')
  await field.press('Enter')
  await expect(page.getByText('共 60 条与"第 条"相关的聊天记录')).toBeVisible()
  await page.getByRole('main').hover()
  // Scrolls again and again, since one turn of the wheel may not reach the oldest result. The
  // short timeout keeps a failed attempt to about 100 ms instead of the default wait.
  await expect(async () => {
    await page.mouse.wheel(0, 2000)
    await expect(page.getByText('第0条')).toBeInViewport({ timeout: 100 })
  }).toPass({ intervals: [50] })

  await field.fill('定金')
  await page.getByRole('button', { name: '搜索', exact: true }).tap()
  await page.getByRole('button', { name: '定金付了吗？' }).tap()
  await expect(page.locator(`#msg-${id}`)).toBeInViewport()
  await page.getByRole('button', { name: '返回' }).tap()
  // Going back from the chat must return to the results of the last search, not to an empty search
  // page.
  await expect(page.getByText('共 1 条与"定金"相关的聊天记录')).toBeVisible()
})

test('contacts, groups and messages are found while the user types', async ({ browser, server }) => {
  const { context } = server
  // Ben's name, the group's name and the message all contain 展台, so one query has to fill all
  // three sections.
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '展台小本')]
  const form = { name: '展台互助群', intro: '', memberIds: [], isPublic: true, needFollow: false }
  createGroup(context, ben.userId, form)
  const chat = openPrivateChat(context, anna.userId, ben.userId)
  // The ampersand checks that the result shows the text as it was written; a visible escape such
  // as &amp; would not match the button name below.
  const { id } = sendMessage(context, ben.userId, chat, { type: 0, content: '我的展台在 A & B 馆' })

  const { page } = anna
  await page.goto('/#/pages/messages/tongxunlv_search')
  const field = page.getByRole('searchbox')
  await field.fill('展台')
  for (const name of ['联系人', '群聊', '聊天记录'])
    await expect(page.getByRole('heading', { name, exact: true })).toBeVisible()
  // Anna is not in the group: its one member is Ben, and it is found all the same.
  await expect(page.getByRole('button', { name: '展台互助群' })).toContainText('1 人')
  await page.getByRole('button', { name: 'A & B 馆' }).tap()
  await expect(page.locator(`#msg-${id}`)).toBeInViewport()
  await page.getByRole('button', { name: '返回' }).tap()
  await page.getByRole('button', { name: '清空' }).tap()
  await expect(page.getByText('搜索联系人、群聊名称或聊天内容')).toBeVisible()
})

test('accepting a card request opens the chat with its sender', async ({ browser, server }) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  // The request is written straight into the table, from Ben to Anna, before the message list is
  // opened.
  const card = { from_id: ben.userId, to_id: anna.userId, created_at: context.now() }
  context.db.insert('cards', card)

  const { page } = anna
  await page.goto('/#/pages/messages/messages')
  await page.getByRole('button', { name: '本的名片请求' }).tap()
  await expect(page.getByText('匹配度60%')).toBeVisible()
  await page.getByRole('button', { name: '确认交换名片' }).tap()
  await expect(page.getByText('成功交换名片')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).tap()
  // One step back leads to the message list, so the request page must not remain in the history
  // between the list and the chat.
  await expect(page).toHaveURL(/messages\/messages$/)
})

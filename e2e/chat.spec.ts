/*
 * Checks how chats behave on real pages: sending and receiving live, recovering from lost
 * connections, scrolling long histories, unread counts, drafts, the keyboard, groups and links.
 * One or two phones are opened on the same server, and messages come either from typing on a phone
 * or from server calls that stand for the other user. Several tests hold a request or wait for a
 * particular response to fix an order of events that would otherwise depend on timing. Where a
 * step may need repeating, such as scrolling, toPass or poll retries it.
 */
import { expect } from '@playwright/test'
import { addUser } from '../server/db/seed/insert'
import { openPrivateChat } from '../server/services/chats/chats'
import { joinGroup } from '../server/services/chats/groups'
import { saveGroup } from '../server/services/chats/groupSettings'
import { recallMessage } from '../server/services/chats/history'
import { sendMessage } from '../server/services/chats/messages'
import { addKeyboard, recordTops } from './support/keyboard'
import { cutNetwork, loseReply, routeNext } from './support/network'
import { test } from './support/ownServer'
import { openChat, type Phone, phoneOf, addMessages, typeAndSend } from './support/phones'

/**
 * Matches only the text inside message bubbles. Given a list, toHaveText compares number and order
 * too, so a duplicate, a missing or a misplaced message fails the test.
 */
const texts = ({ page }: Phone) => page.locator('.message-bubble .text')

test('two phones show the same chat history after one of them was offline', async ({ browser, server }) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  await openChat(anna, ben)
  // Both chats are open before anything is sent, so the first messages must arrive live and not
  // with the loading of the page.
  await openChat(ben, anna)
  await expect(anna.page.getByText('暂无消息，开始聊天吧~')).toBeVisible()

  await typeAndSend(anna, '你好')
  await expect(texts(ben)).toHaveText(['你好'])
  await typeAndSend(ben, '你好呀')
  await expect(texts(anna)).toHaveText(['你好', '你好呀'])

  const resend = anna.page.getByRole('button', { name: '重新发送' })
  // cutNetwork hands back the function that restores the connection, so each cut needs its own
  // call later.
  const reconnect = await cutNetwork(anna.page)
  await typeAndSend(anna, '断网时写的')
  await expect(texts(anna)).toHaveText(['你好', '你好呀', '断网时写的'])
  await expect(resend).toBeVisible()
  for (const text of ['在吗', '在不在', '人呢']) await typeAndSend(ben, text)

  await reconnect()
  await anna.page.reload()
  // The unsent message survives the reload and is placed after the three that Anna missed,
  // although she wrote it before them.
  await expect(texts(anna)).toHaveText(['你好', '你好呀', '在吗', '在不在', '人呢', '断网时写的'])
  await resend.tap()
  const history = ['你好', '你好呀', '在吗', '在不在', '人呢', '断网时写的']
  await expect(texts(ben)).toHaveText(history)
  await expect(resend).toBeHidden()

  // Anna's phone reconnects without a reload.
  const reconnectAgain = await cutNetwork(anna.page)
  await typeAndSend(anna, '又断了')
  await expect(resend).toBeVisible()
  await typeAndSend(ben, '信号不好？')
  // Six messages from above and the new one make seven. Waiting for it ensures that Ben's message
  // is stored before Anna resends hers, which fixes the order expected below.
  await expect(texts(ben)).toHaveCount(7)
  await reconnectAgain()
  await resend.tap()
  history.push('信号不好？', '又断了')
  for (const phone of [anna, ben]) await expect(texts(phone)).toHaveText(history)
  // After a reload the list is built anew, so this shows that the order seen live is also the
  // order that is loaded.
  for (const phone of [anna, ben]) {
    await phone.page.reload()
    await expect(texts(phone)).toHaveText(history)
  }
})

test('a message is shown once on both phones, even if the reply to sending it is lost', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  addMessages(server, ben, anna, 1)
  await openChat(anna, ben)
  await openChat(ben, anna)
  // Waits until the history is on screen, so that the lost reply concerns sending and not a chat
  // that is still opening.
  await expect(texts(anna)).toHaveCount(1)

  await loseReply(anna.page, '**/chat/send')
  await typeAndSend(anna, '收到了吗')
  await typeAndSend(anna, '？')
  // Exactly three entries: if the repeated request stored the first message again, there would be
  // four. The second message must also stay behind the first, whose reply was lost.
  for (const phone of [anna, ben]) await expect(texts(phone)).toHaveText([/第1条/, '收到了吗', '？'])
  await expect(anna.page.getByRole('button', { name: '重新发送' })).toBeHidden()
})

test('a chat with 10,000 messages opens at its end and renders few rows', async ({ browser, server }) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  addMessages(server, ben, anna, 10_000)
  await openChat(anna, ben)

  const { page } = anna
  await expect(page.getByText('第10000条')).toBeInViewport()
  await page.locator('.message-list').hover()
  const oldestRendered = async () =>
    Number(/第(\d+)条/.exec(await page.locator('.message-row').first().innerText())![1])
  // Each attempt scrolls up by 700 pixels and then needs both conditions at once: at most 60 rows
  // in the page, and a top row more than 150 messages before the end.
  await expect(async () => {
    await page.mouse.wheel(0, -700)
    expect(await page.locator('.message-row').count()).toBeLessThanOrEqual(60)
    expect(await oldestRendered()).toBeLessThan(9850)
  }).toPass({ intervals: [200] }) // on iOS older messages are only added while the list is at rest
})

test('a message that arrives while its chat is loading is shown', async ({ browser, server }) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  addMessages(server, ben, anna, 1)
  const { page } = anna
  const frames: string[] = []
  // Registered before the chat is opened, because Playwright reports a socket only at the moment
  // it is created.
  page.on('websocket', (socket) =>
    socket.on('framereceived', ({ payload }) => void frames.push(String(payload))),
  )
  await routeNext(page, '**/chat/messages?*', async (route) => {
    // The reply is fetched before the new message exists and delivered only after the socket has
    // announced that message. The page therefore gets the live message first and then a history
    // without it, and must not let the second overwrite the first.
    const response = await route.fetch()
    const chat = openPrivateChat(server.context, anna.userId, ben.userId)
    sendMessage(server.context, ben.userId, chat, { type: 0, content: '看到了吗' })
    await expect.poll(() => frames.join()).toContain('"message"')
    await route.fulfill({ response })
  })
  await openChat(anna, ben)
  await expect(texts(anna)).toHaveText([/第1条/, '看到了吗'])
})

test('many messages that arrive at once in an empty chat can all be read', async ({ browser, server }) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const chat = openPrivateChat(context, anna.userId, ben.userId)
  const { page } = anna
  await openChat(anna, ben)
  // The empty state must be visible first; otherwise the 51 messages could simply be loaded with
  // the chat.
  await expect(page.getByText('暂无消息，开始聊天吧~')).toBeVisible()
  addMessages(server, ben, anna, 50)
  sendMessage(context, ben.userId, chat, { type: 0, content: '看到了吗' })
  await expect(page.getByText('看到了吗')).toBeInViewport()

  await page.locator('.message-list').hover()
  await expect(async () => {
    await page.mouse.wheel(0, -700)
    // Reaching the very first message shows that none of the batch is cut off, even though the
    // chat was empty when it opened.
    await expect(page.getByText(/^第1条/)).toBeInViewport({ timeout: 100 })
  }).toPass({ intervals: [50] })
})

test('a chat opens at an old search result, and loading older messages does not move the visible ones @iphone', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  // Index 136 is the 137th of 400 messages, so there are older ones to load above it and 263 newer
  // ones below.
  const id = addMessages(server, ben, anna, 400)[136]
  const { page } = anna
  const found = page.locator(`#msg-${id}`)
  await page.goto(`/#/pages/messages/info?userId=${ben.userId}&highlightMessageId=${id}`)
  await expect(found).toBeInViewport()
  const list = page.locator('.message-list')

  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  // Holds the requests for older messages, so that height and position can be measured after the
  // scrolling but before any rows are added.
  await page.route(/lastMessageId=/, (route) => released.then(() => route.continue()))
  // Starts listening before the wheel turns, since the request could otherwise be sent before
  // anyone waits for it.
  const requested = page.waitForRequest(/lastMessageId=/)
  await list.hover()
  await page.mouse.wheel(0, -600)
  await requested

  const height = () => list.evaluate((element) => element.scrollHeight)
  // The message eight places earlier, which relies on addMessages giving out consecutive ids. It
  // serves as the mark that must not move.
  const visible = page.locator(`#msg-${id - 8}`)
  const [before, place] = [await height(), await visible.boundingBox()]
  release()
  await expect.poll(height).toBeGreaterThan(before)
  // The list has grown above this row, so its scroll position must have been corrected by the same
  // amount. Less than 2 pixels of difference is accepted.
  await expect.poll(async () => Math.abs((await visible.boundingBox())!.y - place!.y)).toBeLessThan(2)
})

test('new messages stay unread while the user reads an old search result, until the end of the chat is visible', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const id = addMessages(server, ben, anna, 60)[30]
  const chat = openPrivateChat(server.context, ben.userId, anna.userId)
  for (const content of ['到了', '在哪里', '我先进去了'])
    sendMessage(server.context, ben.userId, chat, { type: 0, content })
  const unread = () =>
    server.context.db.value('SELECT unread FROM members WHERE chat_id = ? AND user_id = ?', chat, anna.userId)

  const { page } = anna
  await page.goto(`/#/pages/messages/info?userId=${ben.userId}&highlightMessageId=${id}`)
  await expect(page.locator(`#msg-${id}`)).toBeInViewport()
  // The new message makes the page ask for messages. Waiting for that response gives the page its
  // chance to mark them as read, without which the next check could pass too early.
  const checked = page.waitForResponse(/chat\/messages/)
  sendMessage(server.context, ben.userId, chat, { type: 0, content: '二楼' })
  await checked
  // The three messages from above and 二楼 make four; the 60 from addMessages do not count as
  // unread.
  expect(unread()).toBe(4)

  await page.locator('.message-list').hover()
  await page.mouse.wheel(0, 10_000)
  await expect(page.getByText('二楼', { exact: true })).toBeInViewport()
  await expect.poll(unread).toBe(0)
})

test('an unfinished message is still in the field when the user returns to the chat', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  addMessages(server, ben, anna, 1)
  const { page } = anna
  const field = page.getByPlaceholder('发送消息')
  await page.goto('/#/pages/messages/messages')
  await page.getByText('第1条').tap()
  await page.getByRole('button', { name: '键盘' }).tap()
  await field.fill('我们的展位在')
  await page.getByRole('button', { name: '返回' }).tap()
  await page.getByText('第1条').tap()
  // The keyboard button is not tapped this time: with a draft, the chat must open with the field
  // already showing.
  await expect(field).toHaveValue('我们的展位在')

  await page.reload()
  await expect(field).toHaveValue('我们的展位在')
  await typeAndSend(anna, '我们的展位在 B12')
  await expect(texts(anna)).toHaveCount(2)
  await page.reload()
  // Waiting for both messages shows that the chat has loaded; before that, the hidden field would
  // prove nothing.
  await expect(texts(anna)).toHaveCount(2)
  await expect(field).toBeHidden()
})

test('switching between the keyboard and the emoji panel does not move the input field', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  addMessages(server, ben, anna, 30)
  await openChat(anna, ben)
  const { page } = anna
  const last = page.getByText('第30条')
  await expect(last).toBeInViewport()
  await addKeyboard(page, 320)

  const field = page.getByPlaceholder('发送消息')
  await page.getByRole('button', { name: '键盘' }).tap()
  const composer = page.locator('.chat-composer')
  // More than 320 means that the composer has made room for the simulated keyboard. It must have
  // settled before recording starts, or its way up would count as movement.
  await expect.poll(async () => Math.round((await composer.boundingBox())!.height)).toBeGreaterThan(320)
  await expect(last).toBeInViewport({ ratio: 1 })
  const topsSeen = await recordTops(composer)
  await page.getByRole('button', { name: '表情' }).tap()
  await page.getByRole('button', { name: '😀' }).tap()
  // Choosing an emoji must not focus the field, which on a phone would bring the keyboard back
  // over the panel.
  await expect(field).not.toBeFocused()
  await page.getByRole('button', { name: '键盘' }).tap()
  await expect(field).toBeFocused()
  await page.getByText('第29条').tap()
  await expect(field).toBeFocused()
  // One recorded position for all the steps since recordTops means that the composer never moved.
  expect(await topsSeen()).toHaveLength(1)
})

test('opening a public group joins it, and its new and recalled messages show at once', async ({
  browser,
  server,
}) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const group = context.db.insert('chats', {
    ...{ kind: 'group', name: '早餐会', open: 1, owner_id: anna.userId, created_at: 0 },
  })
  // The group row is inserted directly, so its owner must be added as a member by hand; Ben is
  // then the second.
  context.db.insert('members', { chat_id: group, user_id: anna.userId, role: 0, joined_at: 0 })
  const say = (content: string) => sendMessage(context, anna.userId, group, { type: 0, content })

  const requests: string[] = []
  ben.page.on('request', (request) => requests.push(new URL(request.url()).pathname))
  await ben.page.route('**/open/chat/join', async (route) => {
    // The trial tap waits until the placeholder is on screen, so the chat page is already showing
    // while the join is still held. Only then does the missing request for messages mean
    // something.
    await ben.page.locator('.message-list .skeleton').tap({ trial: true })
    expect(requests).not.toContain('/open/chat/messages') // only members may read the messages
    await route.continue()
  })
  await ben.page.goto(`/#/pages/messages/group_chat?sessionId=${group}`)
  await expect(ben.page.getByText('成功加入群聊')).toBeVisible()
  await expect(ben.page.getByRole('heading', { name: '早餐会' })).toBeVisible()
  await expect(ben.page.getByText('2人')).toBeVisible()
  joinGroup(context, addUser(context), group)
  await expect(ben.page.getByText('3人')).toBeVisible()
  saveGroup(context, anna.userId, group, { name: '午餐会' })
  await expect(ben.page.getByRole('heading', { name: '午餐会' })).toBeVisible()

  say('早')
  const { id } = say('发错群了')
  await expect(texts(ben)).toHaveText(['早', '发错群了'])
  // One name for each of Anna's two messages. The exact match leaves out longer texts that contain
  // her name.
  await expect(ben.page.getByText('安娜', { exact: true })).toHaveCount(2)
  recallMessage(context, anna.userId, id)
  await expect(ben.page.getByText('安娜撤回了一条消息')).toBeVisible()
  // The notice of the recall is not a bubble text, so only the first message remains in this list.
  await expect(texts(ben)).toHaveText(['早'])
})

test('links in messages open pages of the app, but never confirm a login, and ask before external sites', async ({
  browser,
  server,
}) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const chat = openPrivateChat(context, anna.userId, ben.userId)
  for (const content of [
    '/pages/login/qrconfirm?token=stolen',
    'https://other.example/',
    `${server.url}/user/info?id=${ben.userId}`,
  ])
    sendMessage(context, ben.userId, chat, { type: 0, content })
  await openChat(anna, ben)

  const { page } = anna
  await page.getByText('qrconfirm').tap()
  await page.getByText('other.example').tap()
  await page.getByRole('button', { name: '取消' }).tap()
  // Still being in the chat covers both taps: the login link opened nothing, and the external one
  // stopped at the question that was cancelled.
  await expect(page).toHaveURL(/messages\/info/)
  await page.getByText('/user/info').tap()
  // The full address on the app's own server is turned into its user page, with id becoming
  // userId. This link comes last because it leaves the chat.
  await expect(page).toHaveURL(new RegExp(`pages/user/user\\?userId=${ben.userId}$`))
})

import { type Browser, expect, type Page } from '@playwright/test'
import { addUser } from '../server/db/seed/insert'
import { startSession } from '../server/services/accounts/sessions'
import { openPrivateChat } from '../server/services/chats/chats'
import { enter } from './support/login'
import { cutNetwork } from './support/network'
import { type OwnServer, test } from './support/ownServer'

interface Phone {
  page: Page
  userId: number
}

/** Somebody with an account and a phone of their own. */
async function phoneOf(browser: Browser, { context }: OwnServer, nickname: string): Promise<Phone> {
  const userId = addUser(context, { nickname })
  const page = await (await browser.newContext()).newPage()
  const user = JSON.stringify({ userId, nickname })
  await enter(page, 'agreed', { token: startSession(context, userId), user_info: user })
  return { page, userId }
}

const openChat = (phone: Phone, peer: Phone) =>
  phone.page.goto(`/#/pages/messages/info?userId=${peer.userId}`)

async function write({ page }: Phone, text: string): Promise<void> {
  await page.getByPlaceholder('发送消息').fill(text)
  await page.getByRole('button', { name: '发送', exact: true }).tap()
}

const texts = ({ page }: Phone) => page.locator('.message-bubble .text')

test('two phones exchange messages, lose the network in the middle and end with the same history', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  await openChat(anna, ben)
  await openChat(ben, anna)
  await expect(anna.page.getByText('暂无消息，开始聊天吧~')).toBeVisible()

  await write(anna, '你好')
  await expect(texts(ben)).toHaveText(['你好'])
  await write(ben, '你好呀')
  await expect(texts(anna)).toHaveText(['你好', '你好呀'])

  const reconnect = await cutNetwork(anna.page)
  await write(anna, '断网时写的')
  await expect(texts(anna)).toHaveText(['你好', '你好呀', '断网时写的'])
  await expect(anna.page.getByRole('button', { name: '重新发送' })).toBeVisible()
  await write(ben, '在吗')
  await write(ben, '在不在')

  // A restart without the message, its mark and its place would be a loss.
  await reconnect()
  await anna.page.reload()
  await expect(texts(anna)).toHaveText(['你好', '你好呀', '在吗', '在不在', '断网时写的'])
  await anna.page.getByRole('button', { name: '重新发送' }).tap()

  const history = ['你好', '你好呀', '在吗', '在不在', '断网时写的']
  await expect(texts(ben)).toHaveText(history)
  await expect(anna.page.getByRole('button', { name: '重新发送' })).toBeHidden()
  for (const phone of [anna, ben]) {
    await phone.page.reload()
    await expect(texts(phone)).toHaveText(history)
  }
})

test('a conversation of 10,000 messages opens at its end, and its list stays short', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const { db } = server.context
  const chat_id = openPrivateChat(server.context, anna.userId, ben.userId)
  const start = Date.now() - 10_000_000
  db.transaction(() => {
    for (let i = 1; i <= 10_000; i++)
      db.insert('messages', {
        chat_id,
        user_id: i % 3 ? ben.userId : anna.userId,
        type: 0,
        content: `第${i}条${'，很长'.repeat(i % 7)}`,
        created_at: start + i * 1000,
      })
  })

  await openChat(anna, ben)
  const { page } = anna
  await expect(page.getByText('第10000条')).toBeInViewport()
  await page.locator('.message-list').hover()
  const oldestDrawn = async () =>
    Number(/\d+/.exec(await page.locator('.message-row').first().innerText())![0])
  await expect(async () => {
    await page.mouse.wheel(0, -700)
    expect(await page.locator('.message-row').count()).toBeLessThanOrEqual(60)
    expect(await oldestDrawn()).toBeLessThan(9700)
  }).toPass({ intervals: [50] })
})

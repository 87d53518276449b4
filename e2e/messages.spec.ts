import { expect, type Locator, type Page } from '@playwright/test'
import { openPrivateChat } from '../server/services/chats/chats'
import { sendMessage } from '../server/services/chats/messages'
import { type OwnServer, test } from './support/ownServer'
import { openChat, type Phone, phoneOf, write } from './support/phones'
import { drag, hold } from './support/touch'
import { badge } from './support/unread'

const say = ({ context }: OwnServer, from: Phone, to: Phone, content: string) =>
  sendMessage(context, from.userId, openPrivateChat(context, from.userId, to.userId), { type: 0, content })

const openTab = ({ page }: Phone) => page.goto('/#/pages/messages/messages')

const row = ({ page }: Phone, name: string) => page.getByRole('main').getByRole('button', { name })

/** Moves a row to the left, as far as its buttons go. */
async function swipeOpen(page: Page, target: Locator): Promise<void> {
  const { x, y, width, height } = (await target.boundingBox())!
  const middle = y + height / 2
  await drag(page, { x: x + width - 40, y: middle }, { x: x + 60, y: middle })
}

test('a new message arrives in the tab with its badge, which goes everywhere once it is read', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  await openTab(anna)
  await expect(anna.page.getByText('暂无会话')).toBeVisible()

  await openChat(ben, anna)
  for (const text of ['你好', '展位还有吗？']) await write(ben, text)
  await expect(row(anna, '本')).toContainText(/展位还有吗？\s*2$/)
  await expect.poll(() => badge(anna.page)).toBe(2)

  await row(anna, '本').tap()
  await expect(anna.page.locator('.message-bubble')).toHaveCount(2)
  await anna.page.getByRole('button', { name: '返回' }).tap()
  await expect(row(anna, '本')).toContainText(/展位还有吗？$/)
  await expect.poll(() => badge(anna.page)).toBe(0)
})

test('conversations are pinned, muted and removed by a swipe or a long press', async ({
  browser,
  server,
}) => {
  const [anna, ben, cara] = [
    await phoneOf(browser, server, '安娜'),
    await phoneOf(browser, server, '本'),
    await phoneOf(browser, server, '卡拉'),
  ]
  say(server, ben, anna, '早')
  say(server, cara, anna, '午安')
  const { page } = anna
  await openTab(anna)
  const order = page.locator('.swipe-row .name')
  await expect(order).toHaveText(['卡拉', '本'])

  await swipeOpen(page, row(anna, '本'))
  await page.getByRole('button', { name: '置顶', exact: true }).tap()
  await expect(order).toHaveText(['本', '卡拉'])

  const mute = page.getByRole('button', { name: '免打扰', exact: true })
  await hold(page, row(anna, '本'), mute)
  await mute.tap()
  await expect(row(anna, '本')).toContainText(/早$/)
  await expect.poll(() => badge(page)).toBe(1)

  await swipeOpen(page, row(anna, '卡拉'))
  await row(anna, '本').tap() // closes the open row and opens nothing
  await expect(page.getByRole('button', { name: '删除', exact: true })).toHaveCount(0)
  await swipeOpen(page, row(anna, '卡拉'))
  await page.getByRole('button', { name: '删除', exact: true }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).tap()
  await expect(order).toHaveText(['本'])
  await expect.poll(() => badge(page)).toBe(0)

  say(server, cara, anna, '还在吗')
  await expect(order).toHaveText(['本', '卡拉'])
})

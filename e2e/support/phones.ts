/*
 * Lets several new users chat, each on a page in a separate browser context. The `userId` of a
 * phone identifies its user as the peer of a chat and as the author of rows written straight to
 * the database. Its page sends messages through the interface instead.
 */
import type { Browser, Page } from '@playwright/test'
import { MINUTE_MS } from '#shared/durations'
import { openPrivateChat } from '../../server/services/chats/chats'
import { waitForFieldToSettle } from './keyboard'
import { logInAsNewUser, type OwnServer } from './ownServer'

export interface Phone {
  page: Page
  userId: number
}

/** Logs a new user in on a new phone. */
export async function phoneOf(browser: Browser, server: OwnServer, nickname: string): Promise<Phone> {
  const page = await (await browser.newContext()).newPage()
  return { page, userId: await logInAsNewUser(page, server, nickname) }
}

export const openChat = (phone: Phone, peer: Phone) =>
  phone.page.goto(`/#/pages/messages/info?userId=${peer.userId}`)

/** Adds messages from both users to their chat, and returns the ids. */
export function addMessages(
  { context }: OwnServer,
  a: Pick<Phone, 'userId'>,
  b: Pick<Phone, 'userId'>,
  count: number,
): number[] {
  const { db } = context
  const chat_id = openPrivateChat(context, a.userId, b.userId)
  // Messages are a minute apart, and the last one is dated now. With a count of 3, `a` writes
  // messages 1 and 2, and `b` writes message 3.
  const row = (i: number) => ({
    chat_id,
    user_id: (i % 3 ? a : b).userId,
    type: 0,
    content: `第${i}条${'，很长'.repeat(i % 7)}`,
    created_at: Date.now() - (count - i) * MINUTE_MS,
  })
  return db.transaction(() => Array.from({ length: count }, (_, i) => db.insert('messages', row(i + 1))))
}

export async function typeAndSend({ page }: Pick<Phone, 'page'>, text: string): Promise<void> {
  const field = page.getByPlaceholder('发送消息')
  // A hidden field has to be brought up first, since `fill` waits until it is visible.
  if (!(await field.isVisible())) await page.getByRole('button', { name: '键盘' }).tap()
  await field.fill(text)
  await waitForFieldToSettle(page)
  await page.getByRole('button', { name: '发送', exact: true }).tap()
}

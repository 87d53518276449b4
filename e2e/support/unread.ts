import type { Page } from '@playwright/test'
import type { Login } from './login'

/** The number on the unread badge in the navigation bar. */
export async function badgeCount(page: Page): Promise<number> {
  const bar = page.getByRole('navigation', { name: '主导航' })
  return Number(await bar.getByRole('button', { name: '消息' }).textContent())
}

/** Number of unread notices and messages on the server, which the badge should show. */
export async function unreadOnServer({ request }: Page, { headers }: Login): Promise<number> {
  const replies = ['/open/message/unread', '/open/chat/unread'].map((path) => request.get(path, { headers }))
  const [notices, chats] = await Promise.all(replies.map(async (reply) => (await (await reply).json()).data))
  return notices.total + chats.count
}

import type { Browser, Page } from '@playwright/test'
import { fieldHasSunk } from './keyboard'
import { enterAs, type OwnServer } from './ownServer'

export interface Phone {
  page: Page
  userId: number
}

/** Somebody with an account and a phone of their own. */
export async function phoneOf(browser: Browser, server: OwnServer, nickname: string): Promise<Phone> {
  const page = await (await browser.newContext()).newPage()
  return { page, userId: await enterAs(page, server, nickname) }
}

export const openChat = (phone: Phone, peer: Phone) =>
  phone.page.goto(`/#/pages/messages/info?userId=${peer.userId}`)

export async function write({ page }: Pick<Phone, 'page'>, text: string): Promise<void> {
  const field = page.getByPlaceholder('发送消息')
  if (!(await field.isVisible())) await page.getByRole('button', { name: '键盘' }).tap()
  await field.fill(text)
  await fieldHasSunk(page)
  await page.getByRole('button', { name: '发送', exact: true }).tap()
}

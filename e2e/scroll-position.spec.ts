/*
 * Checks that the row a user is looking at stays where it is on the screen while other people
 * write. Both tests fill the database of their own server, scroll a row into view and note its top
 * edge with `topOf`. After new entries have arrived, they compare the edge again.
 */
import { expect, type Locator } from '@playwright/test'
import { MINUTE_MS } from '#shared/durations'
import { addComment, addContent, addUser } from '../server/db/seed/insert'
import { openPrivateChat } from '../server/services/chats/chats'
import { sendMessage } from '../server/services/chats/messages'
import { KIND } from '../server/services/content/kinds'
import { waitForFieldToSettle } from './support/keyboard'
import { logInAsNewUser, type OwnServer, test } from './support/ownServer'

// What others write while the user reads must not move the rows under their finger.

const topOf = async (row: Locator): Promise<number> => Math.round((await row.boundingBox())!.y)

test('after a reply, a long list of comments stays in place, though others have written meanwhile @iphone', async ({
  page,
  server,
}) => {
  const { context } = server
  const user_id = addUser(context)
  const post = addContent(context, { kind: KIND.picturePost, user_id, title: '开展了' })
  // The number is also the creation time, so a higher number means a newer comment.
  const write = (number: number): void =>
    void addComment(context, { content_id: post, user_id, body: `第 ${number} 条`, created_at: number })
  for (let number = 1; number <= 70; number++) write(number)
  await logInAsNewUser(page, server, '读者')

  await page.goto(`/#/pages/info/info?id=${post}`)
  const comments = page.locator('#comment-section')
  await expect(comments.getByRole('article').first()).toBeVisible()
  const comment = comments.getByRole('article').filter({ hasText: '第 28 条' })
  // Wheel events go to whatever is under the pointer, so it is placed over the page's content
  // first.
  await page.mouse.move(195, 500)
  // Scrolls 500 pixels per attempt until the comment is completely visible. The short timeout
  // inside keeps a failed attempt from delaying the next turn of the wheel.
  await expect(async () => {
    await page.mouse.wheel(0, 500)
    await expect(comment).toBeInViewport({ ratio: 1, timeout: 200 })
  }).toPass({ intervals: [100] })

  for (let number = 71; number <= 85; number++) write(number)
  const loaded: string[] = []
  // Registered after the scrolling, so only the requests that follow from the reply are counted.
  page.on('request', (request) => {
    if (request.url().includes('review/list')) loaded.push(request.url())
  })
  const top = await topOf(comment)
  await comment.getByRole('button', { name: /^回复/ }).tap()
  await waitForFieldToSettle(page)
  await page.locator('.cmt-panel').getByRole('textbox').fill('说得对')
  await page.locator('.cmt-panel').getByRole('button', { name: '发送' }).first().tap()

  await expect(comments.getByRole('article').filter({ hasText: '说得对' })).toBeInViewport()
  // 70 comments from the start, 15 written meanwhile and the user's own reply make 86.
  await expect(comments.getByText('共 86 条评论')).toBeAttached()
  // Polled because the layout may still be moving. A difference of less than 3 pixels is accepted.
  await expect.poll(async () => Math.abs((await topOf(comment)) - top)).toBeLessThan(3)
  expect(loaded.length).toBeLessThan(6)
})

function addStranger({ context }: OwnServer, me: number, nickname: string): void {
  // A new user each time, so the message opens a new chat instead of joining an existing one.
  const stranger = addUser(context, { nickname })
  sendMessage(context, stranger, openPrivateChat(context, stranger, me), { type: 0, content: '你好' })
}

test('in the scrolled list of chats, a new message moves no other chat', async ({ page, server }) => {
  const me = await logInAsNewUser(page, server, '安娜')
  for (let number = 1; number <= 40; number++) {
    // Number 1 writes 39 minutes in the past and number 40 at an offset of 0, which gives the
    // chats a definite order and leaves the clock where it started.
    server.clock.aheadMs = (number - 40) * MINUTE_MS
    addStranger(server, me, `观众${number}号`)
  }
  await page.goto('/#/pages/messages/messages')
  const chat = (name: string) => page.getByRole('main').locator('[data-session]', { hasText: name })
  await expect(chat('观众40号')).toBeVisible()
  await page.mouse.move(195, 500)
  await page.mouse.wheel(0, 900)
  await expect(chat('观众25号')).toBeInViewport({ ratio: 1 })

  const top = await topOf(chat('观众25号'))
  // The wait starts before the messages are sent, so a quick refresh can't be missed.
  const refreshed = page.waitForResponse('**/open/chat/sessions*')
  for (const name of ['新人甲', '新人乙']) addStranger(server, me, name)
  await refreshed
  // 40 unread messages plus one from each of the two newcomers.
  await expect(page.getByRole('button', { name: '消息 42' })).toBeVisible()
  await expect.poll(() => topOf(chat('观众25号'))).toBe(top)
  await chat('观众25号').tap()
  await expect(page.getByRole('heading', { name: '观众25号' })).toBeVisible()
})

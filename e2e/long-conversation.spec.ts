/*
 * Opens a chat and a post with more entries than fit on the screen, and scrolls to the oldest one.
 * Both tests turn the mouse wheel in repeated steps and look again after each, because one step is
 * not expected to get there.
 */
import { expect } from '@playwright/test'
import { addComment, addContent, addUser } from '../server/db/seed/insert'
import { KIND } from '../server/services/content/kinds'
import { logInAsNewUser, test } from './support/ownServer'
import { openChat, addMessages } from './support/phones'

/**
 * The number of comments on the post, three times the limit of 40 that may be rendered at once.
 */
const MESSAGE_COUNT = 120

test('a long chat opens at its newest message, also on the way back, and scrolls up to its first one @iphone', async ({
  page,
  server,
}) => {
  // Both people share one page, as only the reader's side of the chat is opened.
  const reader = { page, userId: await logInAsNewUser(page, server, '读者') }
  const ben = { page, userId: addUser(server.context, { nickname: '本' }) }
  addMessages(server, reader, ben, 50)
  await openChat(reader, ben)
  const newest = page.getByText(/^第50条/)
  await expect(newest).toBeInViewport({ ratio: 1 })

  await page.getByRole('button', { name: '聊天设置' }).tap()
  await expect(page.getByRole('heading', { name: '聊天设置' })).toBeVisible()
  await page.goBack()
  await expect(newest).toBeInViewport({ ratio: 1 })

  await page.locator('.message-list').hover()
  // Repeats the wheel step together with the check until the first message is in view. The short
  // timeout keeps a failed check from slowing down the next step.
  await expect(async () => {
    await page.mouse.wheel(0, -1500)
    await expect(page.getByText(/^第1条/)).toBeInViewport({ timeout: 200 })
  }).toPass({ intervals: [50] })
})

test('a post with many comments renders only a few of them at a time @iphone', async ({ page, server }) => {
  const user_id = addUser(server.context)
  const post = addContent(server.context, { kind: KIND.picturePost, user_id, title: '开展了' })
  // The number doubles as the time of creation, which makes comment 1 the oldest.
  for (let number = 1; number <= MESSAGE_COUNT; number++)
    addComment(server.context, { content_id: post, user_id, body: `第 ${number} 条`, created_at: number })
  await logInAsNewUser(page, server, '读者')

  await page.goto(`/#/pages/info/info?id=${post}`)
  const comments = page.locator('#comment-section')
  await expect(comments.getByRole('article').first()).toBeVisible()
  const oldest = comments.getByText('第 1 条', { exact: true })
  let maxRendered = 0
  // Wheel events go to whatever is below the pointer, so it has to be over the page first.
  await page.mouse.move(195, 500)
  await expect
    .poll(
      async () => {
        await page.mouse.wheel(0, 4000)
        // Keeps the highest count of all steps, so that a peak in the middle of the scrolling is
        // noticed too.
        maxRendered = Math.max(maxRendered, await comments.getByRole('article').count())
        return oldest.isVisible()
      },
      { intervals: [50] },
    )
    .toBe(true)
  expect(maxRendered).toBeLessThan(40)
})
